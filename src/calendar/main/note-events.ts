/** Keeps the reminders of notes and to-dos as events of the notes' calendar. They stay on this computer: no `Sync` row. */
import { commonLog } from '@/base/common/log'
import type { EventRow, Implemented } from '../common/database-operations'
import { Pending, type NoteEventRecord } from '../common/records'
import { EVENTSDBNAME, LOG_TAG, type CalendarDatabase } from './calendar-database'
import { deleteInstancesDbByEventId, insertInstancesDb, instancesOf } from './instances'
import { notesCalendar } from './queries'
import { queueSingleInstance } from './queues'
import { getEventDbOperItem, nowAsText } from './rows'

/**
 * All three values must be truthy, so a start or end of 0 counts as missing, just as an empty
 * title does.
 */
const hasContent = ({ title, dtStart, dtEnd }: NoteEventRecord) => title && dtStart && dtEnd

/**
 * The shared row builder names no note columns, so they are added here. Both lunar fields are
 * overridden before it runs, whatever the record holds.
 */
const rowOf = (record: NoteEventRecord) => ({
  ...getEventDbOperItem({ ...record, isShowLunar: 0, lunarEvent: false }),
  noteGuid: record.noteGuid,
  noteType: record.noteType,
})

/** A failure ends the batch; the answer then holds the notes that were handled before it. */
function batch(verb: string, work: (handled: string[]) => Promise<void>): Promise<string[]> {
  // The queue is shared with the reconciliation, so neither runs in the middle of the other.
  return queueSingleInstance.run(async () => {
    const handled: string[] = []
    // Caught here and not left to the queue, which would answer with an empty list and lose the
    // guids gathered so far. If the second of three records fails, the answer is the first guid.
    await work(handled).catch(() => commonLog(`${LOG_TAG} Failed to batch ${verb} note calendar`, 'error'))
    return handled
  })
}

export function noteEvents(db: CalendarDatabase) {
  const eventOfNote = (noteGuid: string) => db.find<EventRow>(EVENTSDBNAME, noteGuid, 'noteGuid')

  // Events without a `noteGuid` drop out, and without a notes' calendar the list is empty.
  async function allNoteGuids(): Promise<string[]> {
    const calendar = await notesCalendar(db)
    return calendar ? (await db.eventsOfCalendar(calendar._id)).flatMap(({ noteGuid }) => noteGuid ?? []) : []
  }

  return {
    createNoteEvent: (records) =>
      batch('add', async (handled) => {
        // Checked before the first write: one incomplete record refuses the whole batch, and the
        // answer is empty.
        if (!records.every((record) => record.calendarId && hasContent(record))) return
        for (const record of records) {
          // The mark makes the next reconciliation pick the event up.
          const row = { ...rowOf(record), createTime: nowAsText(), synced: Pending.ADD }
          await insertInstancesDb(instancesOf(await db.insertWithResult(EVENTSDBNAME, row), record))
          handled.push(record.noteGuid)
        }
      }),

    updateNoteEvent: (records) =>
      batch('edit', async (handled) => {
        // The guid is required here because it is the only way to find the stored event.
        if (!records.every((record) => record.noteGuid && hasContent(record))) return
        for (const record of records) {
          const { _id } = (await eventOfNote(record.noteGuid)) ?? {}
          // A note without an event is skipped and stays out of the answer; the rest of the batch
          // goes on.
          if (!_id) continue
          await deleteInstancesDbByEventId(db, _id)
          await db.update(
            EVENTSDBNAME,
            { ...rowOf(record), _id, modifyTime: nowAsText(), synced: Pending.UPDATE },
            '_id',
          )
          await insertInstancesDb(instancesOf(_id, record))
          handled.push(record.noteGuid)
        }
      }),

    deleteNoteEvent: (noteGuids) =>
      batch('delete', async (handled) => {
        // Only a missing list means all notes. An empty one deletes nothing.
        for (const noteGuid of noteGuids ?? (await allNoteGuids())) {
          // Looked up anew for each guid, so a guid that is listed twice finds nothing the second
          // time if its only event is gone.
          const { _id } = (await eventOfNote(noteGuid)) ?? {}
          if (!_id) continue
          await deleteInstancesDbByEventId(db, _id)
          await db.delete(EVENTSDBNAME, _id, '_id')
          handled.push(noteGuid)
        }
      }),
  } satisfies Partial<Implemented>
}

/*
 * Runs the calendar operations on SQLite files in a temporary folder, with a simulated sync
 * service at the other end. Operations are called by name, and their effects are checked in the
 * replies, in the tables through a second connection, and in the service's `cloud`. The first test
 * has to run first: it needs a folder without a database, and once an opening succeeds, the
 * program keeps that connection. The tests in the block after it share one connection and one
 * service, and each starts without events and with an empty cloud.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { databaseFolder } from '@/data/main/sqlite-database'
import { makeDatabases } from '../../../stand-ins/databases'
import { CalendarModule } from '../../../stand-ins/sync-service/calendar'
import { openCalendarDatabase } from '../../../stand-ins/sync-service/calendar-tables'
import type { CalendarOperations, OperationName } from '../common/database-operations'
import { EVENTS_AT_ONCE, readEventsInParts, type EventsPart } from '../common/packed-events'
import { getChilds } from '../common/occurrences'
import type { EventRecord } from '../common/records'
import { unpackEvent } from '../common/stored-event'
import { openCalendarDatabase as openOwnConnection } from './calendar-database'
import { callByName } from '../testing/main/calendar'

const data = mkdtempSync(join(tmpdir(), 'calendar-'))
// Set while the module loads, because the body of the `describe` block asks for `databaseFolder()`
// before any test runs.
vi.stubEnv('TOLVANE_DATA', data)
afterAll(() => rmSync(data, { recursive: true }))

/**
 * Months count from zero, so this is 11 March 2024, 01:00 UTC. The tests give other times as
 * offsets from it, in hours or days.
 */
const START = Date.UTC(2024, 2, 11, 1)
const HOUR = 3_600_000
const DAY = 24 * HOUR
const lunch = { calendarId: 1, title: 'Lunch', dtStart: START, dtEnd: START + HOUR, allDay: false }

/**
 * Derives the argument and reply types from the operation's name, and lets operations without an
 * argument be called by name alone. The cast is unchecked: a call that fails resolves to
 * undefined, whatever the type says.
 */
const call = <N extends OperationName>(name: N, ...[argument]: Parameters<CalendarOperations[N]>) =>
  callByName(name, argument) as Promise<ReturnType<CalendarOperations[N]>>

// The first call fails and clears the remembered opening, so the second can try again. BEGIN
// IMMEDIATE reserves the right to write for the other connection but still lets others read, so
// both queries must answer. Closing that connection gives up its open transaction.
test('a call fails while there is no database, and works once the sync service has made it and still holds its lock', async () => {
  expect(await call('queryCalendars')).toBeUndefined()
  makeDatabases()
  const other = openCalendarDatabase(databaseFolder())
  other.exec('BEGIN IMMEDIATE')
  expect([await call('queryVisibleCalendars'), await call('queryEvents')]).toMatchObject([{ length: 5 }, []])
  other.close()
})

describe('with the database', () => {
  const service = new CalendarModule({ folder: databaseFolder(), send: () => {} })
  // Makes the service send what waits in `Sync`. It is synchronous, so `service.cloud` can be read
  // straight afterwards; its keys are the cloud ids.
  const upload = () => service.receive({ moduleId: 1, msg: { cmd: 'SAVE_CALLENDAR' } })
  let file: DatabaseSync
  // Reads the tables directly, past the operations under test, so it also shows columns and rows
  // that no reply contains.
  const rows = (sql: string) => file.prepare(sql).all()
  const lastId = (table: string) => rows(`SELECT MAX(_id) AS id FROM ${table}`)[0]!.id as number
  // The highest id belongs to the row just inserted, as long as no other insert runs in between. A
  // failed call gives undefined instead of an id.
  const add = async (fields: Partial<EventRecord> = {}) =>
    (await call('insertEvent', { ...lunch, ...fields })) && lastId('Events')

  beforeEach(() => {
    makeDatabases()
    // Opened only after `makeDatabases`, and then kept for the whole block.
    file ??= openCalendarDatabase(databaseFolder())
    file.exec('DELETE FROM Events; DELETE FROM Sync WHERE dataClass = 20')
    service.cloud.clear()
  })

  test('only the listed operations run, and no column comes from a request', async () => {
    for (const name of ['run', 'all', 'constructor', '']) expect(await callByName(name, 'SELECT 1')).toBeUndefined()
    // The odd key would close the column list if names from the request were put into the SQL.
    // `noteGuid` is a real column, but not one that this operation takes from a page, so it must
    // stay null.
    expect(await callByName('insertEvent', { ...lunch, 'x) --': 1, noteGuid: 'smuggled' })).toMatchObject({
      code: 'SAVE_CODE',
    })
    expect(rows('SELECT noteGuid FROM Events')).toEqual([{ noteGuid: null }])
  })

  test('an event read and written back stays as it was', async () => {
    const id = await add({ hasAlarm: true, reminderList: [{ method: 1, minutes: 5 }] })
    const before = await call('queryEvents')
    expect(before).toMatchObject([{ id, guid: '0', allDay: 0, reminderList: '[{"method":1,"minutes":5}]' }])
    // The stored row goes back as it was read, with 0 for false and the reminders as JSON text, so
    // the write has to accept both forms without encoding the text a second time.
    await call('updateEvent', { eventItem: before[0] as EventRecord })
    expect(await call('queryEvents')).toEqual(before)
  })

  // Each row breaks one precondition: a calendar, event or id that doesn't exist, a missing
  // `originalInstanceTime`, or an end one millisecond before the start.
  test.each([
    ['insertEvent', { ...lunch, calendarId: 99 }, 'insert events error: params not exist'],
    ['insertEvent', { ...lunch, dtEnd: START - 1 }, 'insert events error: params illegal'],
    ['updateEvent', { eventItem: lunch }, 'update events error: params not exists'],
    ['updateChildEvent', { eventItem: { ...lunch, id: 1 } }, 'update child event error: params not exists'],
    ['deleteChildEvent', { eventId: 99, originalInstanceTime: START }, 'delete child event error: params not exists'],
    ['deleteCalendars', 99, 'delete function: calendar table'],
  ])('%s refuses %o', async (name, argument, reason) => {
    // A refusal is a proper reply with a reason and a code, unlike a failed call, which gives
    // undefined.
    expect(await callByName(name, argument)).toMatchObject({ data: reason, code: 'SQL_ERROR_CODE' })
    expect(rows('SELECT _id FROM Events')).toEqual([])
  })

  test('an event and its Sync row are written together or not at all', async () => {
    // `insertEvent` writes the event first and its `Sync` row second, so the abort comes when the
    // event is already in its table. Only a rollback can leave `Events` empty.
    file.exec(`CREATE TRIGGER full BEFORE INSERT ON Sync BEGIN SELECT RAISE(ABORT, 'disk is full'); END`)
    expect(await call('insertEvent', lunch)).toBeUndefined()
    file.exec('DROP TRIGGER full')
    expect(rows('SELECT _id FROM Events')).toEqual([])
  })

  test('a renamed calendar takes its series and their exceptions along unharmed, and brings no deleted event back', async () => {
    const id = await add({ rule: 'FREQ=DAILY', extendedProperties: { link: 1 } })
    // The upload gives the series its cloud id, so the two exceptions made next can name it by
    // that id at once.
    upload()
    const [guid] = service.cloud.keys()
    await call('deleteChildEvent', { eventId: id, originalInstanceTime: START + DAY })
    await call('updateChildEvent', { eventItem: { ...lunch, id }, originalInstanceTime: START + 2 * DAY })
    // This leaves a row that is only marked as deleted. The rename must pass over it, or a fourth
    // event would show up in the cloud below.
    service.deleteEvent(service.addEvent('Deleted on the phone', START))
    await call('updateCalendars', { _id: 1, displayName: 'Renamed', color: -1 })
    upload()
    // The filter drops the renamed calendar's own record, which has no `title`. The duration is
    // the hour between `dtStart` and `dtEnd`, 3600 seconds.
    expect([...service.cloud.values()].filter((record) => 'title' in record)).toMatchObject([
      { displayName: 'Renamed', duration: 'P3600S', extendedProperties: { link: 1 } },
      { displayName: 'Renamed', originalSyncId: guid, eventStatus: 2, dtStart: START + DAY },
      { displayName: 'Renamed', originalSyncId: guid, eventStatus: 1, originalInstanceTime: START + 2 * DAY },
    ])

    const { data } = await call('deleteEvent', { eventId: id })
    // The series was stored first and its cancelled day next, so their `Sync` ids are the last
    // minus 3 and minus 2, with the series' own at the end of the list. The changed day isn't
    // listed, and its event stays.
    expect(data).toEqual({ lastSyncId: [lastId('Sync') - 2, lastId('Sync') - 3] })
    expect(await call('queryEvents')).toMatchObject([{ eventStatus: 1, originalSyncId: guid }])
  })

  test('a day that is changed or deleted before its series is uploaded stays tied to it, and goes up after it', async () => {
    const id = await add({ rule: 'FREQ=DAILY;COUNT=4' })
    const [deleted, changed] = [START + DAY, START + 2 * DAY]
    await call('deleteChildEvent', { eventId: id, originalInstanceTime: deleted })
    await call('updateChildEvent', { eventItem: { ...lunch, id, title: 'Late' }, originalInstanceTime: changed })
    // Expands the stored events as a page would, and gives each occurrence as its title and its
    // distance from START in days.
    const shown = async () =>
      getChilds((await call('queryEvents')).map(unpackEvent), START, START + 9 * DAY).map(({ title, dtStart }) => [
        title,
        (dtStart - START) / DAY,
      ])
    // COUNT=4 gives days 0 to 3. Day 1 is deleted and day 2 is replaced by "Late", which leaves 0
    // and 3. "Late" stands at day 0 because its `dtStart` is that of `lunch`; only
    // `originalInstanceTime` points to day 2.
    const days = [
      ['Lunch', 0],
      ['Lunch', 3],
      ['Late', 0],
    ]
    expect(await shown()).toEqual(days)
    // The rename rewrites the `Sync` rows of the waiting days too, and they must still be held
    // back: the upload takes the series alone.
    await call('updateCalendars', { _id: 1, displayName: 'Renamed' })
    upload()
    const inCloud = () => [...service.cloud.values()].filter((record) => 'title' in record)
    expect(inCloud()).toHaveLength(1)
    expect(await shown()).toEqual(days)

    // Now that the series has a cloud id, both waiting days receive it and can go up. A second run
    // finds nothing left to link.
    expect(await call('linkToUploadedSeries')).toHaveLength(2)
    upload()
    const { guid: originalSyncId } = (await call('queryEventsByIds', [id]))[0]!
    expect(inCloud().slice(1)).toMatchObject([
      { originalSyncId, originalInstanceTime: deleted, eventStatus: 2 },
      { originalSyncId, originalInstanceTime: changed, title: 'Late' },
    ])
    expect([await shown(), await call('linkToUploadedSeries')]).toEqual([days, []])
  })

  test('a series that is deleted before its upload takes its deleted days along, and leaves the changed ones', async () => {
    const id = await add({ rule: 'FREQ=DAILY' })
    await call('deleteChildEvent', { eventId: id, originalInstanceTime: START + DAY })
    await call('updateChildEvent', { eventItem: { ...lunch, id, title: 'Late' }, originalInstanceTime: START })
    // The series has no cloud id yet, so its cancelled day is found by the series' row id. "Late"
    // isn't cancelled and stays, as an event without a series.
    await call('deleteEvent', { eventId: id })
    await call('linkToUploadedSeries')
    upload()
    expect(await call('queryEvents')).toMatchObject([{ title: 'Late', originalSyncId: null }])
    expect([...service.cloud.values()]).toMatchObject([{ title: 'Late' }])
  })

  test('a deleted day stays deleted when another device has deleted its series before it could go up', async () => {
    const id = await add({ rule: 'FREQ=DAILY' })
    await call('deleteChildEvent', { eventId: id, originalInstanceTime: START + DAY })
    // Plain SQL, because `deleteEvent` would take the cancelled day along with its series.
    file.exec(`DELETE FROM Events WHERE _id = ${id}; DELETE FROM Sync WHERE tableId = '${id}_event'`)
    await call('linkToUploadedSeries')
    upload()
    expect([...service.cloud.values()]).toMatchObject([{ eventStatus: 2 }])
  })

  test('a record is changed and deleted by the id that its page knew it by before it was stored', async () => {
    const [id, calendarId] = ['1_pc_event', '2_pc_calendar']
    // All four calls start before any row exists. They work because the writes take turns in this
    // order, and each replaces the made-up ids when its turn comes. The description equals a
    // made-up id but stays text, since only id fields are replaced.
    await Promise.all([
      call('insertCalendars', { id: calendarId, displayName: 'New' }),
      call('insertEvent', { ...lunch, id, calendarId, rule: 'FREQ=DAILY' }),
      call('updateEvent', { eventItem: { ...lunch, id, calendarId, title: 'Dinner', description: id } }),
      call('updateCalendars', { _id: calendarId, displayName: 'Newer' }),
    ])
    const newest = lastId('Calendar')
    expect(rows(`SELECT displayName FROM Calendar WHERE _id = ${newest}`)).toEqual([{ displayName: 'Newer' }])
    expect(await call('queryEvents')).toMatchObject([{ title: 'Dinner', description: id, calendarId: newest }])
    await call('deleteCalendars', calendarId)
    expect([lastId('Calendar') < newest, await call('queryEvents')]).toEqual([true, []])
  })

  test('an event is found by its cloud id, which may be too long for a number', async () => {
    const id = await add()
    // This is 2^53 + 1, which a JavaScript number would round to 9007199254740992. Compared as
    // numbers, both look-ups below would find the event; compared as text, only the first does.
    file.exec(`UPDATE Sync SET guid = '9007199254740993' WHERE tableId = '${id}_event'`)
    const db = await openOwnConnection()
    expect(await db.getEventIdByGuid('9007199254740993')).toBe(id)
    expect(await db.getEventIdByGuid('9007199254740992')).toBeUndefined()
  })

  test('a deletion reaches the cloud exactly when the cloud has the record', async () => {
    const known = await add()
    upload()
    await call('updateEvent', { eventItem: { ...lunch, id: known } })
    const unknown = await add()
    for (const eventId of [known, unknown]) await call('deleteEvent', { eventId })
    // The uploaded event keeps its `Sync` row, now as a deletion to send. The other was never in
    // the cloud, so its row is simply gone.
    expect(rows('SELECT tableId, status FROM Sync WHERE dataClass = 20')).toEqual([
      { tableId: `${known}_event`, status: 3 },
    ])

    await call('insertCalendars', { displayName: 'Short-lived' })
    await add({ calendarId: lastId('Calendar') })
    expect(await call('deleteCalendars', lastId('Calendar'))).toMatchObject({ code: 'DELETE_CODE' })
    expect(await call('queryEvents')).toEqual([])
  })

  test('events come in parts, without those that the sync service has deleted', async () => {
    await add({ reminderList: [] })
    // Adds EVENTS_AT_ONCE bare rows to the one above, so the events no longer fit into one part.
    // The event that the service deletes next must not be counted.
    file.exec(`WITH RECURSIVE event(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM event LIMIT ${EVENTS_AT_ONCE})
      INSERT INTO Events (calendar_id, dtStart) SELECT 1, n FROM event`)
    service.deleteEvent(await add())
    const parts = () => call('queryEventParts')
    const packed = (part: EventsPart) => call('queryPackedEvents', part)
    const events = await readEventsInParts({ parts, packed })
    expect(events).toHaveLength(EVENTS_AT_ONCE + 1)
    expect(events).toEqual(await call('queryEvents'))
    // Answers for the first part only. One missing part makes the whole result undefined, so a
    // reader can't take an incomplete list for the full one.
    const firstOnly = async (part: EventsPart) => (part.firstId === events![0]!._id ? packed(part) : undefined)
    expect(await readEventsInParts({ parts, packed: firstOnly })).toBeUndefined()
  })

  test('the range reads find the occurrences that another program has stored, all-day ones first', async () => {
    const ids = [await add(), await add({ title: 'Holiday', allDay: true })]
    const range = { rStart: START + HOUR, rEnd: START + DAY }
    // Both events exist, but these reads go by the rows in `Instances`, so they find nothing until
    // occurrences are stored there.
    expect(await call('queryEventsByTimeRange', range)).toEqual([])
    const insert = file.prepare('INSERT INTO Instances (event_id, "begin", "end") VALUES (?, ?, ?)')
    for (const id of ids) insert.run(id, START, START + HOUR)
    // The occurrences end exactly where the range begins, at START + HOUR, and still count as
    // inside it.
    expect(await call('queryEventsByTimeRange', range)).toMatchObject([{ title: 'Holiday' }, { title: 'Lunch' }])
    expect(await call('queryEventsByTitle', { ...range, keyWord: 'LUN' })).toMatchObject([{ eventId: ids[0] }])
    expect(await call('queryEventsByIdAndTime', { eventId: ids[1]!, rStart: START })).toHaveLength(1)
    expect(await call('queryQuorDaysMatter', range)).toEqual([])
  })

  test('the reconciliation settles, removes, and gives up on a cancellation without a series', async () => {
    await add({ rule: 'FREQ=DAILY' })
    service.deleteEvent(await add())
    file.exec(`UPDATE Events SET eventStatus = 2, originalSyncId = '404' WHERE _id = ${await add()}`)
    // One row of each kind: the series is settled to 0, the event deleted by the service is
    // removed, and the cancellation whose series "404" doesn't exist is marked -1. The second run
    // has nothing left to do.
    expect(await call('handleEventSyncedItems')).toBe(3)
    expect(rows('SELECT synced FROM Events')).toEqual([{ synced: 0 }, { synced: -1 }])
    expect(await call('handleEventSyncedItems')).toBe(0)
  })

  test('the reminders of notes are written in order, whole batches only, and never uploaded', async () => {
    const calendarId = (await call('queryCalendarByAccountName'))._id
    const note = (noteGuid: string, title = 'Buy milk') => ({
      ...lunch,
      calendarId,
      title,
      noteGuid,
      noteType: 'note' as const,
    })
    // The calls overlap but take effect in order. Note x is not accepted, so its whole batch is
    // dropped, a included; then a and b are created, b is updated while the unknown c is skipped,
    // and a is deleted.
    const answers = await Promise.all([
      call('createNoteEvent', [note('a'), note('x', '')]),
      call('createNoteEvent', [note('a'), note('b')]),
      call('updateNoteEvent', [note('b', 'Buy tea'), note('c')]),
      call('deleteNoteEvent', ['a']),
    ])
    expect(answers).toEqual([[], ['a', 'b'], ['b'], ['a']])
    expect(await call('queryEvents')).toMatchObject([{ title: 'Buy tea', guid: null }])
    expect(await call('queryNoteEvent', ['a', 'b'])).toMatchObject([{ noteGuid: 'b' }])
    // Without a list, every remaining note event is deleted.
    expect(await call('deleteNoteEvent')).toEqual(['b'])
  })

  test("an account's reporting time is created with the first question", async () => {
    await call('getReportingTime')
    expect(await call('queryReportingTimeByOpendId', { openId: 'ann' })).toMatchObject({ reportObj: '' })
    expect(await call('updateReportingTime', { reportObj: '' })).toBeUndefined()
    // Asked again, since only what this second answer holds can be written back.
    const { reportObj } = await call('queryReportingTimeByOpendId', { openId: 'ann' })
    expect(await call('updateReportingTime', { reportObj })).toMatchObject({ code: 'UPDATE_CODE' })
  })
})

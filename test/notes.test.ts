/** The notes' whole road in the built program: page, bridge, database, sync service and calendar. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openCalendarDatabase } from '../stand-ins/sync-service/calendar-tables'
import { putRow } from '../stand-ins/sync-service/note-tables'
import { testInTurn } from './in-turn'
import { startWithNotes, type NotesPage, type NotesProgram } from './notes-program'
import { until } from './program'

const alarmTime = Date.now() + 3_600_000
let notes: NotesProgram
async function start() {
  notes = await startWithNotes((database) => putRow(database, 'Note', { guid: 'due', deleted: 1, alarmTime }))
}
// `notes` is still unset if the start has failed, and the stop must not fail over that as well.
testInTurn(start, () => notes?.stop())

/**
 * Opens the calendar anew for each poll and closes it again, so this process keeps no connection
 * to it while others write.
 */
function remindedNotes() {
  const calendar = openCalendarDatabase(notes.folder)
  const rows = calendar.prepare('SELECT noteGuid FROM Events WHERE noteGuid IS NOT NULL').all()
  calendar.close()
  return rows.map(({ noteGuid }) => noteGuid)
}

test('a note from the phone is listed, and its reminder joins those from the start in the calendar', async () => {
  await expect.poll(remindedNotes).toEqual(['due'])
  await notes.service.notes.bring([{ guid: 'phone', title: 'From the phone', alarmTime }])
  await expect.poll(notes.listed).toBe(1)
  await expect.poll(remindedNotes).toEqual(['due', 'phone'])
})

test('a note made while the sync service holds the lock is stored, and uploaded', async () => {
  // Only kept here and awaited further down, so that the note is made while the three seconds of
  // the lock are running.
  const lock = notes.service.notes.holdLock(3000)
  const article = { articleTitle: 'Shared', content: [{ contentType: 'Content_Text', contentText: 'Words' }] }
  const guid = await notes.program.page.evaluate(
    (given) => (globalThis as never as NotesPage).createInfoNote(given),
    article,
  )
  await lock
  await notes.service.notes.upload()
  expect(notes.service.notes.cloud.get(guid)).toMatchObject({ title: 'Shared', deleted: 1 })
  expect(await notes.run('note_findNote', guid)).toMatchObject({ dirty: 0, contentDigest: 'Words' })
})

test('the window hides for a screen capture, and comes back', async () => {
  const call = (name: string, data?: object) =>
    notes.program.page.evaluate((...args) => (globalThis as never as NotesPage).hybridBridgeAsync(...args), name, data)
  // No capture program is installed here.
  expect(await call('note/openScreenCapture', { hide: true })).toMatchObject({ msg: '打开失败' })
  expect(await call('note/showMainWindow')).toBeUndefined()
})

test('a kill in the middle of a transaction leaves none of it, and all that was there', async () => {
  // So many rows keep the transaction open long enough for the poll below to see it. SQLite keeps
  // a rollback journal beside the database while a transaction writes, so that file tells when to
  // kill.
  const newResources = Array.from({ length: 20_000 }, (_, at) => ({ guid: `r${at}`, noteGuid: 'due' }))
  await notes.service.notes.upload()
  // The kill breaks this call off, so its rejection is expected; left unhandled, it would fail the
  // test run.
  notes.run('note_updateResources', { newResources }).catch(() => {})
  await until(() => existsSync(join(notes.folder, 'VireZuza.db-journal')), 'the transaction')
  notes.program.child.kill('SIGKILL')
  await notes.program.exited
  // Counted through this process's own connection, which outlives the program. The three notes are
  // 'due' from the start and the two that the tests above have added, so this test needs those to
  // have run.
  const count = (table: string) => notes.database.prepare(`SELECT count(*) AS rows FROM ${table}`).get()!.rows
  expect([count('Resource'), count('Note')]).toEqual([0, 3])
})

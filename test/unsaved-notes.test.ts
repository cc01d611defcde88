/*
 * Takes the row, the content or the write access away from under an open note, and checks that
 * typed text stays on the screen or gets stored. `start` puts five notes with the same two
 * paragraphs into the database, and no two tests use the same one. A test opens its note with
 * `openNote`, types at the end of 'two', and then changes the note's state through the service or
 * blocks the database directly. The outcome is read from the editor's frame or from the stored
 * row.
 */
import { expect, test } from 'vitest'
import { putRow } from '../stand-ins/sync-service/note-tables.ts'
import { testInTurn } from './in-turn.ts'
import { startWithNotes, type NotesProgram } from './notes-program.ts'

let notes: NotesProgram
async function start() {
  notes = await startWithNotes((database) => {
    for (const guid of ['gone', 'missing', 'closed', 'erased', 'locked'])
      putRow(database, 'Note', { guid, contentNote: '<p>one</p><p>two</p>', deleted: 1, noteBookGuid: '0' })
  })
}
testInTurn(start, () => notes?.stop())

const stored = (guid: string) =>
  notes.database.prepare('SELECT contentNote FROM Note WHERE guid = ?').get(guid)?.contentNote

/** With the caret at its end. */
async function openNote(guid: string) {
  const { page } = notes.program
  // Only the hash changes, so the page is not reloaded and edits it holds for another note
  // survive.
  await page.evaluate(`location.hash = '/note/editor?guid=${guid}'`)
  await page.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  // The frame is looked up at each use, since the editor may have been replaced meanwhile. So
  // `paragraphs` gives the text of whichever note is open, not just of the one it was made for.
  const editingFrame = async () => (await page.$('.note-editor iframe'))!.contentFrame()
  const frame = await editingFrame()
  await frame.locator('p::-p-text(two)').click()
  await page.keyboard.press('End')
  const paragraphs = async () =>
    (await editingFrame()).$$eval('body > p', (found) => found.map((each) => each.textContent))
  return { page, paragraphs }
}

/**
 * A click that works gives undefined, and one that finds no button gives 'left'. Polled, it clicks
 * until the editor has gone.
 */
const leave = () => notes.program.page.click('.note-editor__back').catch(() => 'left')

test('a note whose row is gone says so, and keeps the text on the screen until it is left', async () => {
  const { page, paragraphs } = await openNote('gone')
  await notes.service.notes.setState('gone', 'gone', false)
  await page.keyboard.type(' mine')
  await page.click('.note-editor__back')
  await page.waitForSelector('[role=alert]::-p-text(deleted on another device)')
  // Typed after the notice, so it must not get into the text: 'two mine' stays as it was.
  await page.keyboard.type(' lost')
  // Nobody reads that fast.
  await page.click('.note-editor__back')
  expect(await paragraphs()).toEqual(['one', 'two mine'])
  await expect.poll(leave, { interval: 500 }).toBe('left')
})

test('a note whose content has gone takes no keys until it is back, with what was typed before', async () => {
  const { page, paragraphs } = await openNote('missing')
  await notes.service.notes.setState('missing', 'missing', false)
  await page.keyboard.type(' mine')
  await page.waitForSelector('[role=alert]::-p-text(isn’t on this computer yet)')
  await page.keyboard.type(' lost')
  // The arriving text differs in the first paragraph and the typed one in the second. Merged, they
  // give 'theirs' and 'two mine'.
  await notes.service.notes.bring([{ guid: 'missing', ex1: '', contentNote: '<p>theirs</p><p>two</p>' }])
  await expect.poll(paragraphs).toEqual(['theirs', 'two mine'])
  // Bound to the end only, as the stored content may have something in front of the paragraphs.
  expect(stored('missing')).toMatch(/<p>theirs<\/p><p>two mine<\/p>$/)
  await page.waitForSelector('[role=alert]', { hidden: true })
})

test('each quit shows another edit that its note has refused, until the user has left them all', async () => {
  const { page, paragraphs } = await openNote('closed')
  // The space after 'two' makes the trigger refuse 'two mine' and 'two too', while the untouched
  // 'two</p>' can still be written.
  notes.database.exec(`CREATE TRIGGER full BEFORE UPDATE ON Note WHEN NEW.contentNote LIKE '%two %'
    BEGIN SELECT RAISE(ABORT, 'disk is full'); END`)
  await page.keyboard.type(' mine')
  await openNote('erased')
  await page.keyboard.type(' too')
  await page.click('.note-editor__back')
  await page.waitForSelector('.note-editor', { hidden: true })
  // Both states are set while the trigger still refuses. If it were dropped first, the edits could
  // be stored, and no quit would have anything to show.
  await notes.service.notes.setState('closed', 'encrypted', false)
  await notes.service.notes.setState('erased', 'gone', false)
  notes.database.exec('DROP TRIGGER full')
  // The quits take turns between the two notes and come back to the first, as 'Cancel' settles
  // neither.
  const texts = ['two mine', 'two too', 'two mine']
  for (const text of texts) {
    await notes.program.shown('tray', 'menu', 1, 'click')
    await expect.poll(paragraphs).toEqual(['one', text])
    await page.locator('button::-p-text(Cancel)').click()
  }
  // The first click may come too soon after the notice.
  await expect.poll(leave, { interval: 500 }).toBe('left')
  await notes.program.shown('tray', 'menu', 1, 'click')
  // The first note has been left by now, so only the second one's edit remains to be shown.
  await expect.poll(paragraphs).toEqual(['one', 'two too'])
  await page.locator('button::-p-text(Cancel)').click()
  await expect.poll(leave, { interval: 500 }).toBe('left')
})

test('"Save and exit" exits when the text is stored, and asks again while it is not; a hidden window comes up', async () => {
  const { page } = await openNote('locked')
  // Takes SQLite's write lock on the test's own connection, so the program can't store anything
  // until the COMMIT below.
  notes.database.exec('BEGIN IMMEDIATE')
  await page.keyboard.type(' mine')
  const session = await page.createCDPSession()
  const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState
  // Hides the window and quits from the tray, which must bring the window back. The second call
  // does so with the question already open.
  const quitWhileHidden = async () => {
    await page.evaluate(`hybridBridgeAsync('closeMainWindow', { closeMode: '0' })`)
    await expect.poll(state).toBe('minimized')
    await notes.program.shown('tray', 'menu', 1, 'click')
    await expect.poll(state).toBe('normal')
  }
  const save = 'button::-p-text(Save and exit)'
  await quitWhileHidden()
  await page.waitForSelector(save)
  await quitWhileHidden()
  await page.locator(save).click()
  // The question goes and comes back: the save was tried against the lock and failed. After the
  // COMMIT no further click is needed for the exit.
  await page.waitForSelector(save, { hidden: true })
  await page.waitForSelector(save, { visible: true })
  notes.database.exec('COMMIT')
  await notes.program.exited
  expect(stored('locked')).toContain('two mine')
})

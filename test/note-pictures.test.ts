import type { Frame } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { putRow } from '../stand-ins/sync-service/note-tables.ts'
import { startWithNotes, type NotesProgram } from './notes-program.ts'

const note = { guid: 'n', title: 'Trip', contentNote: '<p>one</p>', deleted: 1, type: 1, noteBookGuid: '0', dirty: 0 }
let notes: NotesProgram
beforeAll(async () => (notes = await startWithNotes((database) => putRow(database, 'Note', note))))
afterAll(() => notes.stop())

const stored = () => String(notes.database.prepare('SELECT contentNote FROM Note').get()!.contentNote)
/**
 * Here 1 is a picture in the note, 0 one deleted while the editor is still open, and -1 one that
 * was still deleted when the editor was left. Without a row the result is undefined.
 */
const stateOf = (guid: string) =>
  notes.database.prepare('SELECT deleted FROM Resource WHERE guid = ?').get(guid)?.deleted

/**
 * Callers take the frame anew after each `leave()`, as it belongs to the editor that was just
 * opened.
 */
async function open(): Promise<Frame> {
  const { page } = notes.program
  await page.evaluate(`location.hash = '/note/editor?guid=n'`)
  await page.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  return (await page.$('.note-editor iframe'))!.contentFrame()
}

async function leave() {
  const { page } = notes.program
  await page.evaluate(`location.hash = '/note'`)
  await page.waitForSelector('.note-editor', { hidden: true })
}

async function undo() {
  const { keyboard } = notes.program.page
  await keyboard.down('Control')
  await keyboard.press('z')
  await keyboard.up('Control')
}

test("the phone's picture outlives what is written here, its deletion and an undo, with a sync in between", async () => {
  const { page } = notes.program
  let frame = await open()
  await frame.click('p')
  await page.keyboard.type('typed ')
  // The typed text must be stored before the picture comes, so that the sync meets a note already
  // changed here.
  await expect.poll(stored).toContain('typed')
  const picture = await notes.service.notes.bringPicture('n')
  await frame.waitForSelector('.plugin-image:not(.prehide)')
  await leave()
  expect(stateOf(picture)).toBe(1)

  frame = await open()
  await frame.waitForSelector('.plugin-image:not(.prehide)')
  await frame.click('.plugin-image')
  await page.keyboard.press('Delete')
  await expect.poll(() => stateOf(picture)).toBe(0)
  // The second picture arrives between the deletion and the undo. The undo must bring back the
  // first without dropping the second, hence two times 1 after leaving.
  const second = await notes.service.notes.bringPicture('n')
  await frame.waitForSelector(`[data-guid="${second}"]`)
  await undo()
  await frame.waitForSelector(`[data-guid="${picture}"]`)
  await leave()
  expect([stateOf(picture), stateOf(second)]).toEqual([1, 1])

  frame = await open()
  await frame.waitForFunction(`document.querySelectorAll('.plugin-image:not(.prehide)').length === 2`)
  await frame.click(`[data-guid="${picture}"]`)
  await page.keyboard.press('Delete')
  await leave()
  // Without an undo the deletion becomes final on leaving, for the one picture alone.
  expect([stateOf(picture), stateOf(second)]).toEqual([-1, 1])

  // Deleted, put back after a sync has loaded the note without it, and deleted again.
  frame = await open()
  await frame.waitForSelector('.plugin-image:not(.prehide)')
  await frame.click('.plugin-image')
  await page.keyboard.press('Delete')
  await expect.poll(() => stateOf(second)).toBe(0)
  const third = await notes.service.notes.bringPicture('n')
  await frame.waitForSelector(`[data-guid="${third}"]`)
  await undo()
  await expect.poll(() => stateOf(second)).toBe(1)
  await frame.click(`[data-guid="${second}"]`)
  await page.keyboard.press('Delete')
  await leave()
  expect([stateOf(second), stateOf(third)]).toEqual([-1, 1])
})

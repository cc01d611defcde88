/*
 * Stores a note and changes a setting through the dao in a fresh temporary folder, then reads both
 * back, which works only if the program has made the tables itself.
 */
import { randomUUID } from 'node:crypto'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { NoteDao } from './note-dao'

test('a note is stored on a computer without the sync service, whose tables are missing', async () => {
  vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(tmpdir(), 'notes-')))
  const dao = NoteDao.getInstance()
  const guid = randomUUID()
  await dao.note_insertNote({ guid, title: 'First' })
  expect(await dao.note_findNote(guid)).toMatchObject({ title: 'First' })
  // This write only updates, so the value comes back only if the User table was created with its
  // row.
  await dao.note_updateUserinfo({ defaultVireZuzaed: 1 })
  expect(await dao.note_getUserinfo()).toMatchObject({ defaultVireZuzaed: 1 })
})

/*
 * Runs the document methods of the note DAO against a test database and real files in a temporary
 * folder. Each test starts with one document, `a.docx`, whose row and file agree, and a second
 * file that occupies the name `taken.docx`. The rename tests then check that disk and rows still
 * agree, whether the rename succeeds, is refused, fails in the database or has to wait for it.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { testDatabase } from '../../testing/main/database'
import { NoteDao } from './note-dao'

const { file, put, row, refuse } = testDatabase()
const dao = NoteDao.getInstance()
const document = { guid: 'd', name: 'a.docx', mime: 'docx', documentSize: 0, documentKey: 'f' }

let folder: string
// The function returned here is run by vitest after each test and removes the folder.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'document-'))
  for (const name of ['a.docx', 'taken.docx']) writeFileSync(join(folder, name), name)
  put('File', { guid: 'f', path: join(folder, 'a.docx') })
  put('Document', { guid: 'd', name: 'a.docx', fileID: 'f', createTime: 1, updateTime: 2, updateSequenceNum: 7 })
  return () => rmSync(folder, { recursive: true })
})

const rename = (name: string) =>
  dao.doc_updateDoc({ syncUp: [{ ...document, name, updateTime: 9, domainAddr: join(folder, 'a.docx') }] })

/** As the service writes it, on Windows too. */
const address = (name: string) => `${folder.replaceAll('\\', '/')}/${name}`

/**
 * Looks at the folder, the document row and the file row together, since a rename must change all
 * three or none.
 */
function expectName(name: string) {
  expect(readdirSync(folder).sort()).toEqual([name, 'taken.docx'])
  expect([row('Document', 'd')?.name, row('File', 'f')?.path]).toEqual([name, address(name)])
}

test('a write’s receipt is the next update count, and a create stores all or nothing', async () => {
  // The later of the times 1 and 2, then the sequence number 7.
  expect(await dao.doc_getDocSyncState()).toEqual({ updateCount: '2-7' })
  const fresh = { ...document, guid: 'new', createTime: 5 }
  // `fresh` goes in first and `document` then collides with the existing guid `d`, so the rollback
  // has a row to take back.
  await expect(dao.doc_createDoc({ syncUp: [fresh, document] })).rejects.toThrow('createDoc failed')
  expect(await dao.doc_getDoc({ guid: 'new' })).toEqual({})
  expect(await dao.doc_createDoc({ syncUp: [fresh] })).toEqual([{ guid: 'new', updateSequenceNum: '5-7' }])
  expect(await dao.doc_getDocSyncState()).toEqual({ updateCount: '5-7' })
  expect(await dao.doc_getDoc({ guid: 'new' })).toMatchObject({ ...fresh, status: '', updateSequenceNum: 5 })

  await dao.doc_expungeDoc({ remove: ['new'], delete: ['d'], updateTime: 8 })
  expect(row('Document', 'new')).toMatchObject({ deleted: 0, dirty: 1, updateTime: 8 })
  // Erasing leaves the row's own time at 2, while binning above sets it to 8.
  expect(row('Document', 'd')).toMatchObject({ deleted: -1, dirty: 1, updateTime: 2 })
})

test('a rename changes file and rows', async () => {
  expect(await rename('b.docx')).toMatchObject([{ guid: 'd', domainAddr: address('b.docx') }])
  expectName('b.docx')
})

// In turn: separators of both kinds, a name already in use, a character that Windows forbids, and
// a name too long for the disk.
test.each(['../b.docx', '..\\b.docx', 'taken.docx', 'b?.docx', `${'b'.repeat(300)}.docx`])(
  'the name %s is refused',
  async (name) => {
    expect(await rename(name)).toEqual([])
    expectName('a.docx')
  },
)

test('the file gets its old name back when the database fails', async () => {
  // The file and the document row have been changed by the time this update is refused.
  onTestFinished(refuse('UPDATE ON File'))
  await expect(rename('b.docx')).rejects.toThrow('updateDoc note failed')
  expectName('a.docx')
})

test('no file is renamed before the database can be written', async () => {
  // Takes the write lock, so the rename's transaction can't begin until the COMMIT below.
  file.exec('BEGIN IMMEDIATE')
  const renaming = rename('b.docx')
  await wait(50)
  expectName('a.docx')
  file.exec('COMMIT')
  await renaming
  expectName('b.docx')
})

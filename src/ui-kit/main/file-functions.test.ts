/*
 * Runs the file functions on real files in a temporary folder that is made anew for each test and
 * removed after it. The folder holds two files at different depths, on which the walk, the link
 * and the copies are tried.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { copyFile, getDirFiles, queryDir } from './file-functions'

let root: string

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'files-'))
  mkdirSync(join(root, 'album/may'), { recursive: true })
  writeFileSync(join(root, 'album/may/1.jpg'), 'one')
  writeFileSync(join(root, 'album/z.jpg'), 'z')
})
afterEach(() => rmSync(root, { recursive: true }))

test('a directory gives all its files, and a link back to it ends the walk', () => {
  // The walk goes album, may, again; the last resolves to album, which is already among the walked
  // folders, and so adds nothing.
  symlinkSync(join(root, 'album'), join(root, 'album/may/again'))
  const found = [
    { filePath: `${root}/album/may/1.jpg`, fileName: '1.jpg' },
    { filePath: `${root}/album/z.jpg`, fileName: 'z.jpg' },
  ]
  expect(queryDir(`${root}/album`)).toEqual(found)
  expect(getDirFiles({ path: `${root}/album`, name: 'album' })).toEqual(found)
  // A plain file is answered under the name that was passed in, "z", not under its own.
  expect(getDirFiles({ path: `${root}/album/z.jpg`, name: 'z' })).toEqual([
    { filePath: `${root}/album/z.jpg`, fileName: 'z' },
  ])
})

test('a copy makes its folders and never replaces a file', () => {
  const folder = join(root, 'new/deep')
  // A missing source ends the call before anything is written, so the two files of the setup
  // remain the only ones.
  copyFile(join(root, 'gone.jpg'), folder, 'a.jpg')
  expect(getDirFiles({ path: root, name: '' })).toHaveLength(2)
  copyFile(join(root, 'album/z.jpg'), folder, 'a.jpg')
  // The target already holds "z" from the copy before, so "one" must not get in.
  copyFile(join(root, 'album/may/1.jpg'), folder, 'a.jpg')
  expect(readFileSync(join(folder, 'a.jpg'), 'utf8')).toBe('z')
})

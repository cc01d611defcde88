/*
 * Runs the file functions against a disk in memory: a map from path to content stands in for the
 * file service. The tests share the map, so files that one adds are still there for the next.
 */
import { expect, test, vi } from 'vitest'
import { copyFile, getDirFiles, getFileItem, type FoundFile } from './file-functions'

/**
 * Mock factories are lifted above the imports, so the map they use has to be lifted too.
 */
const disk = vi.hoisted(() => new Map<string, string>())

vi.mock('@/platform/files', () => ({
  makeFolder: async () => {},
  exists: async (path: string) => disk.has(path),
  // Folders have no entry of their own: a path that isn't a key counts as a directory.
  stat: async (path: string) => ({ isDirectory: !disk.has(path) }),
  walk: async (folder: string) =>
    [...disk.keys()].filter((path) => path.startsWith(folder)).map((path) => ({ path, name: path.split('/').pop() })),
  copy: async (source: string, target: string) => disk.set(target, disk.get(source)!),
}))

disk.set('/trip/a.jpg', 'a').set('/trip/day/b.jpg', 'b').set('/c.jpg', 'c')

test('dropped files and folders are gathered into one list of files', async () => {
  const found: FoundFile[] = []
  await getDirFiles({ path: '/trip', name: 'trip' }, found)
  await getDirFiles({ path: '/c.jpg', name: 'c.jpg' }, found)
  expect(found.map(({ fileName }) => fileName)).toEqual(['a.jpg', 'b.jpg', 'c.jpg'])
})

test('a copy overwrites nothing, and a missing source makes no file', async () => {
  disk.set('/to/taken.jpg', 'mine')
  await copyFile('/c.jpg', '/to', 'taken.jpg')
  await copyFile('/c.jpg', '/to', 'free.jpg')
  await copyFile('/gone.jpg', '/to', 'gone.jpg')
  expect([...disk].filter(([path]) => path.startsWith('/to/'))).toEqual([
    ['/to/taken.jpg', 'mine'],
    ['/to/free.jpg', 'c'],
  ])
})

test('a path of indexes leads down the groups, and to an empty record where there is none', () => {
  const groups = [{ files: [] }, { files: [{ name: 'a' }, { name: 'b' }] }]
  expect(getFileItem(groups, 'files', [1, 1])).toEqual({ name: 'b' })
  // The missing sixth group gives an empty list, whose first entry falls back to `{}`.
  expect(getFileItem(groups, 'files', [5, 0])).toEqual({})
})

/**
 * The file system as pages use it, at once. A failure, such as a missing permission, is thrown. In the web build there
 * are no local files, and nothing happens.
 */
import { lookUp } from '@/platform/channels'
import type { FoundFile } from './common/file-channels'

/** Adds all files in the directory and below it to the list. */
export function queryDir(directory: string, found: FoundFile[]) {
  append(found, lookUp('files/queryDir', directory))
}

/** Adds the file, or all files of the directory. */
export function getDirFiles(file: { path: string; name: string }, found: FoundFile[]) {
  append(found, lookUp('files/getDirFiles', { path: file.path, name: file.name }))
}

/** Creates the folder with every folder above it that is missing. */
export function createFolder(path: string) {
  lookUp('files/createFolder', path)
}

/** An existing file is left as it is. */
export function copyFile(source: string, directory: string, name: string) {
  lookUp('files/copyFile', source, directory, name)
}

function append(found: FoundFile[], more: FoundFile[] | undefined) {
  for (const file of more ?? []) found.push(file)
}

type Nested = Record<string, unknown>

/** The record at an index, or at a path of indexes down the lists that the records hold under the child key. */
export function getFileItem(list: readonly Nested[], childKey: string, index: number | number[]): Nested {
  if (typeof index === 'number') return list[index] ?? {}
  if (index.length < 2) return list[index[0]!] ?? {}
  const parent = list[index.shift()!]
  return getFileItem((parent?.[childKey] ?? []) as Nested[], childKey, index)
}

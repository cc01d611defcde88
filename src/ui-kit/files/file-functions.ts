/** The kit's file functions, on top of the file service. A failure, such as a missing permission, rejects. */
import * as files from '@/platform/files'

export interface FoundFile {
  filePath: string
  fileName: string
}

/** Adds all files in the directory and below it to the list. @public */
export async function queryDir(directory: string, found: FoundFile[]) {
  for (const { path, name } of await files.walk(directory)) found.push({ filePath: path, fileName: name })
}

/** Adds the file, or all files of the directory. */
export async function getDirFiles({ path, name }: { path: string; name: string }, found: FoundFile[]) {
  if ((await files.stat(path))?.isDirectory) await queryDir(path, found)
  else found.push({ filePath: path, fileName: name })
}

/** @public */
export const createFolder = files.makeFolder

/** An existing target stays as it is, and a missing source is no error. */
export async function copyFile(source: string, directory: string, name: string) {
  const target = `${directory}/${name}`
  if (!(await files.exists(source)) || (await files.exists(target))) return
  await files.copy(source, target, { keepExisting: true })
}

type Nested = Record<string, unknown>

/** The record at an index, or at a path of indexes down the lists that the records hold under the child key. */
export function getFileItem(list: readonly Nested[], childKey: string, index: number | number[]): Nested {
  if (typeof index === 'number') return list[index] ?? {}
  if (index.length < 2) return list[index[0]!] ?? {}
  const parent = list[index.shift()!]
  return getFileItem((parent?.[childKey] ?? []) as Nested[], childKey, index)
}

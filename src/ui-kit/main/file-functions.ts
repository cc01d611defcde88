/** The file system for the pages' file functions (`ui-kit/files/file-functions.ts`). Errors travel back to the caller. */
import { constants, copyFileSync, existsSync, mkdirSync, readdirSync, realpathSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { answerLookup, handle } from '@/platform/main/channels'
import { localFile } from '@/platform/main/local-files'
import type { FoundFile } from '../files/common/file-channels'

/** All files below the directory, depth first. A link back to a directory that is being walked is left out. */
export function queryDir(directory: string, walked: readonly string[] = []): FoundFile[] {
  const here = realpathSync(directory)
  if (walked.includes(here)) return []
  return readdirSync(directory).flatMap((fileName) => {
    const filePath = `${directory}/${fileName}`
    return statSync(filePath).isDirectory() ? queryDir(filePath, [...walked, here]) : [{ filePath, fileName }]
  })
}

export function getDirFiles({ path, name }: { path: string; name: string }): FoundFile[] {
  return statSync(path).isDirectory() ? queryDir(path) : [{ filePath: path, fileName: name }]
}

export function createFolder(path: string) {
  mkdirSync(path, { recursive: true })
}

/** An existing target stays as it is, and a missing source is no error. */
export function copyFile(source: string, directory: string, name: string) {
  const target = join(directory, name)
  if (!existsSync(source) || existsSync(target)) return
  createFolder(directory)
  copyFileSync(source, target, constants.COPYFILE_EXCL)
}

/** Called once, when the main process sets up its channels. */
export function answerFileFunctions() {
  answerLookup('files/queryDir', (_, directory) => queryDir(directory))
  answerLookup('files/getDirFiles', (_, file) => getDirFiles(file))
  answerLookup('files/createFolder', (_, path) => createFolder(path))
  answerLookup('files/copyFile', (_, source, directory, name) => copyFile(source, directory, name))
  handle('files/readLocal', (_, url) => readFile(localFile(url)))
}

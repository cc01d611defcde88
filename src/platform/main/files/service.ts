/** Answers the calls of `platform/files.ts`. Only the program's own pages reach channels. */
import { access, appendFile, constants, rename, writeFile } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import type { JobId, Progress } from '../../common/files'
import { handle, on, type PageHandle } from '../channels'
import { chooseSavePath } from '../dialogs'
import { temporaryPath, type TemporaryPath } from '../temporary-paths'
import { allWindows } from '../windows'
import * as disk from './disk'

/** A page hears of a job's progress at most this often, and always of its last state. */
const PROGRESS_EVERY_MS = 50

const running = new Map<JobId, AbortController>()
/** Files that pages send piece by piece. */
const writes = new Map<JobId, { path: string; temporary: TemporaryPath }>()

const transfers = () => import('./transfers')

/** Called once, when the main process sets up its channels. */
export function serveFiles() {
  handle('files/walk', (_, folder) => disk.walk(folder))
  handle('files/stat', (_, path) => disk.stat(path))
  handle('files/makeFolder', (_, path) => disk.makeFolder(path))
  handle('files/read', (_, path, start, length) => disk.read(path, start, length))
  handle('files/rename', (_, from, to) => disk.rename(from, to))
  handle('files/remove', (_, path, recursive) => disk.remove(path, recursive))
  handle('files/zip', (_, sources, to) => disk.zip(sources, to))
  handle('files/open', giveFile)
  handle('files/beginWrite', (_, id, path) => beginWrite(id, path))
  handle('files/append', (_, id, bytes) => appendFile(writes.get(id)!.temporary.path, bytes))
  handle('files/endWrite', (_, id, isComplete) => endWrite(id, isComplete))
  handle('files/copy', (page, id, from, to, options) => runJob(page, id, (job) => disk.copy(from, to, options, job)))
  handle('files/md5', (page, id, path, range) => runJob(page, id, (job) => disk.md5(path, range, job)))
  handle('files/download', (page, id, url, path, options) =>
    runJob(page, id, async (job) => (await transfers()).download(url, path, options, job)),
  )
  handle('files/chooseSavePath', (_, defaultName) => chooseSavePath(defaultName))
  on('files/cancel', (_, id) => running.get(id)?.abort())
}

async function giveFile(sender: PageHandle, path: string, variable: string) {
  // The browser would hand out an empty file for one that it can't read.
  await access(path, constants.R_OK)
  if ((await disk.stat(path))?.isDirectory) throw disk.failure('EISDIR', `${path} is a folder`)
  const window = allWindows().find(({ page }) => page.id === sender.id)
  await window?.page.giveFile(variable, resolve(path))
}

async function beginWrite(id: JobId, path: string) {
  await disk.makeFolder(dirname(path))
  const temporary = temporaryPath(dirname(path))
  writes.set(id, { path, temporary })
  try {
    await writeFile(temporary.path, '')
  } catch (error) {
    await endWrite(id, false)
    throw error
  }
}

async function endWrite(id: JobId, isComplete: boolean) {
  const { path, temporary } = writes.get(id)!
  writes.delete(id)
  try {
    if (isComplete) await rename(temporary.path, path)
  } finally {
    await temporary.remove()
  }
}

async function runJob<T>(page: PageHandle, id: JobId, work: (job: disk.Job) => Promise<T>): Promise<T> {
  const control = new AbortController()
  const { documentId } = page
  let untold: Progress | undefined
  let toldAt = 0
  const tell = () => {
    if (untold) page.send('files/progress', id, untold)
    untold = undefined
    toldAt = performance.now()
  }
  const onProgress = (progress: Progress) => {
    // Nobody waits for the job of a page that has closed or reloaded.
    if (page.isDestroyed() || page.documentId !== documentId) return control.abort()
    untold = progress
    if (performance.now() - toldAt >= PROGRESS_EVERY_MS) tell()
  }
  running.set(id, control)
  try {
    return await work({ signal: control.signal, onProgress })
  } finally {
    tell()
    running.delete(id)
  }
}

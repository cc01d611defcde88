/**
 * Local files for the program's own pages: `import * as files from '@/platform/files'`. The main process does the work,
 * and large files never pass through the page.
 *
 * Whatever writes a file creates its folder, and gives the file its name only once it is complete. A failure rejects
 * with an Error whose `code` is the system's ("ENOENT", "ENOSPC" ...), a cancelled call with the signal's reason. In the
 * web build there are no local files, and every call rejects.
 */
import { hasShell, invoke, on, send } from './channels'
import type { Answer, Args, ToMain } from './common/channels'
import type { ByteRange, CopyOptions, DownloadOptions, JobId, Progress, ZipSource } from './common/files'
import { localPaths } from './dropped-files'

export type { ByteRange, FileFacts, FolderEntry, Progress } from './common/files'

export interface JobOptions {
  signal?: AbortSignal
  onProgress?(progress: Progress): void
}

/** Bytes travel between page and main process in pieces of this size, so that neither stands still for long. */
const PIECE_BYTES = 2 * 1024 * 1024

/** All files in the folder and below it, depth first. */
export const walk = (folder: string) => ask('files/walk', folder)

/** Undefined when nothing is there. */
export const stat = (path: string) => ask('files/stat', path)

export const exists = (path: string): Promise<boolean> => stat(path).then(Boolean, () => false)

/** With every missing folder above it. */
export const makeFolder = (path: string) => ask('files/makeFolder', path)

/** Also across drives. Replaces a file at `to`. */
export const rename = (from: string, to: string) => ask('files/rename', from, to)

/** A missing file is no error. A folder is only removed with `recursive`. */
export const remove = (path: string, { recursive = false } = {}) => ask('files/remove', path, recursive)

/** Shows the system's save dialog. Undefined when the user cancels. */
export const chooseSavePath = (defaultName: string) => ask('files/chooseSavePath', defaultName)

/** The bytes in the page's memory. For a large file, `open` is cheaper. */
export async function read(path: string, { start = 0, end = Infinity }: ByteRange = {}) {
  const pieces: Uint8Array[] = []
  let at = start
  do {
    pieces.push(await ask('files/read', path, at, Math.min(PIECE_BYTES, end - at)))
    at += pieces.at(-1)!.length
  } while (at < end && pieces.at(-1)!.length === PIECE_BYTES)
  const bytes = new Uint8Array(at - start)
  pieces.forEach((piece, index) => bytes.set(piece, index * PIECE_BYTES))
  return bytes
}

/** The file as if the user had picked it: its bytes stay on the disk, and can be read as long as it is unchanged. */
export async function open(path: string): Promise<File> {
  const variable = `__file${newJobId()}`
  const page = globalThis as Record<string, unknown>
  await ask('files/open', path, variable)
  const file = page[variable] as File | undefined
  delete page[variable]
  // On a Linux without a UTF-8 locale the browser can't open a path with letters beyond ASCII.
  return file ?? new File([await read(path)], path.split('/').at(-1)!)
}

/** The paths behind the results of `rewrap`, which the browser no longer knows. */
const origins = new WeakMap<Blob, string>()

/** The same bytes under another name and type. Unlike `new File`, it keeps `pathOf` working, and so `write` fast. */
export async function rewrap(data: Blob, name: string, type = data.type): Promise<File> {
  const file = new File([data], name, { type })
  origins.set(file, await pathOf(data))
  return file
}

/** Where a picked, dropped or opened file lies. Empty for data in memory. */
export async function pathOf(data: Blob): Promise<string> {
  return origins.get(data) ?? (('name' in data && (await localPaths([data as File]))[0]) || '')
}

/** For large data on the disk, the path by which the main process can do the work. Fails when the file has changed. */
export async function pathIfLarge(data: Blob): Promise<string> {
  if (data.size <= PIECE_BYTES) return ''
  // The browser refuses to read a file that has changed or vanished since the page got it.
  await data.slice(0, 1).arrayBuffer()
  return pathOf(data)
}

/** Replaces a file at `path`. */
export async function write(path: string, data: string | Uint8Array | ArrayBuffer | Blob, options: JobOptions = {}) {
  // Not `instanceof`: a file that was dropped on a frame is of that frame's class.
  const blob = typeof data === 'object' && 'stream' in data ? data : new Blob([data as BlobPart])
  const source = await pathIfLarge(blob)
  if (source) return copy(source, path, options)
  const job = newJobId()
  await ask('files/beginWrite', job, path)
  try {
    for (let at = 0; at < blob.size; at += PIECE_BYTES) {
      const bytes = new Uint8Array(await blob.slice(at, at + PIECE_BYTES).arrayBuffer())
      await ask('files/append', job, bytes)
      options.onProgress?.({ loaded: at + bytes.length, total: blob.size })
      options.signal?.throwIfAborted()
    }
  } catch (error) {
    await ask('files/endWrite', job, false)
    throw error
  }
  await ask('files/endWrite', job, true)
}

export function copy(from: string, to: string, { signal, onProgress, ...options }: CopyOptions & JobOptions = {}) {
  return runJob({ signal, onProgress }, (job) => ask('files/copy', job, from, to, options))
}

/** Packs the files into a zip archive at `to`. */
export const zip = (sources: ZipSource[], to: string) => ask('files/zip', sources, to)

/** In lower-case hexadecimal. */
export function md5(path: string, { signal, onProgress, ...range }: ByteRange & JobOptions = {}) {
  return runJob({ signal, onProgress }, (job) => ask('files/md5', job, path, range))
}

/** An answer outside 200 to 299 fails with the code "HTTP_<status>", and leaves no file. */
export function download(url: string, path: string, given: DownloadOptions & JobOptions = {}) {
  const { signal, onProgress, ...options } = given
  return runJob({ signal, onProgress }, (job) => ask('files/download', job, url, path, options))
}

function ask<C extends keyof ToMain>(channel: C, ...args: Args<ToMain[C]>): Promise<Answer<ToMain[C]>> {
  return hasShell() ? invoke(channel, ...args) : Promise.reject(new Error('This page has no access to local files'))
}

/** Unique among all pages, also those that a reload has replaced. */
const newJobId = (): JobId => crypto.getRandomValues(new Uint32Array(3)).join('_')

async function runJob<T>({ signal, onProgress }: JobOptions, start: (job: JobId) => Promise<T>): Promise<T> {
  signal?.throwIfAborted()
  const job = newJobId()
  const cancel = () => send('files/cancel', job)
  const stopListening = on('files/progress', (other, progress) => other === job && onProgress?.(progress))
  signal?.addEventListener('abort', cancel)
  try {
    return await start(job)
  } catch (error) {
    throw signal?.aborted ? signal.reason : error
  } finally {
    stopListening()
    signal?.removeEventListener('abort', cancel)
  }
}

/** The file service's work on the disk. Other main-process code may call it too. */
import { createHash } from 'node:crypto'
import * as fs from 'node:fs/promises'
import { dirname } from 'node:path'
import type { ByteRange, CopyOptions, FileFacts, FolderEntry, Progress, ZipSource } from '../../common/files'
import { completeFile } from '../temporary-paths'

/** How the caller follows and cancels a long operation. */
export interface Job {
  signal?: AbortSignal
  onProgress?(progress: Progress): void
}

const CHUNK_BYTES = 1024 * 1024

export const failure = (code: string, message: string) => Object.assign(new Error(message), { code })
const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code

export async function stat(path: string): Promise<FileFacts | undefined> {
  try {
    const found = await fs.stat(path)
    return {
      isDirectory: found.isDirectory(),
      size: found.size,
      mtimeMs: found.mtimeMs,
      birthtimeMs: found.birthtimeMs,
    }
  } catch (error) {
    if (['ENOENT', 'ENOTDIR', 'ELOOP'].includes(codeOf(error) ?? '')) return undefined
    throw error
  }
}

/** Also through links, mounts, and names that differ in case only. */
export async function isSameFile(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([one, other].map((path) => fs.stat(path, { bigint: true }).catch(() => undefined)))
  // Some network drives give every file the number 0.
  return !!a?.ino && a.ino === b?.ino && a.dev === b.dev
}

export async function list(folder: string): Promise<FolderEntry[]> {
  const entries = (await fs.readdir(folder)).map(async (name) => {
    const path = `${folder}/${name}`
    const facts = await stat(path)
    return facts ? [{ name, path, ...facts }] : []
  })
  return (await Promise.all(entries)).flat()
}

/** A link back to a folder that is being walked is left out. */
export async function walk(folder: string, walked: readonly string[] = []): Promise<FolderEntry[]> {
  const here = await fs.realpath(folder)
  if (walked.includes(here)) return []
  const found: FolderEntry[][] = []
  for (const entry of await list(folder)) {
    found.push(entry.isDirectory ? await walk(entry.path, [...walked, here]) : [entry])
  }
  return found.flat()
}

export async function makeFolder(path: string) {
  // Windows refuses to create a drive's root, even where nothing needs creating.
  if (!(await stat(path))?.isDirectory) await fs.mkdir(path, { recursive: true })
}

/** Fewer bytes than asked for at the end of the file. */
export async function read(path: string, start: number, length: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  for await (const chunk of readChunks(path, { start, end: start + length })) chunks.push(Buffer.from(chunk))
  return Buffer.concat(chunks)
}

/** The part of a file of this size that the range means. */
function clampRange({ start = 0, end = Infinity }: ByteRange, size: number) {
  return { start, end: Math.max(start, Math.min(end, size)) }
}

/** Every chunk is a view of the same buffer, so memory stays flat: use it before asking for the next one. */
export async function* readChunks(path: string, range: ByteRange = {}, job: Job = {}): AsyncGenerator<Buffer> {
  const file = await fs.open(path)
  try {
    const { start, end } = clampRange(range, (await file.stat()).size)
    const buffer = Buffer.allocUnsafe(Math.min(CHUNK_BYTES, end - start))
    for (let at = start; at < end;) {
      job.signal?.throwIfAborted()
      const { bytesRead } = await file.read(buffer, 0, Math.min(buffer.length, end - at), at)
      if (!bytesRead) throw failure('EIO', `${path} became shorter while it was read`)
      yield buffer.subarray(0, bytesRead)
      at += bytesRead
      job.onProgress?.({ loaded: at - start, total: end - start })
    }
  } finally {
    await file.close()
  }
}

export async function md5(path: string, range?: ByteRange, job?: Job): Promise<string> {
  const hash = createHash('md5')
  for await (const chunk of readChunks(path, range, job)) hash.update(chunk)
  return hash.digest('hex')
}

export async function copy(from: string, to: string, options: CopyOptions & { flush?: boolean } = {}, job?: Job) {
  const { keepExisting, keepTimes, flush } = options
  const { atime, mtime } = await fs.stat(from)
  await makeFolder(dirname(to))
  await completeFile(to, async (temporary) => {
    await fs.writeFile(temporary, readChunks(from, {}, job), { flush })
    if (keepTimes) await fs.utimes(temporary, atime, mtime)
    if (keepExisting && (await stat(to))) throw failure('EEXIST', `${to} exists already`)
  })
}

export async function zip(sources: ZipSource[], to: string) {
  const { zipChunks } = await import('../../common/zip')
  const entries = sources.map(({ name, path }) => ({ name, read: () => readChunks(path) }))
  await makeFolder(dirname(to))
  await completeFile(to, (temporary) => fs.writeFile(temporary, zipChunks(entries)))
}

export async function rename(from: string, to: string) {
  await makeFolder(dirname(to))
  try {
    await fs.rename(from, to)
  } catch (error) {
    if (codeOf(error) !== 'EXDEV') throw error
    // Two mounts of one folder count as two drives, and lead to the same file.
    if (await isSameFile(from, to)) return
    const isReplacing = !!(await stat(to))
    await copy(from, to, { keepTimes: true, flush: true })
    await flushFolder(dirname(to))
    try {
      await fs.rm(from)
    } catch (refusal) {
      // The file stays where it was, and nobody would know of the copy.
      if (!isReplacing) await remove(to).catch(() => {})
      throw refusal
    }
  }
}

/** Has the drive store the folder's new names now, so that they outlast a power cut. Not every system can. */
async function flushFolder(path: string) {
  const folder = await fs.open(path).catch(() => undefined)
  await folder?.sync().catch(() => {})
  await folder?.close()
}

export const remove = (path: string, recursive = false) => fs.rm(path, { recursive, force: true })

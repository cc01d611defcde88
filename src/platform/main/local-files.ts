/** Reads the local files that pages show under `localapp://` addresses. */
import { readFile, stat } from 'node:fs/promises'
import { pathOfAddress } from '../common/local-address'
import { read } from './files/disk'

export const localFile = (url: string, isWindows = process.platform === 'win32') => pathOfAddress(url, isWindows)

/** The browser ends the connection at a message of 100 MB, and a file's bytes grow by a third on the way. */
const LARGEST_SHOWN = 70 * 1024 * 1024

/** The bytes of a file that a page wants to show; undefined when it can't be read. */
export async function readToShow(file: string): Promise<Buffer | undefined> {
  try {
    const size = await sizeOf(file)
    if (size > LARGEST_SHOWN) throw new Error(`${size} bytes are too many to be shown`)
    return await readFile(file)
  } catch (error) {
    globalThis.__log?.info(`${file} can't be shown: ${error}`)
    return undefined
  }
}

/** A device or a pipe would be read without end. */
async function sizeOf(file: string): Promise<number> {
  const facts = await stat(file)
  if (!facts.isFile()) throw new Error('it is no regular file')
  return facts.size
}

/** A player asks for the rest of the file, gets this much, and asks again when it needs more. */
const SLICE_BYTES = 2 * 1024 * 1024

/** Answers a request's `Range` header. No bytes when the range lies beyond the file. */
export async function readRange(file: string, range: string): Promise<{ bytes: Buffer; contentRange: string }> {
  const size = await sizeOf(file)
  const [, first, last] = /^bytes=(\d*)-(\d*)/.exec(range) ?? []
  const start = first ? Number(first) : Math.max(0, size - Number(last || size))
  const wanted = first && last ? Math.min(Number(last) + 1 - start, LARGEST_SHOWN) : SLICE_BYTES
  const bytes = await read(file, start, wanted)
  return { bytes, contentRange: `bytes ${bytes.length ? `${start}-${start + bytes.length - 1}` : '*'}/${size}` }
}

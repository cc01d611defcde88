/** Reads and writes protocols of counted fields, as adb speaks them, on a stream that can be piped on afterwards. */
import type { Readable } from 'node:stream'

const SIGNS = ['readable', 'end', 'close', 'error']

/** Reads `size` bytes; undefined when the stream ends first. */
export function readBytes(stream: Readable, size: number): Promise<Buffer | undefined> {
  if (!size) return Promise.resolve(Buffer.alloc(0))
  return new Promise((resolve) => {
    const attempt = () => {
      const bytes = stream.read(size) as Buffer | null
      if (!bytes && !stream.readableEnded && !stream.destroyed) return false
      for (const sign of SIGNS) stream.off(sign, attempt)
      resolve(bytes?.length === size ? bytes : undefined)
      return true
    }
    if (!attempt()) for (const sign of SIGNS) stream.on(sign, attempt)
  })
}

/** Reads a string that follows its length in four hexadecimal digits, as the adb server sends it. */
export async function readCounted(stream: Readable): Promise<string | undefined> {
  const size = await readBytes(stream, 4)
  const length = size && Number.parseInt(size.toString(), 16)
  if (length === undefined || Number.isNaN(length)) return undefined
  return (await readBytes(stream, length))?.toString()
}

/** The text as the adb server wants it: its length in bytes in four hexadecimal digits, then the text. */
export function counted(text: string): Buffer {
  const bytes = Buffer.from(text)
  return Buffer.concat([Buffer.from(bytes.length.toString(16).padStart(4, '0')), bytes])
}

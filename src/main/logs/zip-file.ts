/**
 * Writes zip archives as a stream: whatever their files' size, only a few pieces of one file are in memory at a time,
 * and the packing itself runs beside the main process's own thread.
 */
import { open, type FileHandle } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { constants, crc32, createDeflateRaw } from 'node:zlib'

export interface ZipEntry {
  /** With "/" between folders. */
  name: string
  path: string
}

const VERSION = 20
/** The sizes follow the file's bytes, and the name is UTF-8. */
const FLAGS = 0x0808
const DEFLATED = 8

/** Files that don't exist are left out. Everything else that fails rejects. */
export async function writeZip(target: string, entries: Iterable<ZipEntry>) {
  const zip = await open(target, 'w')
  try {
    const directory: Buffer[] = []
    let position = 0
    const write = async (bytes: Uint8Array) => {
      await zip.writeFile(bytes)
      position += bytes.length
    }
    for (const { name, path } of entries) {
      const source = await openIfThere(path)
      if (!source) continue
      try {
        const start = position
        const header = fields([2, VERSION], [2, FLAGS], [2, DEFLATED], ...dosTime((await source.stat()).mtime))
        const nameBytes = Buffer.from(name)
        await write(fields([4, 0x04034b50]))
        await write(header)
        await write(fields([4, 0], [4, 0], [4, 0], [2, nameBytes.length], [2, 0]))
        await write(nameBytes)
        const sizes = await pack(source, write)
        await write(Buffer.concat([fields([4, 0x08074b50]), sizes]))
        const place = fields([2, nameBytes.length], [2, 0], [2, 0], [2, 0], [2, 0], [4, 0], [4, start])
        directory.push(Buffer.concat([fields([4, 0x02014b50], [2, VERSION]), header, sizes, place, nameBytes]))
      } finally {
        await source.close()
      }
    }
    const start = position
    await write(Buffer.concat(directory))
    const counts = fields([2, directory.length], [2, directory.length], [4, position - start], [4, start])
    await write(Buffer.concat([fields([4, 0x06054b50], [2, 0], [2, 0]), counts, fields([2, 0])]))
  } finally {
    await zip.close()
  }
}

/** Returns the file's checksum, compressed size and size, as the archive stores them. */
async function pack(source: FileHandle, write: (bytes: Uint8Array) => Promise<void>): Promise<Buffer> {
  let checksum = 0
  let size = 0
  let packedSize = 0
  await pipeline(
    source.createReadStream({ autoClose: false }),
    async function* (pieces: AsyncIterable<Buffer>) {
      for await (const piece of pieces) {
        checksum = crc32(piece, checksum)
        size += piece.length
        yield piece
      }
    },
    createDeflateRaw({ level: constants.Z_BEST_SPEED }),
    async (pieces: AsyncIterable<Buffer>) => {
      for await (const piece of pieces) {
        packedSize += piece.length
        await write(piece)
      }
    },
  )
  return fields([4, checksum], [4, packedSize], [4, size])
}

async function openIfThere(path: string): Promise<FileHandle | undefined> {
  try {
    return await open(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

function dosTime(time: Date): [bytes: number, value: number][] {
  const clock = (time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1)
  const date = (Math.max(0, time.getFullYear() - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate()
  return [
    [2, clock],
    [2, date],
  ]
}

/** Writes little-endian numbers of 2 or 4 bytes. Throws when one doesn't fit. */
function fields(...values: [bytes: number, value: number][]): Buffer {
  const all = Buffer.alloc(values.reduce((sum, [bytes]) => sum + bytes, 0))
  let at = 0
  for (const [bytes, value] of values) at = all.writeUIntLE(value, at, bytes)
  return all
}

/** Makes a zip archive chunk by chunk, so that neither a page nor the main process stands still for it. */
import { Zip, ZipDeflate } from 'fflate'

/** The format's offsets have 32 bits; beyond them the archive would be damaged. */
const LARGEST_ARCHIVE = 2 ** 32 - 1
/** Packed in a millisecond or two. */
const STEP_BYTES = 128 * 1024

export interface ZipEntry {
  /** With "/" between folders. */
  name: string
  /** For text. Pictures, videos and office documents are compressed already. */
  isCompressed?: boolean
  read(): AsyncIterable<Uint8Array>
}

export async function* zipChunks(entries: ZipEntry[]): AsyncGenerator<Uint8Array> {
  const ready: Uint8Array[] = []
  let size = 0
  const zip = new Zip((error, chunk) => {
    if (error) throw error
    size += chunk.length
    if (size > LARGEST_ARCHIVE) throw new Error('An archive holds 4 GB at most')
    ready.push(chunk)
  })
  for (const { name, isCompressed, read } of entries) {
    const entry = new ZipDeflate(name, { level: isCompressed ? 1 : 0 })
    zip.add(entry)
    for await (const chunk of read()) {
      for (let at = 0; at < chunk.length; at += STEP_BYTES) {
        entry.push(chunk.subarray(at, at + STEP_BYTES))
        yield* ready.splice(0)
      }
    }
    entry.push(new Uint8Array(), true)
  }
  zip.end()
  yield* ready
}

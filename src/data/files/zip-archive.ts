/** Packs files into one zip archive, chunk by chunk, so that the page keeps drawing. */
import { Zip, ZipDeflate } from 'fflate'
import { safeFileName } from '@/base/program'
import { splitName } from './common/file-names'

export async function zipArchive(entries: { name: string; data: Blob }[]): Promise<Blob> {
  const chunks: BlobPart[] = []
  const zip = new Zip((error, chunk) => {
    if (error) throw error
    chunks.push(chunk as BlobPart)
  })
  const taken = new Set<string>()
  for (const { name, data } of entries) {
    // Attachments are mostly compressed already.
    const entry = new ZipDeflate(freeName(safeFileName(name), taken), { level: 0 })
    zip.add(entry)
    const reader = data.stream().getReader()
    for (let read = await reader.read(); !read.done; read = await reader.read()) entry.push(read.value)
    entry.push(new Uint8Array(), true)
  }
  zip.end()
  return new Blob(chunks, { type: 'application/zip' })
}

/** Case doesn't count: most file systems would unpack "a.JPG" over "a.jpg". */
function freeName(wanted: string, taken: Set<string>): string {
  const { base, extension } = splitName(wanted)
  let name = wanted
  for (let count = 1; taken.has(name.toLowerCase()); count++) name = `${base}(${count})${extension}`
  taken.add(name.toLowerCase())
  return name
}

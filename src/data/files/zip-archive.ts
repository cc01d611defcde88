/** Saves stored files for the user as one zip archive. */
import { isWeb } from '@/base/common/build'
import { safeFileName } from '@/base/program'
import * as files from '@/platform/files'
import { splitName } from './common/file-names'
import { saveAs } from './save-as'

export interface ArchivedFile {
  name: string
  data: Blob
  /** Desktop: where the file is stored. */
  path: string
}

export async function saveArchive(given: ArchivedFile[], archiveName: string) {
  const taken = new Set<string>()
  const entries = given.map((file) => ({ ...file, name: freeName(safeFileName(file.name), taken) }))
  if (isWeb) return saveAs(await zipInMemory(entries), archiveName)
  const target = await files.chooseSavePath(safeFileName(archiveName))
  // From disk to disk is many times faster than out of the page's memory.
  const sources = entries.map(({ name, path }) => ({ name, path }))
  if (target) await files.zip(sources, target)
}

async function zipInMemory(entries: ArchivedFile[]): Promise<Blob> {
  const { zipChunks } = await import('@/platform/common/zip')
  const sources = entries.map(({ name, data }) => ({ name, read: () => data.stream() }))
  const chunks: BlobPart[] = []
  for await (const chunk of zipChunks(sources)) chunks.push(chunk as BlobPart)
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

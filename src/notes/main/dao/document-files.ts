/** The disk's half of renaming documents. A file gets exactly the name of its row, or keeps the one it has. */
import { rename, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { safeFileName } from '@/base/main/file-name'
import { renameFile } from '@/data/files/main/rename-file'
import type { DocumentRecord } from '../../common/documents'

export interface Rename {
  document: DocumentRecord
  from: string
  to: string
}

/** Returns the renames that were done. */
export async function renameDocumentFiles(documents: DocumentRecord[]): Promise<Rename[]> {
  const renames: Rename[] = []
  for (const document of documents) {
    const { documentKey, domainAddr: from, name } = document
    // A name with a separator, or one too long for the disk, would be changed on its way there.
    if (!documentKey || !from || safeFileName(name) !== name) continue
    if (await isAnotherFile(join(dirname(from), name), from)) continue
    const result = await renameFile(from, name)
    if (result && result.ok) renames.push({ document, from, to: result.data })
  }
  return renames
}

export async function undoRenames(renames: Rename[]) {
  for (const { from, to } of renames.toReversed()) {
    await rename(to, from).catch((error: unknown) =>
      commonLog(`${to} keeps its new name: ${errorText(error)}`, 'error'),
    )
  }
}

/** Where the disk ignores case, "A.docx" exists as soon as "a.docx" does, and is the same file. */
async function isAnotherFile(path: string, own: string): Promise<boolean> {
  const [found, ownFile] = await Promise.all([path, own].map((each) => stat(each, { bigint: true }).catch(() => null)))
  return Boolean(found) && found?.ino !== ownFile?.ino
}

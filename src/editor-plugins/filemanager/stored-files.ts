/** From the names in a note to its stored files. Files that were added since the last save are found too. */
import type { Editor } from 'hugerte'
import { followStoredFile } from '../shared/followed-addresses'
import { fileManager } from '../shared/resources'

const PREVIEW_STYLE = 'w1080h720'

export function guidOfFile(editor: Editor, filename: string | undefined): string | undefined {
  if (!filename) return undefined
  const guid = fileManager()?.getResourceFileNameToGuidMap?.()[filename] ?? editor.metaSourceMap?.[filename]
  return typeof guid === 'string' ? guid : undefined
}

export function storedFileOf(editor: Editor, guid: string | undefined) {
  if (!guid) return undefined
  const saved = fileManager()?.getResourceMap?.()[guid]
  if (saved?.metaId) return { metaId: saved.metaId, domain: saved.domainAddr ?? undefined }
  const added = editor.metaSourceMap?.[guid]
  return typeof added === 'object' ? added : undefined
}

/** Undefined when the file has no address, or the look-up fails. */
export async function addressesOf(file: { metaId: string; domain?: string } | undefined) {
  const preview =
    file && (await fileManager()?.getPeviewUrl(file.metaId, file.domain, PREVIEW_STYLE).catch(console.error))
  if (!preview?.origin) return undefined
  followStoredFile(preview.origin, preview.thumb)
  return preview
}

export type Addresses = NonNullable<Awaited<ReturnType<typeof addressesOf>>>

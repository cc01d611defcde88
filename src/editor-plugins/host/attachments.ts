/**
 * Which files a note holds. They are looked for in its XML by name, whatever element names them: a file that only
 * content of a newer version refers to must not count as removed.
 */
import type { Editor } from 'hugerte'
import type { Resource } from '@/notes/common/records'
import type { Attachment, AttachmentInfo, FileSource } from '@/notes/services/resources'
import { escapeHtml } from '../shared/markup'

/** By the start of a resource's file name. */
const KINDS: [name: RegExp, type: string, category: number][] = [
  [/^IMG_.*_tuya/, 'image', 4],
  [/^IMG_/, 'image', 3],
  [/^RECD_/, 'audio', 5],
  [/^AUDIO_/, 'audio', 6],
  [/^VIDEO_/, 'video', 7],
  [/^DOC_/, 'doc', 8],
  [/^TABLE_/, 'table', 9],
]

/** Below zero when the XML doesn't name the file. A doodle's drawing data goes with its picture. */
function placeIn(xml: string, { guid, filename }: Attachment): number {
  const stem = filename?.replace(/_sd\.gft$|\.\w+$/, '')
  const places = [guid, stem].map((name) => (name ? xml.indexOf(escapeHtml(name)) : -1))
  return places.find((place) => place >= 0) ?? -1
}

/**
 * `loadedXml` is the text that the editor has loaded, and `resources` are those that the note has now. What neither that
 * text names nor the editor has added stays, at the end: another device may have put it in since.
 */
export function attachmentsOf(
  xml: string,
  { loadedXml, resources = [] }: { loadedXml: string; resources?: Resource[] },
  sources: Editor['metaSourceMap'] = {},
): AttachmentInfo {
  const candidates = new Map<string, Attachment>()
  const metaSourceMap: Record<string, FileSource> = {}
  for (const [key, value] of Object.entries(sources)) {
    if (typeof value !== 'string') metaSourceMap[key] = { ...value, guid: key }
    else {
      const [, type, category] = KINDS.find(([name]) => name.test(key)) ?? []
      candidates.set(value, { guid: value, filename: key, type, category })
    }
  }
  const added = [...candidates.keys()]
  for (const { guid, name, category } of resources) {
    candidates.set(guid, { guid, filename: name ?? undefined, category: category ?? undefined })
  }

  const all = [...candidates.values()]
  const named = all.filter((each) => placeIn(xml, each) >= 0).sort((a, b) => placeIn(xml, a) - placeIn(xml, b))
  const neverNamed = all.filter(
    (each) => !named.includes(each) && placeIn(loadedXml, each) < 0 && !added.includes(each.guid!),
  )
  return { attachArray: [...named, ...neverNamed], metaSourceMap }
}

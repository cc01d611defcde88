/**
 * Which files a note holds. They are looked for in its XML by name, whatever element names them: a file that only
 * content of a newer version refers to must not count as removed.
 */
import type { Editor } from 'hugerte'
import { placeIn } from '@/notes/common/named-files'
import type { Resource } from '@/notes/common/records'
import type { Attachment, AttachmentInfo, FileSource } from '@/notes/services/resources'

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

/**
 * `knownXml` is the text that the editor has loaded or saved before, and `resources` are those that the note has now. What
 * neither that text names nor the editor has added stays, at the end: another device may have put it in since. Those that
 * the note had `earlier` come back when an undo has it name them again.
 */
export function attachmentsOf(
  xml: string,
  { knownXml, resources = [], earlier = [] }: { knownXml: string; resources?: Resource[]; earlier?: Resource[] },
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
  for (const { guid, name, category } of [...earlier, ...resources]) {
    candidates.set(guid, { guid, filename: name ?? undefined, category: category ?? undefined })
  }

  const [place, knownPlace] = [placeIn(xml), placeIn(knownXml)]
  const all = [...candidates.values()]
  const named = all.filter((each) => place(each) >= 0).sort((a, b) => place(a) - place(b))
  const neverNamed = resources
    .filter(({ guid }) => !added.includes(guid))
    .map(({ guid }) => candidates.get(guid)!)
    .filter((each) => !named.includes(each) && knownPlace(each) < 0)
  return { attachArray: [...named, ...neverNamed], metaSourceMap, earlier }
}

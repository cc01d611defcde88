/** Names a note that has no title: by its first line, its reminder or its attachments. */
import { formatType, resourceCategoryTitleMap, titleResourceMap } from '@/data/files/common/file-types'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { ENCRYPTED, type Note, type Resource } from '../common/records'
import { subBLen } from '../documents/texts'
import { guidsOf } from '../list-helpers'

const NEW_NOTE = '新建笔记'
const REMINDER_NOTE = '提醒笔记'
const ENCRYPTED_NOTE = '加密笔记'
const EXPORTED_NOTE = '笔记导出'
/** Of an exported file's name; a character beyond Latin-1 counts twice. */
const MAX_NAME_WIDTH = 30

type Kind = Pick<Resource, 'mime' | 'category' | 'sort' | 'createTime'>

/** -1 is how a reminder is taken off. */
export const hasReminder = ({ alarmTime }: Partial<Note>) => Number.isFinite(alarmTime) && alarmTime !== -1

/** The title that the first resource of a known kind gives, or "". @public */
export function getResourceName(resources: Kind[]): string {
  const titles = resources
    .toSorted((a, b) => (a.sort ?? 0) - (b.sort ?? 0) || (a.createTime ?? 0) - (b.createTime ?? 0))
    .map(({ category, mime }) => (category ? resourceCategoryTitleMap[category] : titleResourceMap[formatType(mime)]))
  return titles.find(Boolean) ?? ''
}

const linesOf = (note: Note) => (note.contentDigest ?? '').split('\n')
const plainTitle = (note: Note) => (note.encryptType === ENCRYPTED ? ENCRYPTED_NOTE : NEW_NOTE)

/** Changes the notes themselves, and gives copies. */
export async function addComputeNoteName<T extends Note>(notes: T[]): Promise<T[]> {
  if (!notes.length) return notes
  try {
    const kinds = await answered(noteApi.getNoteResType(guidsOf(notes)))
    for (const note of notes.filter(({ title }) => !title)) {
      Object.assign(note, { title: displayTitle(note, kinds[note.guid]), contentDigest: linesOf(note)[1] ?? '' })
    }
    return notes.map((note) => ({ ...note }))
  } catch {
    for (const note of notes) note.title = NEW_NOTE
    return notes
  }
}

function displayTitle(note: Note, kinds: Kind[] = []): string {
  const [line] = linesOf(note)
  if (line) return note.encryptType === ENCRYPTED ? `${ENCRYPTED_NOTE}：${[...line][0]}` : line
  return hasReminder(note) ? REMINDER_NOTE : getResourceName(kinds) || plainTitle(note)
}

/** The name of the file that the note is exported to. */
export async function computeTilteForExport(note: Note): Promise<string> {
  try {
    const name = note.title || linesOf(note)[0] || (hasReminder(note) ? REMINDER_NOTE : await nameByResources(note))
    return shortened(name).replace(/[\\/:*?"<>|]+/g, '_')
  } catch {
    return EXPORTED_NOTE
  }
}

async function nameByResources(note: Note): Promise<string> {
  const kinds = (await answered(noteApi.getNoteResType([note.guid])))[note.guid]
  return kinds?.length ? getResourceName(kinds) || plainTitle(note) : NEW_NOTE
}

function shortened(name: string): string {
  const kept = subBLen(name, MAX_NAME_WIDTH)
  return kept === name ? name : `${kept}...`
}

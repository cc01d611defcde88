/**
 * Notes that the user leaves empty don't survive. One that had content when it was opened goes to the recycle bin with
 * that content; one that never had any is deleted for good.
 */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { localData } from '../cache/local-data'
import { fieldsOf } from '../cache/pure-note'
import { unsavedEdits } from '../cache/unsaved-edits'
import { isKnownNote } from '../common/obstacles'
import { BINNED, CONTENT_MISSING, NOTE_TYPE_HAND_WRITE, TEXT_FIELDS, type Note } from '../common/records'
import type { NoteBackup } from '../editor-link'
import { guidsOf, without } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { refreshLocalDataCountAndTree } from './note-counts'
import { changeList } from './note-list'
import { hasReminder } from './note-titles'
import { updateResourcesToLocalData } from './resources'

/** What the editor leaves of a document in which nothing stands. */
const BLANK_PARAGRAPH =
  /^<p(?:\s[^>]*)?>(?:<span style="font-size: \d+px;">)?(?:&nbsp;|<br\s+\/>|\s)+(?:<\/span>)?<\/p>$/

/** What the user has to clear before a note counts as empty, beside its attachments. */
const EMPTIED_FIELDS = [...TEXT_FIELDS, 'contentDigest', 'alarmTime'] as const

/** Also true for every note that can't be judged: its content isn't here, or it is encrypted, handwritten or newer. */
export function isNotEmptyNote(note: Partial<Note> = {}): boolean {
  const hasText = note.title || note.contentDigest || (note.content && !BLANK_PARAGRAPH.test(note.content))
  const isHere = note.contentLoaded === true && note.ex1 !== CONTENT_MISSING
  const isReadable = !note.encryptType && isKnownNote(note.syncProtocolVersion) && note.type !== NOTE_TYPE_HAND_WRITE
  return Boolean(hasText || hasReminder(note) || note.resources?.length || !isHere || !isReadable)
}

/** Resolves with the notes that stay. @public */
export async function removeUnTerminatedNotesService(notes: Note[]): Promise<Note[]> {
  const listedEmpty = guidsOf(notes.filter((note) => !isNotEmptyNote(note)))
  const empty = isWeb ? listedEmpty : await stillEmpty(listedEmpty)
  if (!empty.length) return notes
  const backups = globalThis.$editor?.noteDataBackup ?? {}
  const toBin = empty.filter((guid) => isNotEmptyNote(backups[guid]?.note))
  const toErase = empty.filter((guid) => !toBin.includes(guid))

  await Promise.all(toBin.map((guid) => backups[guid] && restoreNoteData(guid, backups[guid])))
  const cached = localData.notes.filter(({ guid }) => empty.includes(guid))
  for (const note of cached) Object.assign(note, { dirty: 1, deleted: BINNED })
  // Not waited for: the user is on the way to another note.
  if (!isWeb) void deleteStored(toBin, toErase)
  refreshLocalDataCountAndTree(isWeb)
  // In the web build the others stay cached, so that the next upload tells the cloud.
  const neverUploaded = cached.filter(({ guid, updateSequenceNum }) => toErase.includes(guid) && !updateSequenceNum)
  localData.removeNoteOnly(...(isWeb ? guidsOf(neverUploaded) : empty))
  return without(notes, empty)
}

/** The same over the store's list. */
export async function removeEmptyListedNotes() {
  const { noteList } = useNoteStore()
  const gone = guidsOf(without(noteList, guidsOf(await removeUnTerminatedNotesService(noteList))))
  if (gone.length) changeList((list) => without(list, gone))
}

async function deleteStored(remove: string[], erase: string[]) {
  try {
    commonLog(`[笔记] 删除空笔记 remove: ${remove};delete: ${erase}`)
    await noteApi.deleteNote({ remove, lastUpdateCount: 1, delete: erase })
  } catch (error) {
    commonLog(`Empty notes could not be deleted: ${errorText(error)}`, 'error')
  }
}

/** A note that is blank here may have been written in on the phone since it was loaded. None is, if that can't be told. */
async function stillEmpty(guids: string[]): Promise<string[]> {
  if (!guids.length) return []
  try {
    await unsavedEdits.write()
    const stored = await answered(noteApi.findNotes(guids))
    const isWritten = (row: Note) => isNotEmptyNote({ ...row, ...unsavedEdits.of(row.guid), contentLoaded: true })
    const written = guidsOf(stored.filter(isWritten))
    return guids.filter((guid) => !written.includes(guid))
  } catch (error) {
    commonLog(`Empty notes could not be looked up: ${errorText(error)}`, 'error')
    return []
  }
}

async function restoreNoteData(guid: string, backup: NoteBackup) {
  try {
    const cached = localData.findNote(guid)
    const marks = { dirty: 1, updateTime: Date.now() }
    const contentUpdateTime = (cached?.contentUpdateTime ?? 0) + 1
    const resources = (backup.resources ?? []).map((resource) => ({ ...resource, ...marks }))
    const tags = (backup.tags ?? []).map((tag) => ({ ...tag, dirty: 1 }))
    // First of all: whatever fails below, the restored attachments must not count as dropped.
    if (globalThis.$editor) globalThis.$editor.finalAllResources = { [guid]: resources }
    const change = { ...marks, deleted: BINNED, contentUpdateTime }
    await localData.updateNote({ ...backup.note, guid, ...change }, [...EMPTIED_FIELDS, ...fieldsOf(change)])
    if (resources.length) await updateResourcesToLocalData({ newResources: resources })
    if (tags.length) await localData.updateTagsStatus(tags)
  } catch (error) {
    commonLog(`restoreNoteData error message: ${errorText(error)}; stack: ${(error as Error).stack}`, 'error')
  }
}

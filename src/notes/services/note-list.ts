/**
 * How services read and change the store's note list. A change is applied to the list as it stands at that moment, never
 * to a copy from before a wait: another service may have added or deleted a note meanwhile.
 */
import { isWeb } from '@/base/common/build'
import { deepCopy } from '@/base/deep-copy'
import type { Note } from '../common/records'
import { uniqueByGuid } from '../list-helpers'
import { useNoteStore } from '../store/note-store'

export function changeList(change: (list: Note[]) => Note[]) {
  const store = useNoteStore()
  void store.SET_NOTE_LIST(change(store.noteList))
}

/** A new list in which the note has these fields. */
export const withFields = (list: Note[], guid: string, fields: Partial<Note>) =>
  list.map((note) => (note.guid === guid ? { ...note, ...fields } : note))

/** Returns the changed note, or undefined when it isn't listed. */
export function changeListedNote(guid: string, fields: Partial<Note>): Note | undefined {
  changeList((list) => withFields(list, guid, fields))
  return findNoteByGuid(guid)
}

export const withoutSelection = (list: Note[]) =>
  list.map((note) => (note.isMultiSelectd ? { ...note, isMultiSelectd: false } : note))

/** On the desktop, an action on several notes ends their selection. */
export const afterActionOn = (guids: string[], list: Note[]) =>
  !isWeb && guids.length > 1 ? withoutSelection(list) : list

/** The notes as the user sees them: the pinned ones first. */
export function displayOrder(): Note[] {
  const { stickyTopList, normalNoteList } = useNoteStore()
  return [...stickyTopList, ...normalNoteList]
}

/** A deep copy of the listed note. */
export const findNoteByGuid = (guid?: string) => deepCopy(useNoteStore().noteList.find((note) => note.guid === guid))

export const iSNoteExisted = (note?: Partial<Note>) => useNoteStore().noteList.some(({ guid }) => guid === note?.guid)

/** The open note stays in a list of search results, though it may be no hit. */
export const mergedSearchNotesAndActive = (found: Note[], active: Note) =>
  uniqueByGuid([...found, active]).map((note) => ({ ...note }))

/** Selects several notes in the list. That leaves the open note, so empty notes and dropped attachments go. */
import type { Note } from '../common/records'
import { guidsOf } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { removeEmptyListedNotes } from './empty-notes'
import { deleteResourcesWhenLeaveService, sendTrackingIfNoteChange } from './leave-note'
import { changeList, displayOrder, withoutSelection } from './note-list'

/** Selects the two notes and all that stand between them. */
export function chooseNoteBetween(anchorGuid: string, clickedGuid: string) {
  const order = guidsOf(displayOrder())
  const ends = [order.indexOf(anchorGuid), order.indexOf(clickedGuid)].filter((at) => at >= 0)
  const range = new Set(ends.length ? order.slice(Math.min(...ends), Math.max(...ends) + 1) : [])
  return select(({ guid }) => range.has(guid))
}

/** Toggles the clicked note, and keeps the anchor selected unless it is the one clicked. */
export function chooseNoteFree(anchorGuid: string, clickedGuid: string) {
  return select(({ guid, isMultiSelectd = false }) => {
    if (guid === anchorGuid) return anchorGuid !== clickedGuid
    return guid === clickedGuid ? !isMultiSelectd : isMultiSelectd
  })
}

async function select(isSelected: (note: Note) => boolean) {
  changeList((list) => list.map((note) => ({ ...note, isMultiSelectd: isSelected(note) })))
  await removeEmptyListedNotes()
  await deleteResourcesWhenLeaveService()
  chooseFirstSelectedNote(useNoteStore().noteList)
}

/** Makes the topmost note that is selected in the given list the active one. @public */
export function chooseFirstSelectedNote(list: Note[]) {
  const store = useNoteStore()
  const selected = new Map(list.filter((note) => note.isMultiSelectd).map((note) => [note.guid, note]))
  const first = selected.get(displayOrder().find(({ guid }) => selected.has(guid))?.guid ?? '')
  if (!first || first.guid === store.currentNote.guid) return
  sendTrackingIfNoteChange(store.currentNote, true, first)
  store.SET_ACTIVE_NOTE(first)
}

export const clearMultiplteChoose = () => changeList(withoutSelection)

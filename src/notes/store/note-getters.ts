/** What the note store derives from its fields: the open note, the two halves of the list, and the notebook tree. */
import { computed } from 'vue'
import { isWeb } from '@/base/common/build'
import { useCommonStore } from '@/state/common-store'
import { forestOf, sortNoteBooks } from '../cache/notebook-tree'
import type { Note } from '../common/records'
import { byGuid, orderByMaxSUT, orderBySpecifyProp } from '../list-helpers'
import type { NoteState } from './note-state'

/** The time by which the user has the list sorted. */
export function sortField(): 'updateTime' | 'createTime' {
  const { noteSortType } = useCommonStore().appInfo ?? {}
  return Number(noteSortType ?? NaN) === 0 ? 'updateTime' : 'createTime'
}

/** The encrypted folder is switched on: its notes are left out of the other lists and of their counts. */
export const hidesEncryptedNotes = () => Boolean(useCommonStore().appInfo?.noteEncryFolderOn)

export function noteGetters(state: NoteState) {
  /** The user has unlocked the encrypted note itself, or the notebook that is open. */
  const isUnlocked = (guid: string) => state.decodeNoteGuid === guid || state.notebook.guid === state.decodeNotebookGuid
  const listedActiveNote = () => state.noteList.find(({ guid }) => guid === state.activeNote.guid)
  const activeResources = () => listedActiveNote()?.resources ?? []

  return {
    isUnlocked,

    /** {} when the active note isn't listed. A note that is unlocked shows as a plain one. */
    currentNote: computed((): Partial<Note> => {
      const note = listedActiveNote()
      if (!note) return {}
      return isUnlocked(note.guid) ? { ...note, encryptType: 0 } : { ...note }
    }),

    stickyTopList: computed((): Note[] => {
      const notebooks = byGuid(state.noteBookList)
      const pinned = state.noteList
        .filter(({ stickTop }) => stickTop === 1)
        .map((note): Note => ({ ...note, bookColor: notebooks.get(note.noteBookGuid ?? '')?.iconColor }))
      return sortField() === 'updateTime' ? orderByMaxSUT(pinned) : orderBySpecifyProp(pinned, 'createTime')
    }),

    normalNoteList: computed(() => {
      const others = state.noteList.filter(({ stickTop }) => stickTop !== 1)
      return orderBySpecifyProp(others, sortField())
    }),

    noteBookTree: computed(() => sortNoteBooks(forestOf(state.noteBookList))),

    /** For each resource of the active note, where its file is. */
    resourceMap: () =>
      Object.fromEntries(
        activeResources().map(({ guid, resourceKey, fileID, domainAddr }) => [
          guid,
          { metaId: isWeb ? resourceKey : fileID, domainAddr },
        ]),
      ),

    resourceFileNameToGuidMap: (): Record<string, string> =>
      Object.fromEntries(activeResources().map(({ name, guid }) => [name, guid])),
  }
}

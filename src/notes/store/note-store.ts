/** The store `note`: what the notes and documents screens show. It keeps copies of what it is given. */
import { defineStore } from 'pinia'
import { shallowReactive, toRefs } from 'vue'
import { Storage } from '@/base/common/storage'
import { deepCopy } from '@/base/deep-copy'
import '@/state/pinia'
import type { Note } from '../common/records'
import { noteGetters } from './note-getters'
import { initialNoteState, type NoteState } from './note-state'

type Field = keyof NoteState
type StoredField = 'folderWidth' | 'noteWidth' | 'hideFolder' | 'showNoteSpace'

/**
 * The setters below all write through `SET_DATA`, which is where copying is decided. A new setter
 * should do the same, or the store would share objects with its caller.
 */
export const useNoteStore = defineStore('note', () => {
  // Every write replaces a whole field, so Vue needn't watch inside thousands of notes.
  const state = shallowReactive(initialNoteState())

  /** A note that the store has copied already isn't copied again: a save costs the same in a long list. */
  const ownNotes = new WeakSet<Note>()
  // Replacing one note in a list of 1000 copies that one and passes the other 999 through. The
  // price is that a note already owned is taken as it is, so a change must come as a new object,
  // not as an edit of the listed one. The set holds its notes weakly, so dropped notes can be
  // freed.
  function ownCopy(note: Note): Note {
    if (ownNotes.has(note)) return note
    const copy = deepCopy(note)
    ownNotes.add(copy)
    return copy
  }

  function SET_DATA<K extends Field>({ key, value }: { key: K; value: NoteState[K] }) {
    const fields: NoteState = state
    // `map` makes a new array even when each note in it is already owned, so Vue sees the field
    // change.
    fields[key] = key === 'noteList' ? ((value as Note[]).map(ownCopy) as NoteState[K]) : deepCopy(value)
  }

  const sets =
    <K extends Field>(key: K) =>
    (value: NoteState[K]) =>
      SET_DATA({ key, value })

  // The field is written before the promise is returned, so a caller can read it without awaiting.
  // The promise resolves with the value that was passed in, not with the store's copy.
  const setsAndResolves =
    <K extends Field>(key: K) =>
    async (value: NoteState[K]) => {
      SET_DATA({ key, value })
      return value
    }

  // `initialNoteState` reads the widths and `hideFolder` back when the page starts. It uses `||`,
  // so a stored `folderWidth` of 0 comes back as 220.
  const setsAndStores =
    <K extends StoredField>(key: K) =>
    (value: NoteState[K]) => {
      SET_DATA({ key, value })
      Storage.setItem<StoredField>(key, value)
    }

  const SET_NOTE_LIST = setsAndResolves('noteList')

  // `toRefs` keeps each field tied to `state`; spreading `state` itself would hand out plain
  // values that later writes don't reach.
  return {
    ...toRefs(state),
    ...noteGetters(state),
    SET_DATA,

    SET_FULL_SCREEN: sets('fullScreen'),
    SET_FOLDER_WIDTH: setsAndStores('folderWidth'),
    SET_NOTE_WIDTH: setsAndStores('noteWidth'),
    SET_HIDE_FOLDER: setsAndStores('hideFolder'),
    SET_NOTE_SPACE_STATUS: setsAndStores('showNoteSpace'),
    SET_SIDEBAR_HOVER_DISABLE: sets('sidebarHoverDisable'),
    SET_MODULE_ROUTER_PATH: sets('moduleRouterPath'),

    SET_NOTEBOOK: sets('notebook'),
    SET_NOTEBOOK_LIST: setsAndResolves('noteBookList'),
    SET_NOTEBOOK_TREE: setsAndResolves('givenNoteBookTree'),
    SET_COUNT_NOTE: setsAndResolves('countNote'),

    SET_NOTE_LIST,
    // Keeps the note's place in the list. A guid that isn't listed adds nothing, and without a
    // note the present list is returned unwritten.
    UPDATE_SINGLE_NOTE: async (note?: Note) =>
      note ? SET_NOTE_LIST(state.noteList.map((each) => (each.guid === note.guid ? note : each))) : state.noteList,
    // Doesn't look for the guid in the list, so a listed note would appear twice. `readRecord`
    // therefore calls it only when `changeListedNote` has found nothing to change.
    ADD_NEW_NOTE_LIST: (note: Note) => SET_DATA({ key: 'noteList', value: [...state.noteList, note] }),
    SET_ALL_NOTE_LOADED: sets('allNoteLoaded'),
    SET_ACTIVE_NOTE: sets('activeNote'),
    // The count makes repeated requests for the same note differ: 0 becomes 1, then 2.
    SET_NOTE_RELOAD_COUNT: (noteGuid: string) =>
      SET_DATA({ key: 'noteReloadCount', value: { reloadCount: state.noteReloadCount.reloadCount + 1, noteGuid } }),
    SET_LAST_TAG: sets('lastTag'),
    SET_SEARCH_NOTE_STATE: sets('searchNoteState'),
    SET_NOTE_USER_INFO: sets('noteUserInfo'),
    SET_DECODE_NOTE_GUID: sets('decodeNoteGuid'),
    SET_DECODE_NOTEBOOK_GUID: sets('decodeNotebookGuid'),
    SET_YUN_STS_TOKEN: sets('yunSTSToken'),

    SET_EDITOR_LOADING: sets('editorLoading'),
    SET_EDITING_STATUS: sets('editing'),
    SET_EDITOR_COLOR_CONFIG: sets('editorColorConfig'),
    SET_PAPERTEXTURE: sets('paperTexture'),
    SET_CURRENT_BTN: sets('currentBtn'),
    SET_CURRENT_GRAFFITI_BTN: sets('currentGraffitiBtn'),

    SET_CURRENT_ACTION: sets('currentAction'),
    SET_CURRENT_DEVICE_INFO: sets('currentDeviceInfo'),
    SET_LAST_ACTION: sets('lastAction'),
    SET_LAST_DEVICE_INFO: sets('lastDeviceInfo'),
    SET_QUERY_INFO: sets('queryInfo'),

    SET_DOC_LIST: sets('docList'),
    SET_DOC_FILTER_TYPE: sets('docFilterType'),
    SET_DOC_SORT: sets('docSort'),
    // Takes one guid or several: "a" becomes ["a"], while ["a", "b"] is wrapped and flattened back
    // to ["a", "b"].
    SET_DOC_SELECT_GUID_LIST: (guids: string | string[]) =>
      SET_DATA({ key: 'docSelectGuidList', value: [guids].flat() }),
    SET_DOC_ASYNC_LOADING: sets('docAsyncLoading'),

    SET_PC_SYNCED_LOADING: sets('pcSyncingStatus'),
    SET_PC_SYNCED_PROGRESS: sets('pcSyncedProgress'),
    SET_PC_NOTE_RECYCLE_SYNC_LOADING: sets('pcNoteRecycleSyncingStatus'),
    SET_PC_NOTE_RECYCLE_SYNC_PROGRESS: sets('pcNoteRecycleSyncedProgress'),
    SET_PC_DOC_RECYCLE_SYNC_LOADING: sets('pcDocRecycleSyncingStatus'),
    SET_PC_DOC_RECYCLE_SYNC_PROGRESS: sets('pcDocRecycleSyncedProgress'),
  }
})

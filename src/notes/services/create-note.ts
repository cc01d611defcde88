/** Creates blank notes: when the user starts typing into an empty list, or sets a reminder there. */
import { promiseTimeout } from '@vueuse/core'
import { commonLog } from '@/base/common/log'
import { errorText } from '@/base/common/error-text'
import { guid } from '@/base/common/random-words'
import { eventBus } from '@/base/event-bus'
import { localData } from '../cache/local-data'
import { LIVE, NO_NOTEBOOK, type Note } from '../common/records'
import { ALL_NOTES, ENCRYPTED_NOTES } from '../constants'
import { SKIN_TYPE } from '../editor-toolbar-config'
import { useNoteStore } from '../store/note-store'
import { calendarBatchCreate } from '../sync/reminders'
import { updateSpecifyNotePropInfo } from './edit-note'
import { refreshLocalDataCountAndTree } from './note-counts'

/** The editor needs this long to show the new note. */
const FOCUS_DELAY_MS = 300
const ORDINARY_TYPE = 1

/** What every new note starts from. */
export function newNote(): Note {
  const now = Date.now()
  return {
    guid: guid(),
    title: '',
    contentDigest: '',
    content: '',
    symbolCnf: '',
    conflictTime: null,
    createTime: now,
    updateTime: now,
    contentUpdateTime: now,
    attrUpdateTime: now,
    importantLevel: 0,
    noteBookGuid: NO_NOTEBOOK,
    tags: [],
    deleted: LIVE,
    dirty: 1,
    type: ORDINARY_TYPE,
    paperTexture: '0',
    bgColor: SKIN_TYPE.White,
    pageMargins: JSON.stringify([0, 16, 0, 16]),
    syncProtocolVersion: 0,
  }
}

/** Lists a new note in the open notebook, and makes it the active one. */
export function createBlankNote(fields: Partial<Note> = {}): Note {
  const store = useNoteStore()
  const noteBookGuid = store.notebook.guid === ALL_NOTES ? NO_NOTEBOOK : store.notebook.guid
  const note = { ...newNote(), noteBookGuid, contentLoaded: true, ...fields }
  // The cache has warned the user, and tries again with the first save.
  addNewNoteToLocalservice(note).catch((error) => commonLog(`createBlankNote error: ${errorText(error)}`, 'error'))
  globalThis.$editor?.undoManager.clear()
  store.ADD_NEW_NOTE_LIST(note)
  store.SET_ACTIVE_NOTE(note)
  eventBus.emit('scroll-to-note', note.guid)
  if (note.alarmTime) void calendarBatchCreate([note], 'note')
  return note
}

/** @public */
export async function addNewNoteToLocalservice(note: Note) {
  const { guid, title, contentDigest, importantLevel, noteBookGuid, paperTexture, bgColor, pageMargins } = note
  const given = { guid, title, contentDigest, importantLevel, noteBookGuid, paperTexture, bgColor, pageMargins }
  await localData.addNewNote({
    ...newNote(),
    ...given,
    content: note.content || '',
    originContent: '',
    contentLoaded: true,
    dirty: note.dirty || 0,
    ...(note.alarmTime ? { alarmTime: note.alarmTime } : {}),
  })
  refreshLocalDataCountAndTree()
}

/** The blank note isn't marked for upload until the user has written something. @public */
export async function createNoteIfEmpty(): Promise<true> {
  if (useNoteStore().noteList.length) return true
  createBlankNote({ dirty: 0 })
  await promiseTimeout(FOCUS_DELAY_MS)
  globalThis.$editor?.execCommand('focusContent')
  return true
}

/** Whether there is a note to edit now. None is ever created in the encrypted folder. */
export async function createNoteIfValid(): Promise<boolean> {
  return isEncryptedFolderOpen() ? hasUnlockedNotes() : createNoteIfEmpty()
}

/** Sets a reminder, or other fields, on the current note; in an empty list on a new one. */
export async function addAlarmToNote(fields: Partial<Note>) {
  if (isEncryptedFolderOpen() && !hasUnlockedNotes()) return
  const { noteList, currentNote } = useNoteStore()
  if (noteList.length) return updateSpecifyNotePropInfo(currentNote.guid, { ...fields, updateTime: Date.now() })
  createBlankNote(fields)
  await promiseTimeout(FOCUS_DELAY_MS)
  globalThis.$editor?.getBody()?.querySelector<HTMLElement>('.plugin-title h1')?.focus()
}

const isEncryptedFolderOpen = () => useNoteStore().notebook.guid === ENCRYPTED_NOTES

function hasUnlockedNotes(): boolean {
  const { decodeNotebookGuid, noteList } = useNoteStore()
  return decodeNotebookGuid === ENCRYPTED_NOTES && noteList.length > 0
}

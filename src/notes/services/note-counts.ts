/** Keeps the numbers of notes beside the notebooks and pseudo notebooks up to date. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { answered } from '../api/client'
import { isLocalResponse, noteBookApi } from '../api/notebook-api'
import { localData } from '../cache/local-data'
import { LIVE, NO_NOTEBOOK, type Note, type NoteBook, type NoteCounts } from '../common/records'
import { uniqueByGuid } from '../list-helpers'
import { hidesEncryptedNotes } from '../store/note-getters'
import { useNoteStore } from '../store/note-store'

const REFRESH_DELAY_MS = 300

/** The given notebooks take the place of those with their guids. */
export function mergeNotebooksIntoStore(notebooks: NoteBook[]) {
  const store = useNoteStore()
  void store.SET_NOTEBOOK_LIST(uniqueByGuid([...notebooks, ...store.noteBookList]))
  localData.noteBooks = uniqueByGuid([...notebooks, ...localData.noteBooks])
}

/** Asks for the counts, and gives the function that makes copies of notebooks with them. */
export async function fetchCounts(): Promise<(notebooks: NoteBook[]) => NoteBook[]> {
  const reply = await answered(noteBookApi.getBookTreeCount(hidesEncryptedNotes()))
  const counts = isLocalResponse(reply) ? reply.data : (reply.otherNotes ?? {})
  if (!isLocalResponse(reply)) {
    const { totalNotes, encryptedNotes } = reply
    void useNoteStore().SET_COUNT_NOTE({ totalNotes, encryptedNotes, uncategorized: counts[NO_NOTEBOOK] ?? 0 })
  }
  return (notebooks) => {
    const counted = notebooks.map((notebook) => ({ ...notebook, count: counts[notebook.guid] ?? 0 }))
    if (isWeb) adjustNotebookCountsForLocalChanges(counted)
    return counted
  }
}

/** After a failure the old counts stay. @public */
export async function fetchBookTreeCount(): Promise<NoteBook[] | undefined> {
  const withCounts = await fetchCounts().catch(logFailure)
  const notebooks = withCounts?.(localData.noteBooks)
  if (notebooks) mergeNotebooksIntoStore(notebooks)
  return notebooks
}

/** @public */
export async function fetchCountNoteByType() {
  const reply = await answered(noteBookApi.getCountNotesByType(hidesEncryptedNotes())).catch(logFailure)
  if (!reply) return
  const { data } = reply
  const counts = { ...data, uncategorized: data?.uncategorized ?? 0, encryptedNotes: data?.encryptedNotes ?? 0 }
  void useNoteStore().SET_COUNT_NOTE(isWeb ? adjustTotalsForLocalChanges(counts) : counts)
}

export function refreshNotesCountAndBookTree() {
  setTimeout(() => void Promise.all([!isWeb && fetchCountNoteByType(), fetchBookTreeCount()]), REFRESH_DELAY_MS)
}

/** After a change made in this window. */
export function refreshLocalDataCountAndTree(isImmediate = false) {
  const refresh = isWeb ? correctCounts : refreshNotesCountAndBookTree
  if (isImmediate) refresh()
  else setTimeout(refresh, REFRESH_DELAY_MS)
}

function correctCounts() {
  const store = useNoteStore()
  void store.SET_COUNT_NOTE(adjustTotalsForLocalChanges(store.countNote))
  adjustNotebookCountsForLocalChanges(localData.noteBooks)
  void store.SET_NOTEBOOK_LIST(localData.noteBooks)
}

/** Web build: by how much the cloud's count of these notes is off, since it hasn't heard of the cache's changes. */
function correction(notes: Note[]): number {
  const effect = ({ deleted, dirty, updateSequenceNum }: Note) =>
    deleted !== LIVE && dirty === 1 ? -1 : Number(!updateSequenceNum)
  return notes.reduce((sum, note) => sum + effect(note), 0)
}

const cachedIn = (notebookGuid: string) => localData.notes.filter(({ noteBookGuid }) => noteBookGuid === notebookGuid)

function adjustTotalsForLocalChanges(counts: Partial<NoteCounts>): Partial<NoteCounts> {
  return {
    ...counts,
    totalNotes: (counts.totalNotes ?? 0) + correction(localData.notes),
    uncategorized: (counts.uncategorized ?? 0) + correction(cachedIn(NO_NOTEBOOK)),
  }
}

function adjustNotebookCountsForLocalChanges(notebooks: NoteBook[]) {
  for (const notebook of notebooks) notebook.count = (notebook.count ?? 0) + correction(cachedIn(notebook.guid))
}

function logFailure(error: unknown): undefined {
  commonLog(`The notes could not be counted: ${errorText(error)}`, 'error')
}

/** Reads, creates, changes and deletes notebooks. A write that fails rejects, and leaves store and cache as they were. */
import { guid as newGuid } from '@/base/common/random-words'
import { eventBus } from '@/base/event-bus'
import { answered, isRefusal } from '../api/client'
import { isLocalResponse, noteBookApi } from '../api/notebook-api'
import { localData } from '../cache/local-data'
import { displayName, findRootNodes, flatten, forestOf, isIntergetStr } from '../cache/notebook-tree'
import type { Receipt } from '../common/cloud-sync'
import type { LocalResponse } from '../common/database-methods'
import { LIVE, NO_NOTEBOOK, type NoteBook } from '../common/records'
import { ALL_NOTES, allNoteData, getLastUpdateCount, setUpdateCountAfterWrite } from '../constants'
import { byGuid, findContinouseNumberArray, guidsOf, without } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { fetchCounts, mergeNotebooksIntoStore, refreshNotesCountAndBookTree } from './note-counts'

const ALL_ENTRIES = 100_000
const DEFAULT_NAME = '新建文件夹'

async function readNoteBooks(beforeUsn?: number): Promise<NoteBook[]> {
  const reply = await answered(noteBookApi.getNoteBookList(beforeUsn, ALL_ENTRIES))
  return isLocalResponse(reply) ? reply.data : reply
}

export async function fetchNoteBookList(beforeUsn?: number): Promise<NoteBook[]> {
  const [found, withCounts] = await Promise.all([readNoteBooks(beforeUsn), fetchCounts()])
  const notebooks = withCounts(found)
  mergeNotebooksIntoStore(notebooks)
  return notebooks
}

/** Whether a write was carried out. The cloud's reply also brings its new update count. */
function isDone(reply: LocalResponse<unknown> | Receipt[] | undefined): boolean {
  if (isLocalResponse(reply)) return true
  if (reply?.[0]) setUpdateCountAfterWrite(reply[0].updateSequenceNum)
  return Boolean(reply?.[0])
}

/** `generateSort` gives the `sort` for a place among the siblings. */
export async function createNoteBookService(fields: Partial<NoteBook> & { name: string }): Promise<NoteBook> {
  const now = Date.now()
  const defaults = { guid: newGuid(), nameNew: fields.name, parentGuid: ALL_NOTES, sort: 1, iconColor: 'yellow' }
  const notebook = { ...defaults, deleted: LIVE, createTime: now, updateTime: now, ...fields }
  const reply = await noteBookApi.createNoteBook(getLastUpdateCount(), [notebook]).catch(async (error: unknown) => {
    // Only the answer may have been lost. The user would then create a second notebook of the same name.
    const stored = isRefusal(error) ? undefined : (await readNoteBooks()).find(({ guid }) => guid === notebook.guid)
    if (!stored) throw error
    return [{ guid: stored.guid, updateSequenceNum: stored.updateSequenceNum ?? 0 }]
  })
  if (!isDone(reply)) throw new Error('create notebook failed')
  mergeNotebooksIntoStore([{ ...notebook, count: 0 }])
  return notebook
}

export async function updateNoteBookService(changes: NoteBook[]) {
  if (isDone(await noteBookApi.updateNoteBook(getLastUpdateCount(), changes))) applyNotebookChanges(changes)
}

function applyNotebookChanges(changes: NoteBook[]) {
  const store = useNoteStore()
  const changed = byGuid(changes)
  const applied = (notebook: NoteBook) => ({ ...notebook, ...changed.get(notebook.guid) })
  localData.noteBooks = store.noteBookList.map(applied)
  void store.SET_NOTEBOOK_LIST(localData.noteBooks)
  if (changed.has(store.notebook.guid)) store.SET_NOTEBOOK(applied(store.notebook))
}

/** @public */
export const findParentNoteBook = ({ parentGuid }: NoteBook) =>
  localData.noteBooks.find(({ guid }) => guid === parentGuid)

/** The guids of all descendants, each before its children. @public */
export function findChidrenNoteBooks(guid: string): string[] {
  const node = flatten(forestOf(localData.noteBooks)).find((each) => each.guid === guid)
  return guidsOf(flatten(node?.children ?? []))
}

const withDescendants = (guid: string) => [...findChidrenNoteBooks(guid), guid]

export const getNoteBookStatusService = (guid: string) => noteBookApi.getNoteBookStatus(withDescendants(guid))

/** Deletes the notebook and its descendants; their notes go to the recycle bin. */
export async function expungeNoteBookService(notebook: NoteBook) {
  const guids = withDescendants(notebook.guid)
  const reply = await answered(noteBookApi.expungeNoteBook(getLastUpdateCount(), guids))
  if (isDone(reply)) localData.filterNoteBooksToLocalData(guids)
  removeNotebooksFromStore(guids)
}

/** Deletes the notebook and its descendants; their notes move to its parent. */
export async function expungeNoCascadeService(notebook: NoteBook) {
  const target = findParentNoteBook(notebook)?.guid ?? NO_NOTEBOOK
  const guids = withDescendants(notebook.guid)
  const reply = await answered(noteBookApi.expungeNoCascade(getLastUpdateCount(), guids, target))
  if (!isLocalResponse(reply)) setUpdateCountAfterWrite(reply.updateCount)
  localData.filterNoteBooksToLocalData(guids)
  removeNotebooksFromStore(guids)
}

function removeNotebooksFromStore(guids: string[]) {
  const store = useNoteStore()
  void store.SET_NOTEBOOK_LIST(without(store.noteBookList, guids))
  const open = store.notebook.guid
  if (open === ALL_NOTES || open === NO_NOTEBOOK) {
    localData.clearNotesInLocalData()
    eventBus.emit('notes-refresh', open)
    return
  }
  if (guids.includes(open)) {
    localData.clearNotesInLocalData()
    eventBus.emit('notes-dir-change', allNoteData)
    store.SET_NOTEBOOK(allNoteData)
  }
  refreshNotesCountAndBookTree()
}

/** The first number that is free behind the default name among the siblings; 0 stands for the bare name. */
export function findArgNoteBookName(parentGuid?: string): number {
  const { noteBookList } = useNoteStore()
  const siblings = parentGuid
    ? noteBookList.filter((each) => each.parentGuid === parentGuid)
    : findRootNodes(noteBookList)
  const numbers = siblings
    .filter((notebook) => notebook.deleted === LIVE && displayName(notebook).includes(DEFAULT_NAME))
    .map((notebook) => displayName(notebook).replace(DEFAULT_NAME, ''))
    .filter(isIntergetStr)
    .map(Number)
  return findContinouseNumberArray([...new Set(numbers)].sort((a, b) => a - b)).target
}

/** The sibling that has this name already. An unknown parent means the root. */
export async function getCheckExistByNameAndParentGuid(name: string, parentGuid?: string | null) {
  const notebooks = await readNoteBooks()
  const hasParent = notebooks.some(({ guid }) => guid === parentGuid)
  const siblings = hasParent ? notebooks.filter((each) => each.parentGuid === parentGuid) : findRootNodes(notebooks)
  return siblings.find(({ nameNew }) => nameNew === name)
}

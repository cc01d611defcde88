/**
 * What a page may ask of the notes database, each method with its one argument and its result. A read that fails reaches
 * the page as an empty result and a write that fails as an error, so the two stand in tables of their own.
 */
import type { WriteResult } from '@/data/common/write-result'
import type { DocumentReads, DocumentWrites } from './documents'
import type { Obstacle } from './obstacles'
import type {
  BinnedDocument,
  Note,
  NoteBook,
  NoteBookStatus,
  NoteCounts,
  NoteListQuery,
  NotePage,
  NoteRecord,
  NoteRow,
  NoteText,
  NoteUserInfo,
  Resource,
  ResourceChanges,
  ResourceKind,
  SyncType,
  Tag,
  Todo,
  TodoRow,
} from './records'
import type { SearchRequest, SearchResult } from './search'

/** Wraps the results of the notebook methods; by `type` callers tell them from the cloud's replies. */
export interface LocalResponse<T = undefined> {
  type: 'pc-response'
  data: T
  code: 'GET_CODE' | 'SAVE_CODE' | 'UPDATE_CODE'
  message: string
}

export interface SequenceMark {
  guid?: string
  updateSequenceNum?: number
}

export interface NoteMove {
  guid: string
  noteBookGuid: string
  attrUpdateTime: number
}

export interface RecycleBinQuery {
  type: SyncType
  maxEntries?: number
  /** Counts from 1; the cloud goes by `beforeUsn`. */
  page?: number
  beforeUsn?: number
}

export interface RecycleBinPage {
  notes?: NoteRecord[]
  documents?: BinnedDocument[]
}

/** What the uploader knows of a file that it has saved. */
export interface SavedFile {
  /** The file's path. */
  domain: string
  checkSum?: string
  checkSumThumbnail?: string
  fileSize?: number
  lastModified?: number
  metaType?: number
  mimeType?: string
  width?: number
  height?: number
  duration?: number
  rotate?: number
  thumbPath?: string
  thumbStyle?: string
}

export interface FileInfo {
  guid: string
  path: string
  hasThumb: number
  thumbPath: string | null
}

export interface EditResult {
  isStored: boolean
  /** Why the note's text can't be changed any more. */
  obstacle?: Obstacle
  /** The text that a sync has stored in the place of the expected one. */
  stored?: NoteText
}

export interface NoteReads extends DocumentReads {
  note_getCountNotesByType(query: { omitEncryptedNotes?: boolean | number }): LocalResponse<NoteCounts>
  /** A set `encryptType` leaves the encrypted notes out. */
  note_getBookTreeCount(query: { encryptType?: number | null }): LocalResponse<Record<string, number>>
  note_getNoteBookList(query: { beforeUsn?: number; maxEntries?: number }): LocalResponse<NoteBook[]>
  note_getNoteBookStatus(query: { guids: string[] }): NoteBookStatus
  note_checkExistByName(query: { name: string }): boolean
  note_findNoteBooks(guids: string[]): NoteBook[]

  note_getAllNote(query: NoteListQuery): NotePage
  note_getNoteForNoteBook(query: NoteListQuery): NotePage
  note_getNoteContent(query: { guid: string }): NoteRecord | undefined
  /** An unknown id gives {}. */
  note_getSingeNote(query: { guid: string }): Partial<Note>
  note_getNotesByGuids(query: { guids: string[] }): Note[]
  note_getNoteStatusByGuids(guids: string[]): Pick<NoteRecord, 'guid' | 'dirty' | 'localDataStatus'>[]
  /** An unknown id gives an empty `content` and `conflictTime`, and no `guid`. */
  note_findNote(guid: string): Partial<NoteRecord>
  note_findNotes(guids: string[]): NoteRecord[]
  note_getRecentlyDeleted(query: RecycleBinQuery): RecycleBinPage
  note_getUserinfo(): NoteUserInfo & { userId?: string | null }
  note_queryNotesHasTime(): NoteRow[]

  note_findTags(guids: string[]): Tag[]
  note_findNoteTags(noteGuid: string): Tag[]
  note_findResources(guids: string[]): Resource[]
  note_getNoteResType(query: { list?: string[] }): Record<string, ResourceKind[]>

  todos_getTodoSyncState(): { updateCount: number }
  todos_getTodoList(): Todo[]
  todos_getTodoItem(guid: string): TodoRow | undefined
  queryTodos(guids: string[]): Todo[]
  queryTodosHasTime(): TodoRow[]

  search_getSearchResult(request: SearchRequest): SearchResult
  search_getExistsType(): number[]
  get_tags(): string[]
  getRealLenOfHl(text: string): number

  file_getFileInfoById(guids: string[]): FileInfo[]
  /** An empty `guids` gives an empty list. */
  file_isUploadCloud(query: { type: 'note' | 'doc'; guids: string[] }): Record<string, boolean> | []
}

export interface NoteWrites extends DocumentWrites {
  note_createNoteBook(request: { syncUp: NoteBook[] }): LocalResponse<NoteBook>
  note_updateNoteBook(request: { syncUp: NoteBook[] }): LocalResponse<object>
  note_expungeNoCascade(request: { guids: string[]; moveToGuid: string }): LocalResponse
  note_expungeNoteBook(request: { delete: string[] }): LocalResponse | undefined

  note_insertNote(note: Note): void
  note_pc_updateNote(note: Note): WriteResult
  /** Takes a note's changed fields, and a changed text only in the place of the expected one. */
  note_storeEdit(request: { note: Note; expected?: NoteText; isUnlocked?: boolean }): EditResult
  note_updateNotes(notes: Note[]): void
  /** Only moves notes between notebooks. */
  note_updateNote(request: { syncUp?: NoteMove[] }): void
  /** `remove` goes to the recycle bin, `delete` is deleted for good. */
  note_deleteNote(request: { remove?: string[]; delete?: string[] }): { data: [] }
  note_recover(request: { type: SyncType; notes?: string[]; documents?: string[] }): []
  note_updateUserinfo(settings: NoteUserInfo): WriteResult

  note_insertTag(tag: Tag): WriteResult
  note_deleteTag(guid: string): WriteResult
  note_updateTag(tag: Pick<Tag, 'guid' | 'name' | 'updateTime'>): WriteResult
  /** Writes those of `deleted`, `name` and `updateTime` that are given. */
  note_updateTags(tags: (Partial<Tag> & { guid: string })[]): void
  note_updateResources(changes: ResourceChanges): void
  note_deleteResourcesDao(guids: string[]): void

  todos_createTodo(request: { syncUp: Todo[] }): SequenceMark[] | undefined
  todos_updateTodo(request: { syncUp: Todo[] }): SequenceMark[] | undefined
  /** Deletes the first id only. */
  todos_deleteTodo(request: { delete: string[] }): SequenceMark[]
  todos_resetTodoOrder(): SequenceMark[]

  /** Returns the new record's id, or "" when it couldn't be stored. */
  file_addFileInfo(file: SavedFile): string
}

export type NoteMethods = NoteReads & NoteWrites
export type NoteMethodName = keyof NoteMethods
export type ArgumentOf<N extends NoteMethodName> = Parameters<NoteMethods[N]>[0]
export type ResultOf<N extends NoteMethodName> = ReturnType<NoteMethods[N]>

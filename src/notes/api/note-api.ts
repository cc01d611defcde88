/** The requests about notes, tags, resources and the notes settings. Mind the names: `updateNote` only moves notes. */
import type { Receipt } from '../common/cloud-sync'
import type { ArgumentOf, NoteMove, RecycleBinQuery } from '../common/database-methods'
import {
  ENCRYPTED,
  type Note,
  type NoteListQuery,
  type NotePage,
  type NoteRecord,
  type NoteUserInfo,
  type ResourceChanges,
  type Tag,
} from '../common/records'
import { ask, askCloud, encrypted, plain } from './client'

type Counted<Request> = Request & { lastUpdateCount?: number }

const ALL_NOTES = encrypted('/note/getAllNote/v2')

export const noteApi = {
  fetchNoteList: (query: NoteListQuery) => ask('note_getAllNote', { ...query }, ALL_NOTES),

  fetchNoteListForNoteBook: (query: NoteListQuery, isSeachEncryptNotes?: boolean) =>
    ask('note_getNoteForNoteBook', { ...query, isSeachEncryptNotes }, plain('/note/getNoteForNoteBook')),

  fetchWebNoteListForEncryBook: (query: NoteListQuery) =>
    askCloud<NotePage>(ALL_NOTES, { ...query, encryptType: ENCRYPTED }),

  /** The cloud answers with the content alone. */
  getNote: (guid: string): Promise<NoteRecord | string | undefined> =>
    ask('note_getNoteContent', { guid }, encrypted('/note/getContent/v2')),

  getSingeNote: (guid: string) => ask('note_getSingeNote', { guid }, encrypted('/note/getIncludeItem/v2')),

  /** Only the cloud answers with receipts. */
  deleteNote: (request: Counted<ArgumentOf<'note_deleteNote'>>): Promise<Receipt[] | { data: [] } | undefined> =>
    ask('note_deleteNote', request, plain('/note/expunge')),

  updateNote: (request: Counted<{ syncUp: NoteMove[] }>): Promise<Receipt[] | void> =>
    ask('note_updateNote', request, encrypted('/note/update/v2')),

  getRecentDeleted: (query: RecycleBinQuery) =>
    ask('note_getRecentlyDeleted', query, encrypted('/service/getRecentlyDeleted/v2')),

  recoverNote: (request: Counted<ArgumentOf<'note_recover'>>) =>
    ask('note_recover', request, plain('/service/recover')),

  getNoteResType: (list: string[]) => ask('note_getNoteResType', { list }, plain('/resource/getNoteResType')),

  /** The cloud answers with the settings as JSON. */
  getNoteUserInfo: (query: { openId?: string }): Promise<(NoteUserInfo & { config?: string | null }) | undefined> =>
    ask('note_getUserinfo', query, plain('/account/getConfig')),

  updateNoteUserInfo: (config: NoteUserInfo) => ask('note_updateUserinfo', config, plain('/account/saveConfig')),

  // From here on for the desktop only.
  getNotesByGuids: (guids: string[]) => ask('note_getNotesByGuids', { guids }),
  findNoteBooks: (guids: string[]) => ask('note_findNoteBooks', guids),
  findNotes: (guids: string[]) => ask('note_findNotes', guids),
  findTags: (guids: string[]) => ask('note_findTags', guids),
  findResources: (guids: string[]) => ask('note_findResources', guids),
  findNote: (guid: string) => ask('note_findNote', guid),
  findNoteTags: (noteGuid: string) => ask('note_findNoteTags', noteGuid),
  getNoteStatusByGuids: (guids: string[]) => ask('note_getNoteStatusByGuids', guids),
  insertNote: (note: Note) => ask('note_insertNote', note),
  pcUpdateNote: (fields: Note) => ask('note_pc_updateNote', fields),
  updateNotes: (records: Note[]) => ask('note_updateNotes', records),
  storeEdit: (edit: ArgumentOf<'note_storeEdit'>) => ask('note_storeEdit', edit),
  insertTag: (tag: Tag) => ask('note_insertTag', tag),
  updateTag: (tag: Tag) => ask('note_updateTag', tag),
  updateTags: (changes: ArgumentOf<'note_updateTags'>) => ask('note_updateTags', changes),
  deleteTag: (guid: string) => ask('note_deleteTag', guid),
  updateResources: (changes: ResourceChanges) => ask('note_updateResources', changes),
  deleteResourcesDao: (guids: string[]) => ask('note_deleteResourcesDao', guids),
}

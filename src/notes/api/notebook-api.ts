/** The requests about notebooks. The database wraps its results in a `LocalResponse`; the cloud's come bare. */
import { isWeb } from '@/base/common/build'
import type { Receipt } from '../common/cloud-sync'
import type { LocalResponse, NoteMethodName } from '../common/database-methods'
import { ENCRYPTED, NOTE_SYNC_PROTOCOL_VERSION, SyncType, type NoteBook } from '../common/records'
import type { NoteBookStatus, NoteCounts } from '../common/records'
import { askCloud, noteApiClient, plain } from './client'

/** The notebook requests are local in the desktop build. @public */
export const syncFlag = true

export interface CloudCounts {
  totalNotes: number
  encryptedNotes: number
  /** By notebook; "0" holds the notes in none. */
  otherNotes?: Record<string, number>
}

type Count = number | undefined

export const isLocalResponse = <T>(reply: LocalResponse<T> | object | undefined): reply is LocalResponse<T> =>
  (reply as LocalResponse | undefined)?.type === 'pc-response'

const request = <T>(url: string, syncName: NoteMethodName, data: object) =>
  noteApiClient.requestBranch<T | undefined>({ url, method: 'POST', data, sync: syncFlag, syncName })

export const noteBookApi = {
  getCountNotesByType: (omitEncryptedNotes?: boolean) =>
    request<{ data?: NoteCounts }>('/noteBook/getTreeList', 'note_getCountNotesByType', { omitEncryptedNotes }),

  getBookTreeCount: (omitEncrypted?: boolean) =>
    request<LocalResponse<Record<string, number>> | CloudCounts>('/statistics/note', 'note_getBookTreeCount', {
      type: SyncType.Note,
      encryptType: omitEncrypted ? ENCRYPTED : null,
    }),

  getNoteBookList: (beforeUsn?: number, maxEntries?: number) =>
    request<LocalResponse<NoteBook[]> | NoteBook[]>('/noteBook/getList', 'note_getNoteBookList', {
      beforeUsn,
      maxEntries,
    }),

  getNoteBookStatus: (guids: string[]) =>
    request<NoteBookStatus>(
      '/noteBook/statisticEncryptAndNewFormat',
      'note_getNoteBookStatus',
      isWeb ? { list: guids, syncProtocolVersion: NOTE_SYNC_PROTOCOL_VERSION } : { guids },
    ),

  createNoteBook: (lastUpdateCount: Count, syncUp: NoteBook[]) =>
    request<LocalResponse<NoteBook> | Receipt[]>('/noteBook/create', 'note_createNoteBook', {
      lastUpdateCount,
      syncUp,
    }),

  updateNoteBook: (lastUpdateCount: Count, syncUp: NoteBook[]) =>
    request<LocalResponse<object> | Receipt[]>('/noteBook/update', 'note_updateNoteBook', { lastUpdateCount, syncUp }),

  expungeNoCascade: (lastUpdateCount: Count, guids: string[], moveToGuid: string) =>
    request<LocalResponse | { updateCount: number }>('/noteBook/expungeNoCascade', 'note_expungeNoCascade', {
      lastUpdateCount,
      moveToGuid,
      [isWeb ? 'list' : 'guids']: guids,
    }),

  expungeNoteBook: (lastUpdateCount: Count, deleteGuids: string[] = [], removeGuids: string[] = []) =>
    request<LocalResponse | Receipt[]>('/noteBook/expungeCascade', 'note_expungeNoteBook', {
      lastUpdateCount,
      delete: deleteGuids,
      remove: removeGuids,
    }),

  getCheckExistByName: (query: { name: string }) =>
    request<boolean>('/noteBook/checkExistByName', 'note_checkExistByName', query),

  checkAccountPassword: (payload: object) => askCloud<unknown>(plain('password/encrypt/note/check'), payload),
}

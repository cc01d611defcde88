/** The sync routes of the notes cloud. None of them has a local counterpart. */
import { storedLogin, type LoginRecord } from '@/base/common/user'
import { requestWeb } from '@/data/request-web'
import type { Chunk, ChunkRequest, CombinedUpload, DeleteSet, UploadReply, UploadSet } from '../common/cloud-sync'
import type { RecycleBinPage, RecycleBinQuery } from '../common/database-methods'
import type { SyncType } from '../common/records'
import { askCloud, encrypted, plain } from './client'

const EXPORT_TIMEOUT_MS = 100_000

export const syncApi = {
  fetchSyncData: (request: ChunkRequest) => askCloud<Chunk>(encrypted('/sync/getSyncChunk/v2'), request),
  combineSync: (upload: CombinedUpload) => askCloud<UploadReply>(encrypted('/sync/combineSync/v2'), upload),
  createSync: (set: UploadSet) => askCloud<UploadReply>(encrypted('/sync/createSync/v2'), set),
  updateSync: (set: UploadSet) => askCloud<UploadReply>(encrypted('/sync/updateSync/v2'), set),
  deleteSync: (set: DeleteSet) => askCloud<UploadReply>(plain('/sync/deleteSync'), set),
  migrate: (request: object) => askCloud<unknown>(plain('/migrate/submit'), request),
  getSyncState: (query: { type: SyncType }) => askCloud<{ updateCount: number }>(plain('/sync/getSyncState'), query),
  getRecentDeleted: (query: RecycleBinQuery) =>
    askCloud<RecycleBinPage>(encrypted('/service/getRecentlyDeleted/v2'), query),
}

/** Has the cloud turn a note into a file of the given kind. */
export const noteExport = (kind: string, guid: string, content: string) =>
  requestWeb<Blob>({
    url: `/note-api/note/${encodeURIComponent(kind)}/export`,
    method: 'POST',
    data: { guid, content },
    token: true,
    timeout: EXPORT_TIMEOUT_MS,
    responseType: 'blob',
  })

/** @public */
export const getUserInfo = (): LoginRecord => storedLogin() ?? {}

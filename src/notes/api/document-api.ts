/** The requests about office documents. */
import type { ArgumentOf } from '../common/database-methods'
import type { SyncChunks, UpdateCount } from '../common/documents'
import { SyncType } from '../common/records'
import { guidsOf } from '../list-helpers'
import { answered, ask, encrypted, noteApiClient, plain } from './client'

type Counted<Request> = Request & { lastUpdateCount: UpdateCount }

const type = SyncType.Doc
const route = (word: string) => plain(`document/${word}`)

export const documentApi = {
  getDocSyncState: async () =>
    (await ask('doc_getDocSyncState', { type }, plain('/sync/getSyncState')))?.updateCount || 0,

  /** The cloud tells what has changed after `afterUsn`; the database reads what `chunks` names. */
  async getDocSyncChunk(afterUsn: UpdateCount, chunks: SyncChunks) {
    const request = { type, afterUsn, chunks }
    const reply = await answered(ask('doc_getDocSyncChunk', request, encrypted('/sync/getSyncChunk/v2')))
    if (reply.hasFailed) throw new Error('The changed documents could not be read')
    const gone = [...guidsOf(reply.delete?.documents ?? []), ...guidsOf(reply.remove?.documents ?? [])]
    return { update: reply.documents ?? [], delete: [...new Set(gone)], usn: reply.updateCount || 0 }
  },

  getTotalNum: async () => (await ask('doc_getTotalNum', undefined, route('getTotalNum'))) || 0,

  getDocList: async (query: { maxEntries: number }) => (await ask('doc_getDocList', query, route('getList'))) ?? [],

  getDoc: (query: { guid: string }) => ask('doc_getDoc', query, route('get')),

  createDoc: (request: Counted<ArgumentOf<'doc_createDoc'>>) => ask('doc_createDoc', request, route('create')),

  updateDoc: (request: Counted<ArgumentOf<'doc_updateDoc'>>) => ask('doc_updateDoc', request, route('update')),

  expungeDoc: (request: Counted<ArgumentOf<'doc_expungeDoc'>>) => ask('doc_expungeDoc', request, route('expunge')),

  recoverNote: ({ guids, ...request }: Counted<{ guids: string[]; updateTime: number }>) =>
    ask('doc_recoverDoc', { type, ...request, documents: guids, notes: [] }, plain('/service/recover')),

  /** The address of the online editor. The database has no such method, so the desktop gets undefined. */
  getOfficeEditUrl: (data: { guid: string; type?: string; fileId?: string | null }) =>
    noteApiClient.requestBranch<string | undefined>({
      url: 'officeOnlineInner/getEditUrl',
      method: 'POST',
      data,
      sync: true,
      syncName: 'doc_getOfficeEditUrl',
    }),
}

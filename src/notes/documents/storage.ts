/** `storage`: the page's documents, and the two ways to bring them up to date: a full load, and the pull. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { documentApi } from '../api/document-api'
import type { SyncChunks } from '../common/documents'
import { useNoteStore } from '../store/note-store'
import { display } from './display'
import { documentCache, joinChunks } from './document-cache'
import { event } from './events'
import { retryHttpRequest } from './retry'

const LOADING_STAYS_MS = 200

const { data } = documentCache
let loadingTimer: ReturnType<typeof setTimeout> | undefined

export const storage = {
  ...documentCache,

  /** The full load. When the list can't be read it gives false: the old one stays, and the next pull tries again. */
  async reset(): Promise<boolean> {
    const start = Date.now()
    commonLog('doc-storage-reset start=========')
    const [total = 0, updateCount = 0] = await Promise.all([
      retryHttpRequest(documentApi.getTotalNum),
      retryHttpRequest(documentApi.getDocSyncState),
    ])
    const list = await retryHttpRequest(documentApi.getDocList, { maxEntries: total })
    const isRead = list !== undefined && (list.length > 0 || total === 0)
    storage.setUSN(isRead ? updateCount : 0)
    if (isRead) {
      Object.assign(data, { documents: [], maxSize: total })
      storage.mergeDocData(list)
    }
    display.render()
    commonLog(`doc-storage-reset end=========${Date.now() - start}`)
    return isRead
  },

  async resetOneByGuid(guid: string) {
    storage.mergeDocData(await retryHttpRequest(documentApi.getDoc, { guid }))
    display.render()
  },

  async init() {
    await storage.reset()
    setTimeout(() => {
      data.inited = true
      eventBus.emit(event.storage_init)
    })
  },

  /** Resolves once the first full load has ended. */
  async inited(): Promise<true> {
    if (!data.inited) await new Promise<void>((resolve) => eventBus.once(event.storage_init, resolve))
    return true
  },
}

/**
 * The pull. The cloud tells what has changed. The database can't: it reads the documents that the waiting chunks name,
 * and any other change there means a full load. Never rejects.
 */
export async function asyncStateAndPull(showsLoading = true, renders = true) {
  const { refresh: hasChunks, syncChunks: chunks, lastUpdateCount: oldCount } = data
  storage.clearSyncChunks()
  const newCount = (await retryHttpRequest(documentApi.getDocSyncState)) ?? 0
  storage.setUSN(newCount)
  if (!hasChunks && newCount === oldCount) return renders ? display.fresh() : undefined
  if (!hasChunks && !isWeb) return void storage.reset()

  const store = useNoteStore()
  if (showsLoading) store.SET_DOC_ASYNC_LOADING(true)
  const changes = await retryHttpRequest(documentApi.getDocSyncChunk, oldCount, chunks)
  if (changes) {
    storage.mergeDocData(changes.update)
    storage.removeDocData(changes.delete)
    if (renders) display.render()
  } else {
    // The next pull asks for the same changes again.
    storage.setUSN(oldCount)
    if (hasChunks) Object.assign(data, { refresh: true, syncChunks: joinChunks(chunks, data.syncChunks) })
  }
  if (!showsLoading) return
  clearTimeout(loadingTimer)
  loadingTimer = setTimeout(() => store.SET_DOC_ASYNC_LOADING(false), LOADING_STAYS_MS)
}

export function pullChunks(chunks: SyncChunks, showsLoading = false, renders = true) {
  storage.setSyncChunks(chunks)
  return asyncStateAndPull(showsLoading, renders)
}

/** Reads recovered documents back. The cloud names them by itself. */
export const pullRecovered = (chunks: SyncChunks) => (isWeb ? asyncStateAndPull(false) : pullChunks(chunks))

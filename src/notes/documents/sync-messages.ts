/** `submsg`: turns the sync service's messages into pulls, progress signs and events for the documents screen. */
import { errorText } from '@/base/common/error-text'
import { deserializeJson } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { CommonMsg, type SyncServiceMessage } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { PubSub, QuorSyncSubscribeModule, type GlobalMessage } from '@/base/topics'
import type { SyncChunks } from '../common/documents'
import { useNoteStore } from '../store/note-store'
import { display } from './display'
import { event } from './events'
import { pullChunks, storage } from './storage'

const AFTER_FAILURE_MS = 200
const PROGRESS_RESET_MS = 1000

/** The service has finished clearing local data. */
const CLEARED: string[] = [
  CommonMsg.FINISH_CLEAR_SYNCED_LOCAL_DATA_COMON,
  CommonMsg.FINISH_CLEAR_ALL_LOCAL_DATA_COMON_LOGIN,
  CommonMsg.FINISH_CLEAR_SYNCED_LOCAL_DATA_COMON_LOGIN,
  CommonMsg.FINISH_CLEAR_ALL_LOCAL_DATA_COMON,
  CommonMsg.FINISH_CLEAR_SYNCED_DATA_COMMON,
]

type Message = Pick<SyncServiceMessage, 'cmd'> & {
  exdata?: string
  resCode?: number | string
  total?: number
  finish?: number
  progress?: number | string
}

type ResourceState = Pick<Message, 'resCode' | 'progress'> & { guid?: string }

/**
 * When parsing throws, the error is logged and empty chunks are returned, so the callers still go
 * on to pull.
 */
function chunksOf({ cmd, exdata = '' }: Message): SyncChunks {
  try {
    return deserializeJson(exdata)
  } catch (error) {
    commonLog(`doc ${cmd} async msg parse error: #${errorText(error)}`, 'error')
    return {}
  }
}

/**
 * A missing or zero total becomes 1, so that the total is never 0: an empty message gives 0 of 1.
 */
const progressOf = ({ total, finish }: Message) => ({ total: total || 1, finish: finish ?? 0 })
/**
 * Throws when `exdata` is missing or isn't JSON, since an empty string can't be parsed. Both
 * callers catch that and send a substitute.
 */
const resourcesOf = ({ exdata = '' }: Message): ResourceState[] => JSON.parse(exdata).resources

const downloadState = ({ resCode, guid, progress }: ResourceState) => ({
  status: Number(resCode),
  guid: guid ?? '',
  progress: Number(progress ?? 0),
})
/**
 * The flag becomes the status: 1 for cancelled, 0 for not. The progress is 100 in both cases.
 */
const cancelState = (isCancelled: boolean, guid = '') => ({ status: Number(isCancelled), guid, progress: 100 })

/**
 * The pull runs without the loading sign and without rendering. The display gets the named
 * documents at once and doesn't wait for the pull to end.
 */
function showUpload(chunks: SyncChunks, hasWorked: boolean) {
  void pullChunks(chunks, false, false)
  display.freshSyncStatus(chunks.documents ?? [], hasWorked)
}

/**
 * The keys are the `cmd` values of the messages, so renaming one silently stops its handling.
 */
const handlers: Record<string, (message: Message) => unknown> = {
  // The full load runs only while the page's address contains "note/doc".
  DOCUMENT_FIRST_SYNC: () => location.href.includes('note/doc') && storage.reset(),
  LOCAL_DOCUMENT_MODIFY: (message) => pullChunks(chunksOf(message)),

  DOWNLOAD_DOCUMENT_START() {
    eventBus.emit(event.async_download_progress)
    // On the desktop this also holds back the regular poll, until a success or a failure switches
    // it off.
    useNoteStore().SET_DOC_ASYNC_LOADING(true)
  },
  // Passing true lets the pull switch off the loading sign that the start message switched on,
  // shortly after it has ended.
  DOWNLOAD_DOCUMENT_SUCCESS: (message) => pullChunks(chunksOf(message), true),
  DOWNLOAD_DOCUMENT_FAILED(message) {
    // The message is parsed at once, and only the pull waits. That pull leaves the loading sign
    // alone, so the timer has to switch it off itself.
    const chunks = chunksOf(message)
    setTimeout(() => {
      void pullChunks(chunks)
      useNoteStore().SET_DOC_ASYNC_LOADING(false)
    }, AFTER_FAILURE_MS)
  },
  DOCUMENT_SYNC_PROGRESS(message) {
    void pullChunks(chunksOf(message))
    eventBus.emit(event.async_download_progress, progressOf(message))
  },

  UPLOAD_DOCUMENT_SUCCESS: (message) => showUpload(chunksOf(message), true),
  // `setTimeout` hands the chunks and false on to `showUpload`. The chunks are parsed now, not
  // when the timer fires.
  UPLOAD_DOCUMENT_FAILED: (message) => setTimeout(showUpload, AFTER_FAILURE_MS, chunksOf(message), false),

  // In these two, `exdata` is the document's id.
  ACTIVE_DOWNLOAD_DOCUMENT(message) {
    const data = [downloadState({ ...message, guid: message.exdata })]
    eventBus.emit(event.recover_download_end, { type: 'doc', data })
  },
  ACTIVE_DOWNLOAD_DOCUMENT_CANCEL({ resCode, exdata }) {
    // A code of 0, as a number or as text, counts as cancelled and gives status 1. Another code,
    // or none, gives status 0.
    eventBus.emit(event.recover_cancel_end, { type: 'doc', data: [cancelState(Number(resCode) === 0, exdata)] })
  },

  // The same two for the attachments of notes.
  RESPOND_DOWNLOADING_RESOURCES(message) {
    let data
    try {
      data = resourcesOf(message).map(downloadState)
    } catch {
      // An unreadable answer still sends the event, with a single entry that has no id, so
      // listeners hear that the request has ended.
      data = [{ status: 2, guid: '', progress: 0 }]
    }
    eventBus.emit(event.recover_download_end, { type: 'note', data })
  },
  RESPOND_CANCEL_RESOURCES(message) {
    let data
    try {
      // Each resource listed counts as cancelled; its own `resCode` isn't looked at.
      data = resourcesOf(message).map(({ guid }) => cancelState(true, guid))
    } catch (error) {
      commonLog(`笔记-文件恢复取消，数据parse错误${errorText(error)}`)
      data = [cancelState(false)]
    }
    eventBus.emit(event.recover_cancel_end, { type: 'note', data })
  },

  DOWNLOAD_DOCUMENT_RECYCLE_BIN_START: () => useNoteStore().SET_PC_DOC_RECYCLE_SYNC_LOADING(true),
  DOWNLOAD_DOCUMENT_RECYCLE_BIN_FAILED: () => useNoteStore().SET_PC_DOC_RECYCLE_SYNC_LOADING(false),
  DOWNLOAD_DOCUMENT_RECYCLE_BIN_SUCCESS(message) {
    commonLog(`doc-回收站-下行-文档变更通知发过来了${JSON.stringify(message)}`)
    const store = useNoteStore()
    store.SET_PC_DOC_RECYCLE_SYNC_LOADING(false)
    // The progress text outlives the loading sign by a second before it returns to "0".
    setTimeout(() => store.SET_PC_DOC_RECYCLE_SYNC_PROGRESS('0'), PROGRESS_RESET_MS)
    eventBus.emit(event.sync_recycle_doc_finish, 'success')
  },
  DOWNLOAD_DOCUMENT_RECYCLE_BIN_PROGRESS(message) {
    const { finish, total } = progressOf(message)
    // With 3 of 12 finished the text is "3/12", and without numbers it is "0/1".
    useNoteStore().SET_PC_DOC_RECYCLE_SYNC_PROGRESS(`${finish}/${total}`)
  },
}

function syncMsgHandler(message?: Message) {
  // Unknown commands are ignored. `Object.hasOwn` also keeps out names that objects inherit, such
  // as "toString".
  if (message && Object.hasOwn(handlers, message.cmd)) handlers[message.cmd]!(message)
}

async function globalMsgHandler({ cmd }: GlobalMessage) {
  if (CLEARED.includes(cmd)) await storage.reset()
}

const { QUOR_SYNC_GLOGAL_MESSAGE, QUOR_SYNC_NOTE_MESSAGE } = QuorSyncSubscribeModule

export const submsg = {
  syncMsgHandler,

  register() {
    // `unRegister` must pass these same two functions, so don't wrap them in new ones here.
    PubSub.subscribe(QUOR_SYNC_GLOGAL_MESSAGE, globalMsgHandler)
    PubSub.subscribe(QUOR_SYNC_NOTE_MESSAGE, syncMsgHandler)
  },

  unRegister() {
    PubSub.unsubscribe(QUOR_SYNC_GLOGAL_MESSAGE, globalMsgHandler)
    PubSub.unsubscribe(QUOR_SYNC_NOTE_MESSAGE, syncMsgHandler)
  },

  /** For developers: plays a global command. */
  mockPublish: (cmd: string) => PubSub.publish(QUOR_SYNC_GLOGAL_MESSAGE, { cmd }),
}

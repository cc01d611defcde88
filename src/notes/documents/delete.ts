/** Moves documents into the recycle bin and out again, or deletes them for good. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { documentApi } from '../api/document-api'
import { guidsOf } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { display } from './display'
import { event, type DeleteRequest, type RecoverRequest } from './events'
import { pushInverse } from './history'
import { retryHttpRequest } from './retry'
import { asyncStateAndPull, pullRecovered, storage } from './storage'
import { tooltip } from './utilities'

/**
 * A function, not a constant, so that the update count and the time are read when a request is
 * built, after the pull before it has ended.
 */
const stamp = () => ({ lastUpdateCount: storage.getUSN(), updateTime: Date.now() })

/** Resolves with whether it worked. */
export async function deleteFile({ isPhy, list, from }: DeleteRequest): Promise<boolean> {
  try {
    await asyncStateAndPull()
    eventBus.emit(event.delete_start)
    // Both lists are sent, one of them empty: `isPhy` false with `list` ['b'] gives `remove:
    // ['b']` and `delete: []`.
    const request = { ...stamp(), remove: isPhy ? [] : list, delete: isPhy ? list : [] }
    const receipts = await retryHttpRequest(documentApi.expungeDoc, request)
    // An empty answer counts as a failure too. The throw leads to the catch below, before the
    // update count, the stored documents or the selection are touched.
    if (!receipts?.[0]) throw new Error('The documents were not deleted')

    // The ids come from the receipts, not from `list`, so a document that the answer leaves out
    // keeps its row and stays selected.
    const gone = guidsOf(receipts)
    const store = useNoteStore()
    storage.setUSN(receipts[0].updateSequenceNum)
    storage.removeDocData(gone)
    store.SET_DOC_SELECT_GUID_LIST(store.docSelectGuidList.filter((guid) => !gone.includes(guid)))
    if (!isPhy) pushInverse(from, { action: 'recover', data: { list } })
    display.fresh(Object.fromEntries(gone.map((guid) => [guid, true])))
    eventBus.emit(event.delete_end, true)
    return true
  } catch (error) {
    commonLog(`文档-删除错误-${isPhy}${errorText(error)}`, 'error')
    eventBus.emit(event.delete_end, false)
    // Resolves instead of rejecting, because `cutFile` decides by this value whether the clipboard
    // is filled.
    return false
  }
}

export async function recoverFile({ list, from }: RecoverRequest) {
  await asyncStateAndPull(false)
  // `undefined` is the one result taken as a failure; the early return then keeps the undo history
  // unchanged.
  if ((await retryHttpRequest(documentApi.recoverNote, { ...stamp(), guids: list })) === undefined) {
    commonLog(`These documents could not be recovered: ${list.join()}`, 'error')
    tooltip('操作失败', 'warning')
    return eventBus.emit(event.recover_end, false)
  }
  await pullRecovered({ documents: list })
  pushInverse(from, { action: 'delete_confirm', data: { list, isPhy: false } })
  eventBus.emit(event.recover_end)
}

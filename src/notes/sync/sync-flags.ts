/** Follows the sync service's messages about what it is doing with the notes, for the screens' progress signs. */
import { getJsonParse } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import type { SyncServiceMessage } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { PubSub, QuorSyncSubscribeModule } from '@/base/topics'
import { useNoteStore } from '../store/note-store'

/** As long as changes are collected before they are applied: the sign goes when the notes show. */
const LATE_END_MS = 2000
const PROGRESS_RESET_MS = 1000

/**
 * All commands come over one topic, so the handler runs only when `cmd` matches exactly. Each call
 * subscribes anew and returns nothing to unsubscribe with.
 */
export function onNoteCommand(cmd: string, handle: (message: SyncServiceMessage) => void) {
  PubSub.subscribe(QuorSyncSubscribeModule.QUOR_SYNC_NOTE_MESSAGE, (message) => message.cmd === cmd && handle(message))
}

/**
 * The store is looked up when a message arrives, not when listening starts. The success tip waits
 * for the same timer as the loading sign, and follows it.
 */
export function listenNoteStartSync() {
  onNoteCommand('START_SYNC_NORMAL', () => useNoteStore().SET_PC_SYNCED_LOADING(true))
  onNoteCommand('END_SYNC_NORMAL', () => {
    setTimeout(() => {
      useNoteStore().SET_PC_SYNCED_LOADING(false)
      eventBus.emit('sync-tips', 'success')
    }, LATE_END_MS)
  })
}

export function listenNoteRecycleSync() {
  onNoteCommand('START_SYNC_RECYCLE', () => useNoteStore().SET_PC_NOTE_RECYCLE_SYNC_LOADING(true))
  onNoteCommand('END_SYNC_RECYCLE', () => {
    const store = useNoteStore()
    store.SET_PC_NOTE_RECYCLE_SYNC_LOADING(false)
    eventBus.emit('sync-recycle-note-finish', 'success')
    // The loading sign has gone at once, but the last progress stays for another second before it
    // goes back to '0'.
    setTimeout(() => store.SET_PC_NOTE_RECYCLE_SYNC_PROGRESS('0'), PROGRESS_RESET_MS)
  })
}

export function listenVireZuzaProgress() {
  onNoteCommand('SYNC_NOTE_FROM_RECYCLEBIN', (message) => {
    commonLog(`SYNC_NOTE_FROM_RECYCLEBIN: val is: ${JSON.stringify(message)}`)
    const { progress } = getJsonParse(message.exdata) as { progress?: unknown }
    // Only text with a slash, such as '3/10', reaches the store. A plain number or a missing
    // progress leaves the former value standing.
    if (typeof progress === 'string' && progress.includes('/'))
      useNoteStore().SET_PC_NOTE_RECYCLE_SYNC_PROGRESS(progress)
  })
}

/** A page's channel to the sync service: publishes its messages on a topic per module, and sends commands. */
import '@/base/common/service-bridge'
import { addBridgeListener, hybridBridgeAsync, windowId } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { SyncModuleEnum, type SyncServiceMessage } from '@/base/common/sync-messages'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { PubSub, QuorSyncSubscribeModule } from '@/base/topics'

/** The account's cloud space is checked once, this long after a burst of commands. */
const SPACE_CHECK_MS = 6000

const TOPICS: Partial<Record<SyncModuleEnum, QuorSyncSubscribeModule>> = {
  [SyncModuleEnum.SYNC_MODULE_ALBUM]: QuorSyncSubscribeModule.QUOR_SYNC_ALBUM_MESSAGE,
  [SyncModuleEnum.SYNC_MODULE_CALENDAR]: QuorSyncSubscribeModule.QUOR_SYNC_CALENDAR_MESSAGE,
  [SyncModuleEnum.SYNC_MODULE_NOTE]: QuorSyncSubscribeModule.QUOR_SYNC_NOTE_MESSAGE,
  [SyncModuleEnum.SYNC_MODULE_INFO]: QuorSyncSubscribeModule.QUOR_SYNC_INFO_MESSAGE,
}

/** These two modules keep their own state, so the callback is called without the message. */
const WITHOUT_RECORD = new Set([SyncModuleEnum.SYNC_MODULE_ALBUM, SyncModuleEnum.SYNC_MODULE_NOTE])

/** Publishes every message of the service from now on; the callback is called before each. */
export function initQuorSyncListener(callback?: (message?: SyncServiceMessage) => void) {
  if (isWeb) return
  addBridgeListener('monitorUpdateMessage', { winId: windowId() }, (message) => {
    if (WITHOUT_RECORD.has(message.moduleId)) callback?.()
    else callback?.(message)
    PubSub.publish(TOPICS[message.moduleId] ?? QuorSyncSubscribeModule.QUOR_SYNC_GLOGAL_MESSAGE, message)
  })
}

/** A new message, whose module and command are still to be filled in. */
export const getMsgTemplate = () => ({ cmd: '', taskId: 0, moduleId: -1 })

let spaceCheck: ReturnType<typeof setTimeout> | undefined

/** Sends a command. The answer tells whether the service can be reached; a command that finds it down waits for it. */
export function triggerNotice(message: SyncServiceMessage): Promise<{ msg: string }> {
  clearTimeout(spaceCheck)
  spaceCheck = setTimeout(() => eventBus.emit(EVENT_BUS_ENUM.SEND_MESSAGE_LISTEN_SPACE), SPACE_CHECK_MS)
  return hybridBridgeAsync('triggerUpdateMessage', { ...message })
}

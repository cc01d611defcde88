/** Handles the messages of the global topic by their command, for as long as the calling component lives. */
import { onScopeDispose } from 'vue'
import type { CommonMsg } from '@/base/common/sync-messages'
import { PubSub, QuorSyncSubscribeModule, type GlobalMessage } from '@/base/topics'

export type MessageHandlers = Partial<Record<CommonMsg, (message: GlobalMessage) => unknown>>

export function useGlobalMessages(handlers: MessageHandlers) {
  const byCommand = new Map(Object.entries(handlers))
  const take = (message: GlobalMessage) => void byCommand.get(message.cmd)?.(message)
  onScopeDispose(PubSub.subscribe(QuorSyncSubscribeModule.QUOR_SYNC_GLOGAL_MESSAGE, take))
}

/** Sends the sync service a command about all local data. Its answer comes later, on the global topic. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { SyncModuleEnum, type CommonMsg, type SyncServiceMessage } from '@/base/common/sync-messages'
import { deepCopy } from '@/base/deep-copy'
import { useCommonStore } from '@/state/common-store'
import { triggerNotice } from '@/sync/sync-listener'

export function commonCommand(cmd: CommonMsg, payload?: object): SyncServiceMessage {
  const last = deepCopy(useCommonStore().commonModuleRenewInfo)
  return {
    ...last,
    moduleId: SyncModuleEnum.SYNC_MODULE_COMMON,
    cmd,
    ...(payload && { exdata: JSON.stringify(payload) }),
  }
}

export function tellSyncService(cmd: CommonMsg, payload?: object) {
  triggerNotice(commonCommand(cmd, payload)).catch((error) => commonLog(`${cmd} failed: ${errorText(error)}`, 'error'))
}

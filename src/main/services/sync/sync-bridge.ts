/** Bridge methods through which pages talk to the sync service. */
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import { commonLog } from '@/base/common/log'
import { CommonMsg, type SyncCommand } from '@/base/common/sync-messages'
import type { BridgeHandlers } from '@/base/main/bridge'
import { openMainWindow } from '@/base/main/main-window'
import { WELCOME_WINDOW } from '../../globals'
import { SYNC_CONNECT_STATUS, SyncServiceManager } from './sync-client'

/**
 * The user waits for these commands behind a tip, and is told that they failed when the service is down. So they must
 * not be kept for later like the others: some of them erase local data.
 */
const CANCELLED_WHILE_DOWN = new Set<string>([
  CommonMsg.CHECK_LOCAL_DATA_COMMON,
  CommonMsg.IS_HAS_LOCAL_DIRTY_DATA_COMMON,
  CommonMsg.CHECK_LOCAL_DATA_SINGLE,
  CommonMsg.IS_HAS_LOCAL_DIRTY_DATA_SINGLE,
  CommonMsg.CLEAR_ALL_LOCAL_DATA_COMMON,
  CommonMsg.CLEAR_SYNCED_LOCAL_DATA_COMMON,
  CommonMsg.CHANGE_ACCOUNT_CLEAR_SYNCED_COMMON,
  CommonMsg.CHECK_ALL_SYNC,
  CommonMsg.CHECK_SYNCED_DATA_COMMON,
])

/** Sends a page's command. One that finds the service down is kept for when it is back. */
export async function sendCommand(message: SyncCommand): Promise<void> {
  await SyncServiceManager.getInstance().sendServiceMsg({ msg: { ...message }, moduleId: message.moduleId })
}

function closeTips() {
  const welcome = globalThis.__windows.get(WELCOME_WINDOW)
  const window = welcome && !welcome.isDestroyed() ? welcome : openMainWindow()
  window?.page.send(NOTIFICATION_MESSAGE_ENUM.SYNC_NOTIFI_CLOSE)
}

export const syncBridge: BridgeHandlers<'common'> = {
  async triggerUpdateMessage(message, reply) {
    const { moduleId, cmd } = message
    commonLog(`[bridges][${moduleId}]模块请求同步服务进行[${cmd}]同步操作`)
    const isDown = globalThis.connectStatus === SYNC_CONNECT_STATUS.CONNECT_ERROR
    if (isDown && CANCELLED_WHILE_DOWN.has(cmd)) {
      commonLog(`[bridges][triggerUpdateMessage][${moduleId}][${cmd}] SYNC_NOTIFI_CLOSE`)
      closeTips()
      commonLog(`[bridges][${moduleId}][${cmd}] cancel`)
    } else {
      await sendCommand(message)
    }
    reply({ msg: isDown ? '服务异常' : '通知完成' })
  },

  /** The page hears every message of the service until its window closes. */
  monitorUpdateMessage({ winId }, reply, sender) {
    const manager = SyncServiceManager.getInstance()
    manager.addWindowsSyncInstance({
      winId,
      callback(message) {
        if (sender.isDestroyed()) manager.removeWindowsSyncInstance(winId)
        else reply(message)
      },
    })
    commonLog(`[bridges][${winId}]窗体同步服务实例化`)
  },

  repairWinService(_nothing, reply) {
    SyncServiceManager.getInstance().repairWinService()
    commonLog('bridge repairWinService')
    reply()
  },
}

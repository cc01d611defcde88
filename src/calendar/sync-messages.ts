/** Desktop: keeps the cache in step with what the sync service writes to the database. */
import { WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { getAppVersion } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { CallendarMsg, CommonMsg, SyncModuleEnum, type SyncServiceMessage } from '@/base/common/sync-messages'
import { getISMainWindow } from '@/base/page'
import { PubSub, QuorSyncSubscribeModule } from '@/base/topics'
import { on } from '@/platform/channels'
import { pullDataToLocal, pullGuidDataToLocal } from './cache/reload'
import { useCalendarStore } from './calendar-store'
import { callDao, tellSyncService } from './database'

/**
 * Typed as plain strings so that `includes` accepts any command.
 */
const LOCAL_DATA_CLEARED: string[] = [
  CommonMsg.FINISH_CLEAR_ALL_LOCAL_DATA_COMON,
  CommonMsg.FINISH_CLEAR_ALL_LOCAL_DATA_COMON_LOGIN,
  CommonMsg.FINISH_CLEAR_SYNCED_LOCAL_DATA_COMON_LOGIN,
  CommonMsg.FINISH_CLEAR_SYNCED_DATA_COMMON,
  CommonMsg.FINISH_CLEAR_SYNCED_LOCAL_DATA_COMON,
]

/**
 * Subscribes to the service's messages and to the closing of the slave window. Each call
 * subscribes again and nothing here unsubscribes, so one call per window is enough.
 */
export function followSyncService() {
  PubSub.subscribe(QuorSyncSubscribeModule.QUOR_SYNC_GLOGAL_MESSAGE, ({ moduleId, cmd }) => {
    if (moduleId === SyncModuleEnum.SYNC_MODULE_COMMON && LOCAL_DATA_CLEARED.includes(cmd)) void pullDataToLocal()
  })
  PubSub.subscribe(QuorSyncSubscribeModule.QUOR_SYNC_CALENDAR_MESSAGE, (message) => {
    if (message.moduleId !== SyncModuleEnum.SYNC_MODULE_CALENDAR) return
    // Only the main window and the calendar's own act on the message. Others just log it, so they
    // don't repeat the linking and the reloading.
    const moduleName = globalThis.__metaData?.moduleName
    if (getISMainWindow() || moduleName === 'calendar') handle(message)
    else commonLog(`[currentWindow]:${moduleName || 'mainWindow'} don't exec handleEventSyncedItems`)
  })
  on(WINDOW_MESSAGE_ENUM.CALENDAR_SLAVE_WINDOW_CLOSE, () => void pullDataToLocal())
}

/** Sends the changed and cancelled occurrences that have waited for their series' cloud id. */
export async function linkToUploadedSeries() {
  const syncIds = await callDao('linkToUploadedSeries')
  // With nothing to link the service isn't told.
  if (syncIds?.length) tellSyncService(CallendarMsg.ADD_CALLENDAR, syncIds)
}

/**
 * Turns a command into a step of the store or a reload of the cache. Commands that are not listed
 * are ignored.
 */
function handle({ cmd, recordIdTable }: SyncServiceMessage) {
  switch (cmd) {
    case CallendarMsg.OPEN_SYNC_BUTTON_COMPLETE:
      return useCalendarStore().openSyncButtonComplete(Date.now())
    case CallendarMsg.LOG_IN_COMPLETE:
      return useCalendarStore().logInComplete(Date.now())
    case CallendarMsg.HAS_UPLOAD_DATA:
      // After an upload a series may have its cloud id, so the occurrences that waited for it can
      // follow. Neither call is awaited: the reload doesn't wait for the linking.
      void linkToUploadedSeries()
      return void pullGuidDataToLocal()
    // Whether records were added, changed or deleted, the cache is reloaded in the same way.
    // `recordIdTable` only supplies the count for the log, 0 when it is missing.
    case CallendarMsg.HAS_NEW_DATA:
    case CallendarMsg.HAS_UPDATE_DATA:
    case CallendarMsg.HAS_DELETE_DATA:
      commonLog(`[Calendar][日程数据同步] [version:${getAppVersion()}] [同步日程数量: ${recordIdTable?.length ?? 0}] `)
      return void pullDataToLocal()
  }
}

/** A page's way to the calendar database, and to the sync service that uploads what has changed in it. */
import '@/base/common/service-bridge'
import { hybridBridge, hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { settings } from '@/base/common/settings'
import { sleep } from '@/base/common/sleep'
import { ResCodeEnum, SyncModuleEnum, type CallendarMsg, type SyncServiceMessage } from '@/base/common/sync-messages'
import { ApiBase } from '@/data/api-base'
import { apiModuleEnum } from '@/data/common/database-calls'
import './common/calendar-bridge'
import type { CalendarOperations, OperationName } from './common/database-operations'

/** Its address counts only for `pullCalendarData`; everything else goes to the main process. */
export const calendarRequests = new ApiBase(settings.servers.CALENDAR_API_URL.TEST_WEB_SITE_MAP_URL)
calendarRequests.module = apiModuleEnum.CALENDAR_MODULE

/** Runs one operation of `calendarDao`. Resolves with undefined when it fails: the reason is in the main process's log. */
export function callDao<Name extends OperationName>(
  name: Name,
  ...[data]: Parameters<CalendarOperations[Name]>
): Promise<ReturnType<CalendarOperations[Name]> | undefined> {
  return calendarRequests.requestBranch({ url: name, syncName: name, sync: true, method: 'post', data })
}

const RETRY_MS = 5000

/** For those who read at the start, and got no answer: the sync service may make the database only later. */
export async function whenWorthRetrying() {
  await sleep(RETRY_MS)
  // Each read without a database is an error in the log.
  if (!isWeb) await hybridBridgeAsync('calendar/whenDatabaseExists')
}

export function syncCommand(cmd: CallendarMsg, recordIdTable: number[] = [], exdata = 'Sync'): SyncServiceMessage {
  const moduleId = SyncModuleEnum.SYNC_MODULE_CALENDAR
  return { cmd, moduleId, taskId: 0, recordIdTable, exdata, resMsg: '', resCode: ResCodeEnum.RES_SYNC_ERROR }
}

const SERVICE_DOWN = '服务异常'

/** A command that finds the service down waits for it; `whenDown` is for callers that would wait for its outcome. */
export function sendToSyncService(message?: SyncServiceMessage, whenDown?: () => void) {
  hybridBridge('triggerUpdateMessage', message, (answer) => {
    if (answer?.msg === SERVICE_DOWN) whenDown?.()
  })
}

/** Names `Sync` rows to the service. Its reply doesn't matter: the rows stay until it has uploaded them. */
export function tellSyncService(cmd: CallendarMsg, syncIds?: number[]) {
  sendToSyncService(syncCommand(cmd, syncIds))
}

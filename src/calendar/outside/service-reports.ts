/** Desktop: takes up what the sync service reports of the outside accounts. */
import { getJsonParse, isJSON } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { CallendarMsg, SyncModuleEnum } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { PubSub, QuorSyncSubscribeModule } from '@/base/topics'
import type { SyncReport } from './bus-events'
import { caldavData } from './caldav-data'
import { withoutCredentials } from './common/records'
import { caldavDB } from './store/caldav-db'
import { syncList } from './sync-list'

/**
 * Turns the sync service's messages into reloads, pushes and events on the bus.
 * `followServiceReports` picks by command: a data update reloads the calendars, an expired token
 * is announced as a failed account, and the end of a sync goes to `syncEnded`, which stamps the
 * account's client, pushes waiting changes and announces the report.
 */
const LOG_TAG = '[Calendar] hybridBridge'

export function followServiceReports() {
  PubSub.subscribe(QuorSyncSubscribeModule.QUOR_SYNC_CALENDAR_MESSAGE, ({ moduleId, cmd, exdata }) => {
    if (moduleId !== SyncModuleEnum.SYNC_MODULE_CALENDAR) return
    if (cmd === CallendarMsg.DATA_UPDATE) {
      commonLog(`${LOG_TAG} ${JSON.stringify(cmd)}`)
      void caldavData.setCaldavData()
    } else if (cmd === CallendarMsg.SYNC_ACCOUNT_END && exdata) syncEnded(exdata)
    else if (cmd === CallendarMsg.THIRDPARTY_TOKEN_EXPIRE) {
      const { account } = getJsonParse(exdata) as SyncReport
      if (account) eventBus.emit('CALDAV_ACCOUNT_FAIL', account, true)
    }
  })
}

function syncEnded(exdata: string) {
  // The text stays out of the log: it may hold credentials.
  if (!isJSON(exdata)) return commonLog(`${LOG_TAG} The report of a sync is no JSON`, 'error')
  const report = getJsonParse(exdata) as SyncReport
  commonLog(`${LOG_TAG} ${JSON.stringify({ ...report, account: withoutCredentials(report.account ?? {}) })}`)
  // The account may have left `syncList` by now: then no time is stamped, but the report is still
  // announced.
  const client = syncList.get(report.account?._id)
  if (client) client.account.lastSyncTime = Date.now()
  // This doesn't wait for the sending, so the event below can go out first.
  if (report.result === 1) caldavDB.pushPending()
  eventBus.emit('CALDAV_EVENT_SYNC_FINISH', report)
}

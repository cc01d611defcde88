/** Joins the calendar to the page: fills its cache, keeps that up to date, and starts the daily usage report. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import type { Feature } from '@/base/feature'
import { getISMainWindow } from '@/base/page'

/** The calendar leaves the first second after the start, and after a login, to what the user sees. */
const SETTLE_MS = 1000

const logFailure = (error: unknown) => commonLog(`[calendar] ${errorText(error)}`, 'error')

async function pullPcDataToLocal() {
  await (await import('./cache/reload')).fillCache()
  // The sync service may have uploaded a series while the program wasn't running.
  await (await import('./sync-messages')).linkToUploadedSeries()
}

async function loadFromCloud() {
  await (await import('./web/cloud-sync')).calendarCloudSync.getSyncAllData()
}

async function loadOutsideCalendars() {
  await (await import('./outside/start')).openOutsideCalendars()
}

async function startUsageReport() {
  const { getReportingTime, queryReportingTime } = await import('./reports/daily-report')
  await getReportingTime()
  await queryReportingTime()
}

export default {
  prepare() {
    if (isWeb) return
    eventBus.on([EVENT_BUS_ENUM.LOGIN, EVENT_BUS_ENUM.INIT_USERINFO], () => {
      setTimeout(() => startUsageReport().catch(logFailure), SETTLE_MS)
    })
  },

  async start() {
    // A second window would sync and send everything twice.
    if (getISMainWindow()) setTimeout(() => loadOutsideCalendars().catch(logFailure), SETTLE_MS)
    if (isWeb) return void loadFromCloud().catch(logFailure)
    setTimeout(() => pullPcDataToLocal().catch(logFailure), SETTLE_MS)
    ;(await import('./sync-messages')).followSyncService()
  },
} satisfies Feature

/** Passes on messages from other programs and windows: analytics, screen captures, and answers to the clean-up prompt. */
import { errorText } from '@/base/common/error-text'
import { sendTask, traceTask, type AnalyticsEvent } from '@/analytics/entry-points'
import { isWeb } from '@/base/common/build'
import { isJsonObject } from '@/base/common/json'
import { EVENT_BUS_ENUM, eventBus, type SettingsPageLink } from '@/base/event-bus'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { MobileDeviceManager } from '../device/device-registry'
import { addressOf } from '../device/phone-server'
import { httpClient } from '../services/http-client'
import { logFrom } from '../log'
import { cleanUpAnswered } from '../dialog/clean-up-prompt'
import { openSettingsPage } from '../dialog/settings-page'
import { receive } from './receive'

/**
 * A phone that doesn't answer within four seconds is treated like any other failed request: it is
 * logged, and not asked again.
 */
const CLOSE_TIMEOUT_MS = 4000
const CLEANING_SETTINGS: SettingsPageLink = { name: 'config.bg-cleanup-settings', key: 'backClear', pcNumber: 7 }

/**
 * The values that the sending programs put into the `type` of a report.
 */
enum REPORT_KIND {
  EVENT = 1,
  TRACE = 2,
}

const log = logFrom('ConnectionIpcRendererEventHandler', 'relays')

export function receiveRelays() {
  receive(ConnectionRendererEvent.APP_BURY_POINT, report)
  receive(ConnectionRendererEvent.QUOR_SCREEN_CAPTURE, (parameters) =>
    eventBus.emit(EVENT_BUS_ENUM.QUOR_SCREEN_CAPTURE, parameters),
  )
  receive(ConnectionRendererEvent.SEND_APP_TASK_CLOSE, tellNoticeClosed)
  receive(ConnectionRendererEvent.OPEN_CLEAR_TASK_SETTING, openCleaningSettings)
}

/**
 * The reports come from outside, so their shape is checked here at run time. Only `type` is looked
 * at; the casts below check nothing, and the other fields are passed on as they came.
 */
function report(items: unknown) {
  if (!Array.isArray(items)) return log('BURY_POINT: parameter type error')
  for (const item of items) {
    // `false` for anything but an object, so `null` matches neither kind and is logged, and the
    // loop goes on.
    const kind = isJsonObject(item) && item.type
    if (kind === REPORT_KIND.EVENT) sendTask(item as AnalyticsEvent)
    else if (kind === REPORT_KIND.TRACE) traceTask(item as AnalyticsEvent)
    else log(`BURY_POINT bad item: ${JSON.stringify(item)}`)
  }
}

/** The user doesn't want the phone's apps cleared away. */
async function tellNoticeClosed(deviceId: string) {
  // Comes before the search for the phone, so the notice is settled even if its phone has gone.
  cleanUpAnswered(deviceId)
  const phone = MobileDeviceManager.getMobileDeviceById(deviceId)
  if (!phone) return log(`[sendAppTaskClose] ${deviceId} has gone`)
  try {
    const client = await httpClient()
    const { status } = await client.get(`${addressOf(phone.device)}/app_task_close`, { timeout: CLOSE_TIMEOUT_MS })
    // Thrown only to reach the `catch` below, so a refusal by the phone is logged in the same way
    // as a failed request.
    if (status !== 200) throw new Error(`response.status is ${status}`)
  } catch (error) {
    log(`[sendAppTaskClose] catch error: ${errorText(error)}`)
  }
}

async function openCleaningSettings(deviceId: string) {
  if (isWeb) return
  cleanUpAnswered(deviceId)
  // Awaited because the page is loaded with its first opening: the event below would be lost if it
  // were sent before the page listens. `shown` is undefined if the phone has gone in the meantime.
  await openSettingsPage(CLEANING_SETTINGS, {
    isFromMirror: false,
    shown: MobileDeviceManager.getMobileDeviceById(deviceId),
  })
  eventBus.emit(EVENT_BUS_ENUM.UPDATE_CURRENT_DEVICE, deviceId)
}

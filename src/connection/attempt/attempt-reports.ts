/** Reports the connect procedure's steps and its end. The end closes the attempt's record, so the next may start. */
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { isWeb } from '@/base/common/build'
import type { ConnectStep } from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { ConnectBuryingPoint } from './attempt-record'
import { HistoryPhoneUtil } from '../device/device-history'
import { channelOf } from '../device/wifi-channels'

/**
 * Sends one analytics event for the end of a connect attempt, built from the device record and the
 * local device history. Steps gather beforehand in the shared `attempts` record through
 * `recordStep`; the function for success, failure or cancel then sends its fields through that
 * same object. In a browser, success and failure go by `reportFromBrowser` instead, which resets
 * the record and sends a smaller event.
 */
const attempts = ConnectBuryingPoint.getInstance()
const flag = (value: boolean | undefined) => (value ? '1' : '0')
/**
 * A function, not a constant, so that each report reads the history as it stands at that moment.
 */
const historyFlags = () => ({
  is_first_connect: flag(HistoryPhoneUtil.isFirstTimeConnect()),
  is_bind_phone: flag(HistoryPhoneUtil.haveAutoConnectDevice()),
})

/** Skipped once the signal is aborted: a late answer must not end up in the record of the next attempt. */
export function recordStep({ signal }: { signal?: AbortSignal }, step: ConnectStep, result: 'OK' | 'FAILED') {
  // Without a signal nothing can have been aborted, so the step is recorded.
  if (!signal?.aborted) attempts.setConnectSteps(step, result)
}

export function reportSuccess(record: DeviceRecord, versionTries: number) {
  if (isWeb) return reportFromBrowser({ connect_result: '1', succ_reason: '4' })
  const { p2Pfrequency, netWorkFrequency } = record
  void attempts.sendBuryingPoint({
    connect_result: '1',
    is_automatic: flag(record.autoConnect),
    ...historyFlags(),
    product: record.product,
    pc_device_id: '',
    phone_device_id: '',
    fail_reason: '',
    version_succ_count: String(versionTries),
    phone_wifip2: p2Pfrequency,
    phone_channel: channelOf(p2Pfrequency),
    phone_wlan: netWorkFrequency,
    phone_wlan_channel: channelOf(netWorkFrequency),
    phone_ssid: record.phone_ssid,
  })
}

/**
 * `ready` may be null, and `is_automatic` is then '0', as it is for a missing `autoConnect`. The
 * version count is sent as '-1', where a success sends its number of tries.
 */
export function reportFailure(record: DeviceRecord, ready: DeviceRecord | null) {
  if (isWeb) return reportFromBrowser({ connect_result: '0', fail_reason: '1' })
  void attempts.sendBuryingPoint({
    connect_result: '0',
    product: record.product ?? '',
    is_automatic: flag(ready?.autoConnect),
    ...historyFlags(),
    version_succ_count: '-1',
  })
}

/** The user cancelled the attempt. */
export function reportCancel() {
  void attempts.sendBuryingPoint({ connect_result: '0', is_automatic: '0', ...historyFlags() })
}

function reportFromBrowser(params: Record<string, string>) {
  // This way doesn't pass through `sendBuryingPoint`, so the record has to be reset here.
  attempts.initData()
  sendTask({
    eventId: CONNECT_DATA_ANALYTICS_SINGLE_EVENT.WEB_CONNECT_RESULT,
    params: { ...params, is_automatic: '0', ...historyFlags() },
  })
}

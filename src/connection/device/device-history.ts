/** `HistoryPhoneUtil`: the phone and the pad that were connected last, as the main process remembers them across runs. */
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { lookUp } from '@/platform/channels'
import type { Answer, Args, Lookups } from '@/platform/common/channels'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, type DeviceType } from '@/protocol/common/vocabulary'
import { logFrom } from '../log'

type Question = Extract<keyof Lookups, `history/${string}`>

/** Undefined in the web build, and when the main process can't tell. */
function ask<Q extends Question>(question: Q, ...args: Args<Lookups[Q]>): Answer<Lookups[Q]> | undefined {
  if (isWeb) return undefined
  try {
    return lookUp(question, ...args)
  } catch (error) {
    logFrom('HistoryPhoneUtil', 'getHistoryPhone')(`not found historyPhoneManager ${errorText(error)}`)
    return undefined
  }
}

/** Whether the phone's mode allows reconnecting it without the user. */
const canReconnect = ({ connectFlag }: DeviceRecord) =>
  connectFlag !== CONNECT_MODE.USB && connectFlag !== CONNECT_MODE.SCAN

export const HistoryPhoneUtil = {
  getHistoryPhone: () => ask('history/allHistoryPhones') ?? null,
  isFirstTimeConnect: () => Boolean(ask('history/isHistoryDeviceEmpty')),
  isPhoneExistInHistory: (deviceId: string, mode?: 'wlan' | 'ble') =>
    Boolean(ask('history/isPhoneExistInHistory', deviceId, mode)),
  haveAutoConnectDevice: (deviceType?: DeviceType) => Boolean(ask('history/haveAutoConnectDevice', deviceType)),

  getAutoConnectDevice(deviceType?: DeviceType): DeviceRecord | null {
    const record = ask('history/lastConnectDevice', deviceType)
    return record?.autoConnect === true && canReconnect(record) ? record : null
  },

  getLastConnectDevice: (deviceType?: DeviceType) => ask('history/lastConnectDevice', deviceType) ?? null,

  getLastConnectSuccDevice(): DeviceRecord | null {
    const type = ask('history/lastConnectDeviceType')
    return type ? HistoryPhoneUtil.getLastConnectDevice(type) : null
  },

  /** With the flag, the type of the last connection stays as it was. */
  setLastConnectDevice(record: DeviceRecord, keepsType = false) {
    ask('history/setLastConnectDevice', record, keepsType)
  },
}

/**
 * Passes the connect service's device lists on to the main window's page. They can come thousands of times a second, and
 * each replaces the one before it: the page gets the first at once, and then the latest of every short while.
 */
import { isJsonObject } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { openMainWindow } from '@/base/main/main-window'
import type { FoundDevice } from '@/protocol/common/device-record'
import { ConnectionRendererEvent, PRE_CONNECT_SUBSCRIBE_EVENT } from '@/protocol/common/page-channels'
import { thePage } from './the-page'

type ListChannel =
  | ConnectionRendererEvent.BLE_DEVICES_UPDATE
  | ConnectionRendererEvent.WLAN_DEVICES_UPDATE
  | PRE_CONNECT_SUBSCRIBE_EVENT.RH2RF_PUSH_GATT_CLIENT_LIST

const PAUSE_MS = 50

/** The channels that are being throttled, each with the latest list that arrived meanwhile. */
const pausing = new Map<ListChannel, FoundDevice[] | undefined>()

export function pushDevices(channel: ListChannel, body: string) {
  const list: unknown = JSON.parse(body)
  const devices = Array.isArray(list) ? list.filter(isJsonObject) : []
  const page = thePage()
  if (pausing.has(channel)) return void pausing.set(channel, devices)
  page.send(channel, { devices })
  pause(channel)
}

function pause(channel: ListChannel) {
  pausing.set(channel, undefined)
  setTimeout(() => {
    const devices = pausing.get(channel)
    pausing.delete(channel)
    if (!devices) return
    try {
      openMainWindow()?.page.send(channel, { devices })
    } catch (error) {
      // The sender has already been answered. A list that parsed may still be too deeply nested to serialise.
      commonLog(`[device-lists] ${channel} err: ${error}`)
    }
    pause(channel)
  }, PAUSE_MS).unref()
}

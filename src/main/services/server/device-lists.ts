/**
 * Passes the connect service's device lists on to the main window's page. They can come thousands of times a second, and
 * each replaces the one before it: the page gets the first at once, and then the latest of every short while.
 */
import { isJsonObject } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import type { FoundDevice } from '@/protocol/common/device-record'
import { ConnectionRendererEvent, PRE_CONNECT_SUBSCRIBE_EVENT } from '@/protocol/common/page-channels'
import { mainPage } from '../main-window'
import { thePage } from './the-page'

type ListChannel =
  | ConnectionRendererEvent.BLE_DEVICES_UPDATE
  | ConnectionRendererEvent.WLAN_DEVICES_UPDATE
  | PRE_CONNECT_SUBSCRIBE_EVENT.RH2RF_PUSH_GATT_CLIENT_LIST

const PAUSE_MS = 50

/** Channels in their pause, with the list that came during it. */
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
      mainPage()?.send(channel, { devices })
    } catch (error) {
      // Its sender has long been answered. Some lists can be read, but are too deep to be written again.
      commonLog(`[device-lists] ${channel} err: ${error}`)
    }
    pause(channel)
  }, PAUSE_MS).unref()
}

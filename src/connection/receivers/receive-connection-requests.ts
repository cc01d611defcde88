/**
 * Subscribes the main window's page to all messages about devices and connections. Called once, at the page's start.
 * Packets of helper programs come on a channel of their own; see `helper-programs/`.
 */
import { serveExampleProgram } from './example-program'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { receiveAttachedDevices } from './attached-devices'
import { receiveBringUpPrompts } from './bring-up-prompts'
import { receivePhoneRequests } from './phone-requests'
import { receive } from './receive'
import { receiveRelays } from './relays'
import { receiveStatusAndLists } from './status-and-lists'
import { receiveUsbRequests } from './usb-requests'

/** Channels that other versions of the local programs send. They are only logged. */
const UNUSED = [
  ConnectionRendererEvent.SHOW_SWITCH_DEVICES_MODAL,
  ConnectionRendererEvent.SHOW_QRCODE_SCAN,
  ConnectionRendererEvent.SHOW_PHONE_SCAN,
  ConnectionRendererEvent.SHOW_BLE_SCAN,
  ConnectionRendererEvent.SHOW_WLAN_SCAN,
] as const

export function receiveConnectionRequests() {
  serveExampleProgram()
  receiveAttachedDevices()
  receiveUsbRequests()
  receivePhoneRequests()
  receiveStatusAndLists()
  receiveBringUpPrompts()
  receiveRelays()
  for (const channel of UNUSED) receive(channel, () => {})
}

/** Questions about an attached USB device, which the main process answers through adb. */
import { isWeb } from '@/base/common/build'
import { once, send } from '@/platform/channels'
import { ConnectionMainEvent, usbReplyChannel } from '@/protocol/common/main-channels'

/** Whether the phone's lock screen shows. */
export function hasScreenLocked(serial: string): Promise<boolean> {
  if (isWeb) return Promise.resolve(false)
  return new Promise((resolve) => {
    const question = { name: 'HAS_SCREEN_LOCKED', params: serial } as const
    once(usbReplyChannel(question), resolve)
    send(ConnectionMainEvent.CONNECT_USB_CALLBACK, question)
  })
}

/** The phone's Bluetooth address; empty when adb doesn't find it. */
export async function getBluetoothAddressByADB(serial: string): Promise<string> {
  if (isWeb) return 'error'
  const output = await new Promise<Uint8Array | string>((resolve) => {
    const question = { name: 'GET_BLUETOOTH_ADDRESS', params: serial } as const
    once(usbReplyChannel(question), resolve)
    send(ConnectionMainEvent.CONNECT_USB_CALLBACK_GET_BLUETOOTH_ADDRESS, question)
  })
  const text = readText(output)
  return text.includes('address:') ? text.replace('address:', '').trim() : ''
}

/** Whether the phone has this address in its WLAN. */
export async function isTheGivenIpTheSameWithADB(serial: string, ip: string): Promise<boolean | 'error'> {
  if (isWeb) return 'error'
  const output = await new Promise<Uint8Array | string>((resolve) => {
    const question = { name: 'GET_IP_ADDRESS', params: serial } as const
    once(usbReplyChannel(question), resolve)
    send(ConnectionMainEvent.CONNECT_USB_CALLBACK_GET_IP_ADDRESS, question)
  })
  // Compare whole addresses: 192.168.1.2 must not match 192.168.1.23.
  return (
    readText(output)
      .match(/[\d.]+/g)
      ?.includes(ip) ?? false
  )
}

const readText = (output: Uint8Array | string) =>
  typeof output === 'string' ? output : new TextDecoder().decode(output)

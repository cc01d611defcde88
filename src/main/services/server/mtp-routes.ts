/** Routes that the local MTP service calls: what it knows of phones that were plugged in. */
import { raiseMainWindow } from '@/base/main/main-window'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { readFrameRaw, readFrameSplit } from '@/protocol/common/local-framing'
import { ConnectionRendererEvent, USB_CONNECT_SUBSCRIBE_EVENT } from '@/protocol/common/page-channels'
import { done, type HttpHandler } from './reply'
import { logRequest } from './request-log'
import { tellPage } from './the-page'

type Device = AdbDeviceEntry & { deviceModel?: string }

/** The device is a JSON string inside the message. */
function readMessage(route: string, body: string): { event: string; device: Device } {
  const { event, args } = parseFrame(body)
  const device = JSON.parse(args)
  logRequest(`[RequestHandlers][${route}]  event: ${event}, device: ${JSON.stringify(device)}`)
  return { event, device }
}

/** The page keeps these devices in lists, and can neither connect nor remove one that has no id. */
function readAttached(route: string, body: string) {
  const message = readMessage(route, body)
  if (typeof message.device?.id !== 'string') throw new Error('a device without an id')
  return message
}

/** The payload ends at a second "#", unless that belongs to the device's name. */
function parseFrame(body: string): { event: string; args: string } {
  try {
    return JSON.parse(readFrameSplit(body))
  } catch {
    return JSON.parse(readFrameRaw(body))
  }
}

const isPad = (model = '') => /pad|tbx/i.test(model)

export const mtpRoutes = {
  usbConnectToPhone({ paramsStr }) {
    const { event, device } = readAttached('usbConnectToPhone', paramsStr)
    if (event === 'UsbConnectToPhone') raiseMainWindow()
    tellPage(ConnectionRendererEvent.USB_CONNECT_TO_PHONE, device)
    return done()
  },

  isUsbReConnectToPhone({ paramsStr }) {
    const { event, device } = readAttached('isUsbReConnectToPhone', paramsStr)
    if (event === 'UsbReConnectToPhone') raiseMainWindow()
    tellPage(ConnectionRendererEvent.UPDATE_USB_DEVICE_LIST, device)
    return done()
  },

  findUsbDevice({ paramsStr }) {
    const { event, device } = readMessage('findUsbDevice', paramsStr)
    if (event === 'findUsbDevice') raiseMainWindow()
    tellPage(ConnectionRendererEvent.SHOW_CONNECTING_DIALOG, device.deviceModel ?? '')
    return done()
  },

  discoverMtpDevice({ paramsStr }) {
    const { device } = readAttached('discoverMtpDevice', paramsStr)
    const type = isPad(device.model) ? 'pad' : 'phone'
    tellPage(USB_CONNECT_SUBSCRIBE_EVENT.PUSH_USB_PRE_CONNECT_LIST_EVENT, { ...device, type })
    return done()
  },

  removeMtpDevice({ paramsStr }) {
    const { device } = readAttached('removeMtpDevice', paramsStr)
    tellPage(USB_CONNECT_SUBSCRIBE_EVENT.REMOVE_USB_PRE_CONNECT_LIST_EVENT, { ...device })
    return done()
  },
} satisfies Record<string, HttpHandler>

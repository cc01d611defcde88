import { beforeEach, expect, test, vi } from 'vitest'
import type { AppWindow } from '@/platform/main/windows'
import { readSecondStart, readSwitches } from './command-line'
import { doConnectionRequest, storeConnectionRequest } from './connection-request'

const send = vi.fn()
const page = { documentId: 1, send }

beforeEach(() => {
  vi.useFakeTimers()
  send.mockClear()
  globalThis.__mainWindow = { isDestroyed: () => false, show() {}, page } as unknown as AppWindow
})

/** What the page has been told since the last question. */
function told() {
  vi.runAllTimers()
  return send.mock.calls.splice(0)
}

test('each start has its phone connected once, as soon as there is a page that can do it', () => {
  storeConnectionRequest(readSwitches(['--h=192.168.1.7', '--usb', '--m=BLE', '--a=false']))
  doConnectionRequest(true)
  expect(told()).toEqual([['ON_USB_CONNECT_REQEUST', '192.168.1.7']])
  doConnectionRequest(true)
  expect(told()).toEqual([])

  page.documentId++
  storeConnectionRequest(readSecondStart(['--h=192.168.1.8', '--n=T1', '--seq=4']))
  doConnectionRequest(false)
  storeConnectionRequest(readSecondStart(['myapp://open']))
  doConnectionRequest(false)
  expect(told()).toEqual([])
  doConnectionRequest(true)
  const phone = { hostnameFromService: '192.168.1.8', nameFromService: 'T1', connSeq: 4 }
  // Values that only the first start can set are kept.
  const kept = { connectFlag: 'BLE', isAutoConnect: true }
  expect(told()).toEqual([['ON_CONNECT_REQEUST', expect.objectContaining({ ...phone, ...kept })]])

  storeConnectionRequest(readSecondStart(['--h=192.168.1.9']))
  doConnectionRequest(false)
  expect(told()).toEqual([['ON_CONNECT_REQEUST', expect.objectContaining({ connSeq: -1 })]])
})

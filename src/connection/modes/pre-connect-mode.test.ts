// @vitest-environment node
import { afterEach, beforeEach, expect, test } from 'vitest'
import { PRE_CONNECT_SUBSCRIBE_EVENT } from '@/protocol/common/page-channels'
import { receiveStatusAndLists } from '../receivers/status-and-lists'
import { PreConnectMode } from './pre-connect-mode'
import { startGround, tellPage, type Ground } from '../testing/ground'

let ground: Ground
beforeEach(async () => {
  ground = await startGround()
})
afterEach(() => ground.close())

test("a scan's answer does not undo a list that was pushed while it was on its way", async () => {
  receiveStatusAndLists()
  const mode = PreConnectMode.getInstance()
  const devices = [{ id: 'new', isConnected: true }]
  // Not awaited, so the scan has noted the last pushed list but still waits for its answer when
  // the push arrives. The changed list then makes it return the pushed devices.
  const overtaken = mode.rescanDeviceList()
  tellPage(PRE_CONNECT_SUBSCRIBE_EVENT.RH2RF_PUSH_GATT_CLIENT_LIST, { devices })
  expect((await overtaken)?.data).toEqual(devices)
  // No push comes during this scan, so the service's own empty list is returned.
  expect((await mode.rescanDeviceList())?.data, 'a later scan').toEqual([])
})

import { beforeEach, expect, test, vi } from 'vitest'
import { Storage } from '@/base/common/storage'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { useCommonStore } from '@/state/common-store'
import { ExampleServer } from './example-server'
import { APPPublicEvent } from './external-application-server'

const asked = vi.fn()
const server = ExampleServer.getInstance({
  connectDevice: (request) => asked('account', request),
  doBleConnect: (request) => asked('ble', request),
  disconnect: (deviceType) => asked('disconnect', deviceType),
})

beforeEach(() => {
  asked.mockReset()
  Object.assign(useCommonStore(), {
    preConnectDevices: [{ id: 7 }],
    bleDevices: [{ id: 'near' }],
    currentShowDeviceList: [
      { connectionId: 'a', device: { bleId: 'phone' } },
      { connectionId: 'b', device: { device_id: '', wlan: { deviceId: 'pad' } } },
    ],
  })
})

test.each<[procedure: string, payload: string, answer: object, ...action: unknown[]]>([
  ['os_Connect', '7', { code: 0 }, 'account', { device: { id: 7 }, isSilenceConnect: false, autoConnect: false }],
  ['os_Connect', 'near', { code: -1 }],
  ['ble_connectDevice', 'near', { code: 0 }, 'ble', { device: { id: 'near' } }],
  ['ble_queryDevices', '', [{ id: 'near' }]],
  ['os_Disconnect', 'pad', { msg: 'success' }, 'disconnect', 'pad'],
  ['os_GetConnectionStatus', 'phone', { status: true }],
  ['os_GetConnectionStatus', 'pad', { status: true }],
  ['os_GetConnectionStatus', '', { status: false }],
])('an outside program calls %s with %j', async (procedure, payload, answer, ...action) => {
  expect(await server.callbackRPC(procedure, payload)).toMatchObject(answer)
  expect(asked.mock.calls.flat()).toEqual(action)
})

test('the program hears of a login, and gets no credentials', () => {
  const send = vi.spyOn(server, 'sendMsg').mockReturnValue()
  Storage.setItem('userInfo', { token: 'secret' })
  server.emit(APPPublicEvent.APP_CONNECTED)
  eventBus.emit(EVENT_BUS_ENUM.LOGIN)
  expect(send.mock.calls).toEqual([['system:login', {}]])
})

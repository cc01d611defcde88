import { afterEach, expect, test, vi } from 'vitest'
import { connectDevice, hub, RELAY } from '../testing/hub'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { DeviceTypes, typeOf, type Layout } from './layout'
import { arrangeDevices, closeCoordinationState, coordinationPositionInit } from './layout-changes'
import { KMCSValidResCode as CODE } from './layout-rules'
import { KMCS } from './layout-store'

const { PHONE, PAD } = DeviceType
const TYPES = { pc: DeviceTypes.PC, phone: DeviceTypes.PHONE, pad: DeviceTypes.PAD }

vi.useFakeTimers()
afterEach(hub.reset)

/** "pc:0 phone:1/2 -pad:2" holds each entry's type, `x` and, if it differs, `typePosition`; a minus marks it offline. */
const layoutOf = (text: string): Layout =>
  [...text.matchAll(/(-?)(\w+):(\d)(?:\/(\d))?/g)].map(([, minus, type, x, place = x]) => ({
    ...KMCS.createdPCdata(),
    ...(type !== 'pc' && { deviceId: `app-${type}` }),
    deviceType: TYPES[type as keyof typeof TYPES],
    isAwcEnable: !minus,
    x: Number(x),
    typePosition: Number(place),
  }))

const textOf = (layout: unknown) =>
  (layout as Layout)
    .map((entry) => {
      const place = entry.typePosition === entry.x ? '' : `/${entry.typePosition}`
      return `${entry.isAwcEnable ? '' : '-'}${typeOf(entry)}:${entry.x}${place}`
    })
    .join(' ')

const stored = () => textOf(KMCS.getData())
const coordinate = (type: DeviceType) => connectDevice(type, { cooperationSwitchState: true })

async function sent() {
  await vi.advanceTimersByTimeAsync(0)
  return hub.told('on_position_info_changed').map(textOf)
}

test.each([
  ['', true, CODE.NOT_DATA],
  ['phone:0 pad:0', true, CODE.PC_DATA_ERR_CODE],
  ['pc:1 phone:2', true, CODE.SUCC_CODE],
  ['pc:0 phone:2', true, CODE.X_ERR_CODE],
  ['pc:0 phone:0', true, CODE.X_ERR_CODE],
  ['pc:3', true, CODE.X_ERR_CODE],
  ['pc:0 pc:1', true, CODE.DT_ERR_CODE],
  ['pc:0 -phone:1 -pad:1', true, CODE.TP_ERR_CODE],
  ['pc:0 -phone:1 -pad:1', false, CODE.SUCC_CODE],
  ['pc:0 phone:1', false, CODE.KM_ENABLE_ERR_CODE],
])('"%s", with type positions %s, is judged %i', (layout, checksTypePositions, code) => {
  expect(KMCS.kmcsIsValid(checksTypePositions, layoutOf(layout))).toBe(code)
})

test.each([
  [JSON.stringify(layoutOf('phone:0 pc:1')), '-phone:0 pc:1'],
  [JSON.stringify([{ ...layoutOf('pc:1')[0], deviceId: 'other' }]), 'pc:0'],
  ...['{broken', '{}', '[null]', '[{}]', '7'].map((damaged) => [damaged, 'pc:0']),
])('a start keeps the places of its own layout only (%#)', (text, layout) => {
  localStorage.setItem('KeyboardMouseCoordination', text!)
  KMCS.initKMCSData()
  expect(stored()).toBe(layout)
})

test.each([
  ['is new', 'pc:0 -pad:1', 'pc:0 -pad:1 phone:1/2', ['pc:0 phone:1/2'], true],
  ['was there before', 'pc:0/1 -phone:0', 'pc:1 phone:0', ['phone:0 pc:1'], false],
  ['is online already', 'pc:0 phone:1', 'pc:0 phone:1', [], false],
  ['finds an invalid layout', 'pad:0', 'pc:0 phone:1', ['pc:0 phone:1'], false],
])('a phone that %s begins to coordinate', async (_case, before, after, toRelay, isNew) => {
  KMCS.setData(layoutOf(before))
  coordinate(PHONE)
  const newcomer = coordinationPositionInit(PHONE)
  expect([stored(), await sent(), Boolean(newcomer)]).toEqual([after, toRelay, isNew])
})

test('the second of two phones gets the place of its type, though it is not the first', async () => {
  KMCS.setData(layoutOf('pc:0 -phone:1'))
  connectDevice(PHONE)
  const second = { mobileDeviceId: 'second', appMobileDeviceId: 'app-second', cooperationSwitchState: true }
  connectDevice(PHONE, second)
  coordinationPositionInit(PHONE)
  expect(await sent()).toEqual(['pc:0 phone:1'])
  expect(KMCS.getData()![1]!.deviceId).toBe('app-second')
})

test('a device that stops leaves no gap, and keeps its place for later', () => {
  KMCS.setData(layoutOf('pc:0 phone:1 pad:2'))
  closeCoordinationState(PHONE)
  expect(stored()).toBe('pc:0 pad:1/2 -phone:1')
})

test.each([
  ['pad:0 pc:1 phone:2', 'pad:0 pc:1 phone:2', true],
  ['phone:0 pc:1', 'phone:0/1 pc:1/0 -pad:2', false],
  ['pc:0 phone:1 -pad:2', 'pc:0 phone:1 -pad:2', false],
  ['phone:0', 'pc:0 phone:1 pad:2', true],
])('the relay reports "%s"', (report, layout, isPadOn) => {
  KMCS.setData(layoutOf('pc:0 phone:1 pad:2'))
  for (const type of [PHONE, PAD]) coordinationPositionInit(coordinate(type).device.deviceType!)
  hub.say(RELAY, 'on_position_info_changed', [null])
  hub.say(RELAY, 'on_position_info_changed', layoutOf(report))
  expect([stored(), useCommonStore().currentShowPad?.cooperationSwitchState]).toEqual([layout, isPadOn])
})

test.each([
  ['pc:0 phone:1 -pad:2', ['phone', 'pc']],
  ['pc:0 phone:2', undefined],
])('arranging the tiles of "%s" stores and sends the online devices', async (before, order) => {
  KMCS.setData(layoutOf(before))
  coordinate(PHONE)
  expect(arrangeDevices(['pad', 'phone', 'pc'])).toEqual(order)
  expect([stored(), await sent()]).toEqual(['pc:1 phone:0', ['pc:1 phone:0']])
})

test('entries that came without their places get them from their order, and their types are found', () => {
  const layout = layoutOf('pc:1 -phone:0')
  Object.assign(layout[1]!, { x: undefined, typePosition: undefined })
  KMCS.init_TypePosition(layout)
  KMCS.setData(layout)
  expect([stored(), KMCS.haveType(PHONE), KMCS.haveType(PAD)]).toEqual(['pc:1/0 -phone:1', true, false])
})

/*
 * Checks how a connect attempt is recorded, closed and reported. The tests drive the shared record
 * through its setters, then read the params that reach the mocked `sendTask`. Adapter facts come
 * from a stub and the system status always fails, so reports must go out without it. The record
 * outlives each test, so each begins with `initData`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Storage } from '@/base/common/storage'
import { CONNECT_STEPS } from '@/protocol/common/connect-steps'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from './attempt-record'
import { ConnectionStrategy } from '../modes/connection-strategy'

/**
 * `vi.mock` is moved above the imports, so the function it uses must be hoisted as well.
 */
const sent = vi.hoisted(() => vi.fn())
vi.mock('@/analytics/entry-points', () => ({ sendTask: sent }))

const record = ConnectBuryingPoint.getInstance()
const adapters = { isVPNOpened: false, isBleOpened: true, isWlanAvaliable: true, wlanChannel: 36 }
beforeEach(() => {
  sent.mockClear()
  const strategy = ConnectionStrategy.getInstance()
  vi.spyOn(strategy, 'checkBleWlanModule').mockResolvedValue({ ...strategy.moduleStatus, ...adapters })
  vi.spyOn(strategy, 'getSystemStatus').mockRejectedValue(new Error('No connect service'))
})

const report = () => sent.mock.calls[0]![0].params

test('reports an attempt once, with its steps in the letter of its type', async () => {
  // Dropped, because no connect type is set yet.
  record.setConnectSteps(CONNECT_STEPS.PING_IP)
  record.initData()
  record.setConnectType(CONNECT_MODE.USB)
  record.setConnectSteps(CONNECT_STEPS.PING_IP, 'OK')
  record.setConnectSteps(CONNECT_STEPS.GET_VERSION, 'FAILED')
  // The double underscore yields an empty piece, which must not become a step.
  record.setConnectSteps('WCA:0__WSR:-1')
  // Not awaited: the type must be cleared before the first asynchronous step, so the second call
  // finds no attempt.
  const first = record.sendBuryingPoint({ connect_result: '1', phone_wifip2: 5745 })
  expect(record.getConnectType()).toBe('')
  await Promise.all([first, record.sendBuryingPoint({ connect_result: '1' })])

  expect(sent).toHaveBeenCalledOnce()
  expect(report()).toMatchObject({
    connection_type: 'ADB',
    connect_result: '1',
    connection_steps: 'UPI:0_UVC:-1_UWCA:0_UWSR:-1',
    fail_reason: 'UWSR:-1',
    pc_wifi: 5180,
    current_scene: 'MCC',
    firewall: '',
  })
  expect(report().duration).toMatch(/^\d+$/)
})

test('an attempt ends even when its report can not be made', async () => {
  record.initData()
  record.setConnectType(CONNECT_MODE.USB)
  // Makes building the report throw, after the attempt has been cleared.
  vi.spyOn(Storage, 'getItem').mockImplementationOnce(() => {
    throw new Error('no answer')
  })
  await expect(record.sendBuryingPoint({ connect_result: '1' })).rejects.toThrow('no answer')
  expect(record.getConnectType()).toBe('')
})

// A step listed as no failure turns the result '0' into '-1'; `WPR:-1` is not listed, so '0'
// stays.
test.each([
  ['a phone that must be upgraded', 'UP:0', '-1'],
  ['a phone that rejected', 'WPR:-3', '-1'],
  ['a phone that stayed away', 'WPR:-1', '0'],
])('an attempt with %s', async (_, steps, result) => {
  record.initData()
  record.setConnectType(CONNECT_MODE.WLAN)
  record.setConnectSteps(steps)
  await record.sendBuryingPoint({ connect_result: '0' })
  expect(report()).toMatchObject({ connect_result: result, connection_type: 'WLAN', duration: '' })
})

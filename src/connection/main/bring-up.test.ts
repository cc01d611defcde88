import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ConnectStep } from '@/protocol/common/connect-steps'
import { ConnectionRendererEvent as Told } from '@/protocol/common/page-channels'
import type { StandInPhone } from '../../../stand-ins/phone'
import { normalBehaviour, type PhoneBehaviour } from '../../../stand-ins/phone/state'
import { startConnect } from './bring-up'
import { request, TestCables } from '../testing/main/cables'
import { VERSION_TIMES } from './version-check'

let cables: TestCables
let phone: StandInPhone

beforeAll(async () => {
  cables = await TestCables.lay()
  phone = await cables.phone('A')
  await phone.plugIn(cables.server.port)
  await vi.waitFor(() => expect(cables.listed()).toHaveLength(1))
})
beforeEach(() => void (cables.told.length = 0))
afterEach(() => Object.assign(phone.behaviour, structuredClone(normalBehaviour)))
afterAll(() => cables.clear())

/** The reports so far: steps as code and result, others by their channel. */
const told = () =>
  cables.told
    .map(([channel, step, result]) =>
      channel === Told.CONNECT_BURIED_POINT ? `${(step as ConnectStep).code} ${result}` : channel,
    )
    .join(', ')

const DEVICE = { id: 'A', type: 'phone' }
const bringUp = () => startConnect(cables.manager, request(DEVICE))

test.each<[string, Partial<PhoneBehaviour>, failure: object, told: string]>([
  ['isn’t installed', { companionInstalled: false }, { message: 'NO_BROLANE' }, 'IN FAILED'],
  [
    'won’t start',
    { activityError: 'Activity not started' },
    { message: 'Activity not started' },
    'IN OK, SA FAILED, USB_STARTACTIVITY_FAILED',
  ],
  [
    'has no service yet',
    { serviceError: 'Not found; no service started.' },
    { code: 'SS', message: 'Not found; no service started.' },
    'IN OK, SA OK, SS FAILED, NEED_UNLOCK_ACTION',
  ],
  [
    'is locked',
    { versionAnswer: '0007' },
    { message: 'NEED_UNLOCK' },
    'IN OK, SA OK, SS OK, SF OK, NEED_UNLOCK_ACTION, LS OK',
  ],
  [
    'asks for authorisation',
    { versionAnswer: '0009' },
    { message: 'PHONE_NEED_TO_AUTHORIZE' },
    'IN OK, SA OK, SS OK, SF OK, PHONE_NEED_TO_AUTHORIZE',
  ],
  ['was declined', { versionAnswer: '0010' }, { message: 'USER_CACEL_AUTH' }, 'IN OK, SA OK, SS OK, SF OK'],
  ['is busy', { versionAnswer: '0006' }, { message: 'brolane is woring' }, 'IN OK, SA OK, SS OK, SF OK'],
  [
    'answers with an error',
    { status: { '/version': 500 } },
    { message: 'VERSION_CATCH_ERROR' },
    'IN OK, SA OK, SS OK, SF OK, VC FAILED',
  ],
])('the companion app %s', async (_what, behaviour, failure, expected) => {
  Object.assign(phone.behaviour, behaviour)
  await expect(bringUp()).rejects.toMatchObject(failure)
  expect(told()).toBe(expected)
})

test.each<[string, Partial<PhoneBehaviour>]>([
  ['says something unknown', { versionAnswer: '0099' }],
  ['is silent', { silent: true }],
])('a companion app that %s is given up after a while', async (_what, behaviour) => {
  const usual = { ...VERSION_TIMES }
  Object.assign(VERSION_TIMES, { request: 150, wholeStep: 200 })
  onTestFinished(() => void Object.assign(VERSION_TIMES, usual))
  Object.assign(phone.behaviour, behaviour)
  await expect(bringUp()).rejects.toThrow('VERSION_CATCH_ERROR')
  expect(told()).toBe('IN OK, SA OK, SS OK, SF OK, VC FAILED')
})

test('a service that must be in the foreground is started there', async () => {
  phone.behaviour.needsForeground = true
  await bringUp()
  expect(phone.portal).toMatchObject({ foreground: 1 })
  expect(told()).toBe('IN OK, SA OK, SS OK, SF OK, PHONE_VER_CODE, VC OK')
})

test('an old companion app can be upgraded through the forwarded port', async () => {
  phone.facts.appVersion = 20028
  await expect(bringUp()).rejects.toThrow('NEED_UPDATE')
  expect(cables.told).toContainEqual([Told.NEED_UPDATE_BROLANE_ACTION, DEVICE, cables.firstPort, ['tessfin.apk']])
  expect(told()).toMatch(/NEED_UPDATE_BROLANE_ACTION, UP OK$/)
})

test('a phone that has left makes adb start anew', async () => {
  const other = startConnect(cables.manager, request({ ...DEVICE, id: 'gone' }))
  const waiting = bringUp()
  await expect(other).rejects.toThrow(/not found'$/)
  // The restart drops the jobs that wait behind the failed one, and rejects them.
  await expect(waiting).rejects.toThrow('adb restarted')
  expect(told()).toBe('NEED_UNLOCK_ACTION, UPDATE_DEVICE_LIST')
  await vi.waitFor(() => expect(cables.listed()).toHaveLength(1))
})

// @vitest-environment node
/** A device that was connected comes back by itself, whatever took it away, unless somebody wanted it to go. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { Storage } from '@/base/common/storage'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import type { StandInPhone } from '../../../stand-ins/phone'
import { ConnectionModal } from '../dialog/connection-modal'
import { HistoryPhoneUtil } from '../device/device-history'
import { MobileDeviceManager } from '../device/device-registry'
import { reconnectedPhoneToUsb } from '../receivers/switch-to-usb'
import { AutoConnectManager } from './auto-connect-manager'
import { ConnectionStrategy } from './connection-strategy'
import { PreConnectMode } from './pre-connect-mode'
import { bringDevicesBack, RETURNING_TIMES } from './returning'
import { shownPage, startGround, type Ground } from '../testing/ground'
import { LocalNetWorkMode } from './wlan-mode'

const manager = AutoConnectManager.getInstance()
/**
 * The openid is the one signIn sends, so a phone with these facts belongs to the signed-in
 * account.
 */
const ofAnn = { openid: 'ann', quorAccount: 'ann@mail.example' }

let ground: Ground
let phone: StandInPhone
let stopWatching: () => void
let stopReturning: () => void
// Undoes what single tests leave behind: one stores a cable connection under connectFlag, another
// turns automatic connection off for phones. The listeners must be in place before a test signs
// in, or the first device list and an early break would go unnoticed.
beforeEach(async () => {
  ground = await startGround()
  phone = ground.phones[0]!
  Object.assign(phone.facts.baseInfo, ofAnn)
  Storage.removeItem('connectFlag')
  for (const type of [DeviceType.PHONE, DeviceType.PAD] as const) manager.setStartAutoConnectOnBoot(true, type)
  stopReturning = bringDevicesBack()
  // As the connection dialog's host does.
  stopWatching = watch(
    () => useCommonStore().preConnectDevices,
    (now, before) => {
      // A list that only shrinks starts nothing. The flow is not awaited, because a watcher has
      // nobody to hand its result to.
      const added = manager.checkPreConnectedDevices(now, before)
      if (added.length) void manager.startAutoConnectFlowOnBoot(manager.sortDeviceTypes(added))
    },
    { flush: 'sync' },
  )
})
// The order matters: with the watcher and the listeners stopped first, neither emptying the list
// nor closing the ground can start another connection that would reach into the next test.
afterEach(() => {
  stopWatching()
  stopReturning()
  useCommonStore().preConnectDevices = []
  ground.close()
})

const signIn = () =>
  ConnectionStrategy.getInstance().sendUserInfoToConnectServer({ openId: 'ann', token: 't', phone: '', storageDir: '' })
const addresses = () => MobileDeviceManager.getAllDevices().map(({ device }) => device.ip)
/**
 * The order of the addresses counts. Without arguments it waits until no device is connected.
 */
const untilConnected = (...expected: string[]) => vi.waitFor(() => expect(addresses()).toEqual(expected))

/** The device may be back at once. */
async function untilGone(takeAway: () => unknown) {
  // Remembers the device object itself, not its address. A device that is back already may have
  // the same address, but it is another object, so the break is still noticed.
  const [before] = MobileDeviceManager.getAllDevices()
  await takeAway()
  await vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).not.toContain(before))
}

test('comes at the start, silently', async () => {
  await signIn()
  await untilConnected('127.0.0.1')
  expect(shownPage()).toBeUndefined()
  expect(ground.service.requests.find(({ event }) => event === 'preconnect_connect')).toEqual({
    event: 'preconnect_connect',
    app: 'halvorn',
    args: ['61314232', 'FARAWAYWLAN', '1'],
    port: 2,
  })
})

test('comes once it is unlocked, and beside a tablet that was locked as well', async () => {
  const pad = await ground.addPhone({ facts: { deviceType: 'pad' } })
  Object.assign(pad.facts.baseInfo, ofAnn)
  for (const { behaviour } of ground.phones) behaviour.versionAnswer = '0007'
  await signIn()
  const isTried = ({ requests }: StandInPhone) => requests.some(({ path }) => path === '/version')
  // Both must have been turned away while locked before the answer changes. Otherwise this could
  // pass as a plain connection at the start, without any waiting for an unlocked screen.
  await vi.waitFor(() => expect(ground.phones.every(isTried)).toBe(true))
  for (const { behaviour } of ground.phones) behaviour.versionAnswer = '0000'
  await untilConnected('127.0.0.1', '127.0.0.2')
  expect(shownPage()).toBeUndefined()
})

test('comes after the device that is just being connected', async () => {
  const pad = await ground.addPhone({ facts: { deviceType: 'pad' } })
  Object.assign(pad.facts.baseInfo, ofAnn)
  // Slow answers keep the phone's attempt open long enough for the tablet to join the network in
  // the middle of it.
  phone.behaviour.delay = 100
  pad.leaveNetwork()
  await signIn()
  // The first request shows that the phone's attempt is running, so the tablet's arrival falls
  // into it and has to wait its turn.
  await vi.waitFor(() => expect(phone.requests).not.toEqual([]))
  await pad.joinNetwork()
  await untilConnected('127.0.0.1', '127.0.0.2')
})

/**
 * Each entry holds the end of the test's name, the way the device goes away, and the address at
 * which it must be found afterwards.
 */
const absences: [string, () => unknown, string][] = [
  ['its connection broke', () => phone.drop(), '127.0.0.1'],
  [
    'the computer slept',
    async () => {
      phone.behaviour.silent = true
      // Emptied after the phone has fallen silent, so the '/test' request awaited next is one that
      // gets no answer.
      phone.requests.length = 0
      await vi.waitFor(() => expect(phone.requests.map(({ path }) => path)).toContain('/test'))
      phone.behaviour.silent = false
    },
    '127.0.0.1',
  ],
  ['it has changed its address', () => phone.moveTo('127.0.0.5'), '127.0.0.5'],
  [
    'it was away for a while',
    async () => {
      await phone.close()
      // Not awaited, so that the test sees the device gone first and the phone turns up again
      // during the search.
      setTimeout(() => void phone.joinNetwork(), 250)
    },
    '127.0.0.1',
  ],
  [
    'it left on its way to the cable',
    async () => {
      const [connected] = MobileDeviceManager.getAllDevices()
      const moving = reconnectedPhoneToUsb(connected!, { id: 'T1', type: 'phone', brand: 'quor', ip: '127.0.0.9' })
      // Once the network connection has ended, the phone is closed while the move is still going
      // on. It is then lost between its two connections, and has to be found in the network again.
      await connected!.ended
      await phone.close()
      await moving
      await phone.joinNetwork()
    },
    '127.0.0.1',
  ],
]

test.each(absences)('comes back after %s', async (_, takeAway, address) => {
  await signIn()
  await untilConnected('127.0.0.1')
  await untilGone(takeAway)
  await untilConnected(address)
})

test('both of two phones come back, and a third device stays away', async () => {
  await signIn()
  await untilConnected('127.0.0.1')
  const second = await ground.addPhone({ facts: { mobileDeviceId: 'second' } })
  // Needs a Bluetooth id of its own: absences and tallies are kept by that id, and two phones
  // sharing one would be taken for a single device.
  Object.assign(second.facts.baseInfo, { ...ofAnn, phoneBleId: 'zzzz' })
  const listed = () => useCommonStore().preConnectDevices
  await vi.waitFor(() => expect(listed()).toHaveLength(2))
  // Connected by an explicit call, because the automatic flow takes at most one phone.
  await PreConnectMode.getInstance().connectDevice({ device: listed()[1]! })
  const pad = await ground.addPhone({ facts: { deviceType: 'pad' } })
  Object.assign(pad.facts.baseInfo, ofAnn)
  await vi.waitFor(() => expect(listed()).toHaveLength(3))
  // Gives the tablet, which is listed by now, time to connect wrongly beside the two phones.
  await settle()
  expect(addresses()).toEqual(['127.0.0.1', '127.0.0.2'])

  phone.drop()
  second.drop()
  await vi.waitFor(() => expect(addresses()).toEqual([]))
  // Sorted, because the two searches run independently and either phone may be back first.
  await vi.waitFor(() => expect(addresses().toSorted()).toEqual(['127.0.0.1', '127.0.0.2']))

  // The first is back sooner, and moves to its cable while the second is still away.
  await phone.close()
  await untilConnected('127.0.0.2')
  await second.close()
  await untilConnected()
  await phone.joinNetwork()
  await untilConnected('127.0.0.1')
  const [first] = MobileDeviceManager.getAllDevices()
  // When the second phone went, the first was away already and so was noted as its neighbour.
  // Neither the first one's return nor its move to the cable may therefore end the search for the
  // second, although both are phones.
  await reconnectedPhoneToUsb(first!, { id: 'T1', type: 'phone', brand: 'quor', ip: '127.0.0.1' })
  await second.joinNetwork()
  await vi.waitFor(() => expect(addresses().toSorted()).toEqual(['127.0.0.1', '127.0.0.2']))
})

test.each<[string, () => unknown]>([
  ['the user', () => MobileDeviceManager.getConnectMobileDevice()!.disconnect()],
  ['the phone', () => phone.send('close')],
  [
    'the user, just after the phone has connected anew,',
    async () => {
      // The new connection ends the old one of the same phone. That end must not count as a loss,
      // and must not hide that the user then ends the new connection.
      await LocalNetWorkMode.getInstance().doWlanConnect({ device: { deviceId: '61314232' }, replaced: null })
      await untilConnected('127.0.0.1')
      MobileDeviceManager.getConnectMobileDevice()!.disconnect()
    },
  ],
])('stays away when %s has ended the connection', async (_, end) => {
  await signIn()
  // The phone's frames are read only once the program has greeted it.
  await vi.waitFor(() => expect(phone.frames).toContain('req_authrity'))

  await end()
  await untilConnected()
  // The service misses the phone for one look and may then find it again, so it can appear in the
  // list like a new device. Even that must not bring it back.
  ground.service.phones.dropped.add('61314232')
  await ground.service.look()
  ground.service.phones.dropped.clear()
  await settle()

  expect(addresses()).toEqual([])
})

/**
 * For tests that expect nothing to happen, which waitFor can't show. It may stand below its first
 * use, since the tests run after the whole module has been evaluated.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 500))

test('without an account nobody is asked at its last address', async () => {
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: { deviceId: '61314232' } })
  ConnectionModal.close()
  await untilGone(() => phone.drop())
  // Emptied after the break, so a request found at the end was made while looking for the lost
  // phone.
  phone.requests.length = 0
  await settle()
  expect([addresses(), phone.requests]).toEqual([[], []])
})

test('a connection that keeps breaking at once is taken up after longer and longer pauses', async () => {
  // The pause is chosen by the number of brief connections in a row. The first break makes the
  // tally 1 and waits 30 ms, the second makes it 2 and waits 60,000 ms, far longer than settle, so
  // the phone is still away at the end.
  RETURNING_TIMES.next = [0, 30, 60_000]
  await signIn()
  for (let breaks = 0; breaks < 2; breaks++) {
    await untilConnected('127.0.0.1')
    await untilGone(() => phone.drop())
  }
  await settle()
  expect(addresses()).toEqual([])
})

test('a phone that was at its cable for a moment is soon back when its network fails, too, also the next time', async () => {
  // Two failures in one tally would mean a pause of 60,000 ms and a timeout here. Cable and
  // network are counted apart, so each break makes its own tally 1 and waits 30 ms.
  RETURNING_TIMES.next = [0, 30, 60_000]
  await signIn()
  for (let times = 0; times < 2; times++) {
    await untilConnected('127.0.0.1')
    const [connected] = MobileDeviceManager.getAllDevices()
    // Makes the connection look long-lived, so its end clears the tallies and the second round
    // counts from zero again. It can't be 0, because a device without a success time is ignored
    // when it disconnects.
    connected!.device.lastSuccessTime = 1
    await reconnectedPhoneToUsb(connected!, { id: 'T1', type: 'phone', brand: 'quor', ip: '127.0.0.1' })
    for (const link of [CONNECT_MODE.USB, CONNECT_MODE.WLAN]) {
      await untilConnected('127.0.0.1')
      expect(MobileDeviceManager.getConnectMobileDevice()!.device.connectFlag).toBe(link)
      await untilGone(() => phone.drop())
    }
  }
  await untilConnected('127.0.0.1')
})

test('is asked less often when it stays locked', async () => {
  // With a single entry, every number of failures gives a pause of 1 ms, so the tries while locked
  // pass quickly.
  RETURNING_TIMES.next = [1]
  phone.behaviour.versionAnswer = '0007'
  await signIn()
  const tries = () => phone.requests.filter(({ path }) => path === '/version').length
  await vi.waitFor(() => expect(tries()).toBeGreaterThan(40))
  await settle()
  // One request comes from the attempt at sign-in and 40 from the search. After the fortieth
  // locked answer the search changes to the long pause for locked phones, so no further request
  // falls into the half second.
  expect(tries()).toBe(41)
})

test('is not asked again when its user has declined', async () => {
  await signIn()
  await untilConnected('127.0.0.1')
  // This code is one of those by which a phone declines, so the search ends after its first
  // attempt. The three requests belong to that attempt, and a second one would raise the count.
  phone.behaviour.versionAnswer = '0010'
  phone.requests.length = 0
  phone.drop()
  const tries = () => phone.requests.filter(({ path }) => path === '/version').length
  await vi.waitFor(() => expect(tries()).toBe(3))
  await settle()
  expect(tries()).toBe(3)
})

test('after a connection by cable nothing comes by itself', async () => {
  // Has to be stored before the sign-in, since the device list that follows it starts the
  // automatic flow.
  Storage.setItem('connectFlag', CONNECT_MODE.USB)
  await signIn()
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(addresses()).toEqual([])
})

test("the user's choice about automatic connection is remembered, with the device connected or away", async () => {
  await signIn()
  await untilConnected('127.0.0.1')
  const mobileDevice = MobileDeviceManager.getConnectMobileDevice()!
  const remembered = () => HistoryPhoneUtil.getLastConnectDevice(DeviceType.PHONE)
  await vi.waitFor(() => expect(remembered()?.autoConnect).toBe(true))

  manager.setAutoConnectFlag(false, mobileDevice.device)
  expect([remembered()?.autoConnect, useCommonStore().currentShowPhone?.autoConnect]).toEqual([false, false])

  await untilGone(() => mobileDevice.disconnect())
  // With the device gone, its type alone must lead to the remembered phone. The flag was set to
  // false before, so true can only come from this call.
  manager.setAutoConnectFlag(true, { deviceType: DeviceType.PHONE })
  expect(remembered()).toMatchObject({ autoConnect: true, bleId: '61314232' })
})

const entry = (id: string, deviceType: string) => ({ id, deviceType, isConnected: true })

test('of several devices at most one phone and one tablet are taken: the only one, or the one connected last', async () => {
  const pads = [entry('pad', 'pad')]
  const phones = [entry('61314232', 'phone'), entry('other', 'phone')]
  expect(manager.filterNeedAutoConnectDevices([...pads, ...phones])).toEqual(pads)
  // No phone has been connected yet, so nothing decides between the two and the user has to
  // choose. The single tablet needs no such choice.
  expect(await manager.startAutoConnectFlowOnBoot(phones)).toBe('DIALOG_CHOOSE')

  await signIn()
  await untilConnected('127.0.0.1')
  // The phone connected last now wins over the other one, and it comes before the tablet although
  // the tablet was passed first.
  expect(manager.filterNeedAutoConnectDevices([...pads, ...phones])).toEqual([phones[0], pads[0]])
})

test('another program has a device connected by its id', async () => {
  const connect = (id: string) => PreConnectMode.getInstance().connectDeviceByDeviceId(id)
  // The phone shall be listed without being connected by itself, so that the calls below are what
  // connects it.
  manager.setStartAutoConnectOnBoot(false, DeviceType.PHONE)
  await signIn()
  await vi.waitFor(() => expect(useCommonStore().preConnectDevices).toHaveLength(1))

  ground.service.tell('preconnect_startScan', 'gone')
  expect(await connect('unknown')).toMatchObject({ code: 1002 })
  expect(useCommonStore().preConnectDevices, 'a failed scan tells nothing').toHaveLength(1)

  ground.service.phones.asksUser = true
  // Deliberately not awaited: the service holds the attempt until the user's answer, and the
  // second call has to meet it still in progress.
  const first = connect('61314232')
  await vi.waitFor(() => expect(ground.service.phones.answer({ error: 0 })).toBe(true))
  expect(await connect('61314232')).toMatchObject({ code: 9001 })
  expect(await first).toEqual({ code: 0, reason: 'success' })
  expect(await connect('61314232')).toEqual({ code: 0, reason: '当前设备已经连接成功，无须重复连接' })
})

test('makes room for one more device at the service, and gives up when it can not', async () => {
  const mode = PreConnectMode.getInstance()
  const store = useCommonStore()
  // Otherwise the list assigned next would start the automatic flow, whose requests would mix with
  // those checked at the end.
  stopWatching()
  store.preConnectDevices = [entry('a', 'phone'), entry('b', 'phone'), entry('c', 'pad')]
  ground.service.tell('preconnect_disconnect', { error: -1 })
  const request = { device: { id: 'new', deviceType: 'phone', connectType: 'NEARBYBT' } }

  expect((await mode.connectDevice(request)).code).toBe(9102)

  const sent = ground.service.requests.filter(({ event }) => event.startsWith('preconnect_'))
  // The refused disconnect is the last thing sent: without a free place, no request to connect the
  // new device may follow.
  expect(sent.map(({ event, args }) => [event, args])).toEqual([['preconnect_disconnect', ['c']]])
})

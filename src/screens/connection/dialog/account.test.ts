// @vitest-environment node
/** What the dialog's host does for the devices of the account, with stand-ins for the phone and the connect service. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, onScopeDispose, type EffectScope } from 'vue'
import { Storage } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { ConnectionStore } from '@/connection/connection-store'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { untilFree } from '@/connection/modes/attempt'
import { AutoConnectManager } from '@/connection/modes/auto-connect-manager'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { connectReachedDevice } from '@/connection/modes/reached-device'
import { bringDevicesBack, RETURNING_TIMES } from '@/connection/modes/returning'
import { returnToNetwork } from '@/connection/modes/scan-to-usb'
import { reconnectedPhoneToUsb } from '@/connection/receivers/switch-to-usb'
import { startGround, type Ground } from '@/connection/testing/ground'
import { LocalNetWorkMode } from '@/connection/modes/wlan-mode'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { ACCOUNT_TIMES, useAccountChanges } from './account-changes'
import { useAccountDevices } from './account-devices'
import { cancelAttempt } from './attempt/cancel-attempt'

// Has to run before `useAccountChanges`, which reads the times when it is set up. `refreshing`
// keeps its 30 seconds, so the scan lists count as fresh throughout a test.
Object.assign(ACCOUNT_TIMES, { firstNotice: 10, logoutNotice: 10, forgetting: 50 })

/**
 * Serves both as the device to connect and as an entry of the scan list, where `loginHandler`
 * finds it by its `deviceId`.
 */
const FOUND = { id: '61314232', deviceId: '61314232', deviceName: 'Stand-in T1', deviceType: DeviceType.PHONE }

let ground: Ground
/**
 * Takes the place of the component: the watchers, timers and bus listeners of the two composables
 * end when it is stopped.
 */
let host: EffectScope
beforeEach(async () => {
  ground = await startGround()
  Storage.setItem('LoginDevice', true)
  AutoConnectManager.getInstance().setStartAutoConnectOnBoot(true, DeviceType.PHONE)
  host = effectScope()
  host.run(() => {
    useAccountDevices()
    useAccountChanges()
  })
})
afterEach(() => {
  // The host stops first, so that its watchers don't react to the account and the list being
  // cleared below.
  host.stop()
  setUser('')
  ConnectionStore.setPreConnectDevicesList([])
  ground.close()
})

/**
 * Sets the account in the storage and in the store, whose `openId` the host watches. Called alone,
 * without an event on the bus, it acts like a login that expires or is replaced.
 */
function setUser(openId: string) {
  Storage.setItem('userInfo', { openId, token: openId && 'token' })
  const store = useCommonStore()
  store.SET_USER_INFO({ key: 'userInfo', value: { ...store.userInfo, openId, token: openId && 'token' } })
}

/**
 * The order matters. The phone has to use the account before anything looks for its devices, and
 * the `LOGIN` listener reads the store at once to tell the service who is signed in.
 */
function signIn() {
  Object.assign(ground.phones[0]!.facts.baseInfo, { openid: 'ann', quorAccount: 'ann@mail.example' })
  setUser('ann')
  eventBus.emit(EVENT_BUS_ENUM.LOGIN)
}

function signOut() {
  setUser('')
  eventBus.emit(EVENT_BUS_ENUM.LOGOUT)
}

const shown = () => ConnectionStore.getCurrentShowPhone()
/**
 * The first argument of an `accountChange` request is the `openId`. Requests for other events are
 * dropped.
 */
const accountsTold = () =>
  ground.service.requests.flatMap(({ event, args }) => (event === 'accountChange' ? [(args as string[])[0]] : []))

test('a login brings the phone of the account, and a logout takes it away', async () => {
  signIn()
  await vi.waitFor(() => expect(shown()?.isPreConnect).toBe(true))
  signOut()
  await vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).toEqual([]))
  // This notice comes later than the disconnecting, which the `LOGOUT` listener does at once, so
  // it needs a wait of its own.
  await vi.waitFor(() => expect(accountsTold().at(-1)).toBe(''))
})

test('the phone of an account whose login has expired leaves when another account signs in', async () => {
  signIn()
  await vi.waitFor(() => expect(shown()?.isPreConnect).toBe(true))
  setUser('')
  // Lets the watcher see the missing account. Without this pause, 'ann' would be replaced by 'ann'
  // within one tick, and the watcher wouldn't run at all.
  await nextTick()
  setUser('ann')
  await nextTick()
  // The host still remembers 'ann' as the last account, because a missing `openId` doesn't
  // overwrite it. The same account coming back therefore disconnects nothing.
  expect(shown()?.isPreConnect).toBe(true)
  setUser('')
  await nextTick()
  // 'bob' differs from the remembered 'ann', and that alone sends the phone away: no `LOGOUT` is
  // emitted here.
  setUser('bob')
  await vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).toEqual([]))
})

test('a logout takes two phones of the account away, and stops one that is on its way', async () => {
  const [phone] = ground.phones
  const second = await ground.addPhone({ facts: { mobileDeviceId: 'second' } })
  Object.assign(second.facts.baseInfo, { openid: 'ann', phoneBleId: 'zzzz' })
  signIn()
  const isConnected = (count: number) =>
    vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).toHaveLength(count))
  const listed = () => useCommonStore().preConnectDevices
  await vi.waitFor(() => expect(listed()).toHaveLength(2))
  // One after the other, since each attempt has to be over before the next starts.
  for (const device of listed()) await PreConnectMode.getInstance().connectDevice({ device })
  await isConnected(2)
  signOut()
  await isConnected(0)

  await second.close()
  // Slow answers keep the attempt running long enough for the sign-out to fall into it.
  phone!.behaviour.delay = 100
  // Emptied so that the wait below ends with a request of the new attempt, not with an old one.
  phone!.requests.length = 0
  signIn()
  await vi.waitFor(() => expect(phone!.requests).not.toEqual([]))
  signOut()
  // The list is empty during the attempt as well, so only a pause shows that the phone doesn't
  // arrive after all.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(MobileDeviceManager.getAllDevices()).toEqual([])
})

// The user can start the attempt in two ways, from the list or by the QR code, and cancelling has
// to hold for both.
test.each([
  ['was clicked', () => PreConnectMode.getInstance().connectDevice({ device: useCommonStore().preConnectDevices[0]! })],
  [
    'has scanned the code',
    () => {
      const { deviceName: mobileDeviceName, deviceType } = FOUND
      const found = { connectionId: 'scan', connectFlag: CONNECT_MODE.SCAN, ip: '127.0.0.1' }
      // The attempt may fail when it is cancelled; the test only looks at which devices are
      // connected afterwards.
      return connectReachedDevice({ ...found, mobileDeviceName, deviceType }).catch(() => {})
    },
  ],
])('a locked phone of the account that %s stays away once the user has cancelled that', async (_, connect) => {
  // Tied to the host's scope, so the returning ends in `afterEach` together with the host.
  host.run(() => onScopeDispose(bringDevicesBack()))
  const [phone] = ground.phones
  phone!.behaviour.versionAnswer = '0007'
  signIn()
  await vi.waitFor(() => expect(phone!.requests).not.toEqual([]))
  // The attempt that the login started has to be over, so that the one cancelled below is the
  // user's own.
  await untilFree()
  // From here on the phone would let the computer in, so it can stay away only because of the
  // cancelling. The delay leaves time for that.
  Object.assign(phone!.behaviour, { versionAnswer: '0000', delay: 100 })
  // Kept without `await`, because the cancelling has to come while it runs. It is awaited
  // afterwards, so that the check doesn't come before its end.
  const attempt = connect()
  cancelAttempt(ConnectionStore.get_phoneReadytoConnect()!, ConnectionModal.close)
  await attempt
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(MobileDeviceManager.getAllDevices()).toEqual([])
})

// What the phone is doing when the sign-out comes: it is connected, it is returning by itself
// after a lost connection, or the user is connecting it again.
test.each([
  ['was connected', () => {}],
  [
    'was just coming back',
    async () => {
      const [phone] = ground.phones
      phone!.behaviour.delay = 100
      phone!.requests.length = 0
      phone!.drop()
      await vi.waitFor(() => expect(phone!.requests).not.toEqual([]))
    },
  ],
  [
    'the user was just connecting again',
    async () => {
      const [phone] = ground.phones
      phone!.behaviour.delay = 100
      phone!.drop()
      await vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).toEqual([]))
      // Not awaited, so that the sign-out meets an attempt of the user's that is still running.
      void PreConnectMode.getInstance().connectDevice({ device: useCommonStore().preConnectDevices[0]! })
    },
  ],
])('a phone that %s comes back after a long sign-out, though one was sent away before', async (_, prepare) => {
  // Shortens the waits between the tries to return, and is set before `bringDevicesBack` starts.
  RETURNING_TIMES.next = [1]
  host.run(() => onScopeDispose(bringDevicesBack()))
  signIn()
  await vi.waitFor(() => expect(shown()?.isPreConnect).toBe(true))
  // Connecting at the start was needed only for the first connection. With it switched off, the
  // phone's return after the second login doesn't rest on it.
  AutoConnectManager.getInstance().setStartAutoConnectOnBoot(false, DeviceType.PHONE)
  await prepare()
  signOut()
  await vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).toEqual([]))
  // The first check may pass before a try to return has got through, so the absence is checked
  // again after half a second.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(MobileDeviceManager.getAllDevices()).toEqual([])
  signIn()
  await vi.waitFor(() => expect(shown()?.isPreConnect).toBe(true))
})

test('a phone that went to its cable and back leaves with the account, and one at its cable stays there', async () => {
  signIn()
  await vi.waitFor(() => expect(shown()?.isPreConnect).toBe(true))
  const first = MobileDeviceManager.getConnectMobileDevice()!
  // Ends the connection, then takes the way back to the network with the old record. The sign-out
  // below shows that the new connection still counts as one made by account.
  first.closeConnection(true)
  expect(await returnToNetwork(first.device)).toBe(true)
  signOut()
  await vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).toEqual([]))

  AutoConnectManager.getInstance().setStartAutoConnectOnBoot(false, DeviceType.PHONE)
  // A connection that the user makes over the network isn't marked `isPreConnect`, so the sign-out
  // doesn't end it.
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: FOUND })
  const { device } = MobileDeviceManager.getConnectMobileDevice()!
  // Makes the record look like that of a phone which moved from a connection by account to its
  // cable: `scanDeviceInfo` holds the connection it would return to.
  Object.assign(device, { connectFlag: CONNECT_MODE.USB, scanDeviceInfo: first.device })
  // Nobody is signed in any more, so the store doesn't change and only the `LOGOUT` event has an
  // effect. Its listener clears `scanDeviceInfo` before `emit` returns, which is why the check
  // needs no wait.
  signOut()
  expect([MobileDeviceManager.getAllDevices().length, device.scanDeviceInfo]).toEqual([1, undefined])
})

test.each([
  ['connects by cable stays there for good', '127.0.0.1', [CONNECT_MODE.USB]],
  ["can't connect by cable doesn't return to the network", '127.0.0.9', []],
])('a phone of the account that moves during the sign-out and %s', async (_, ip, expected) => {
  // After a connection by cable nothing comes by itself.
  Storage.removeItem('connectFlag')
  signIn()
  await vi.waitFor(() => expect(shown()?.isPreConnect).toBe(true))
  const before = MobileDeviceManager.getConnectMobileDevice()!
  const moving = reconnectedPhoneToUsb(before, { id: 'T1', type: 'phone', brand: 'quor', ip })
  // The sign-out has to fall between the two connections, when the one over the network has ended
  // and the one by cable isn't there yet.
  await before.ended
  signOut()
  await moving
  const devices = MobileDeviceManager.getAllDevices().map(({ device }) => device)
  expect(devices.map(({ connectFlag }) => connectFlag)).toEqual(expected)
  // Whether or not the move succeeds, no record may keep the connection by account as its way
  // back.
  expect(devices.some(({ scanDeviceInfo }) => scanDeviceInfo)).toBe(false)
})

test('a connected phone is told of the account, and marked as one that uses it until a logout', async () => {
  // Without this the phone could be connected by account, and `userInfoChange` leaves such devices
  // to the service and sends them nothing.
  AutoConnectManager.getInstance().setStartAutoConnectOnBoot(false, DeviceType.PHONE)
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: FOUND })
  expect(shown()?.isOpenIdSame).toBeFalsy()
  signIn()
  await vi.waitFor(() => expect(ground.phones[0]!.frames.join()).toContain('PC_ACCOUNT_CHANGE:{"isLogin":true'))
  // A new scan list within the refreshing time after a login makes `loginHandler` copy the entry's
  // mark to the connected device.
  ConnectionStore.setLocalNetworkDevicesList([{ ...FOUND, isOpenIdSame: true }])
  await vi.waitFor(() => expect(shown()?.isOpenIdSame).toBe(true))

  // The login follows before the 50 ms of `forgetting` are over. The timer still fires, but
  // `forgetAccount` finds a login and leaves the mark alone.
  signOut()
  signIn()
  // Twice the forgetting time, 100 ms, so that the timer has surely fired before the mark is
  // checked.
  await new Promise((resolve) => setTimeout(resolve, 2 * ACCOUNT_TIMES.forgetting))
  expect(shown()?.isOpenIdSame, 'after a new login').toBe(true)
  // This time no login follows, so the mark goes once the forgetting time is over. The phone
  // itself stays connected, as it wasn't connected by account.
  signOut()
  await vi.waitFor(() => expect(shown()?.isOpenIdSame).toBe(false))
})

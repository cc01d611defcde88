// @vitest-environment node
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { connectSilently } from '@/connection/modes/auto-connect-manager'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'
import { bringDevicesBack } from '@/connection/modes/returning'
import { startGround, type Ground } from '@/connection/testing/ground'
import { useCommonStore } from '@/state/common-store'
import { $confirm } from '@/ui-kit/dialogs/confirm'
import { doConnectWithCheck } from './connect-checks'

let ground: Ground
// `void` makes the hook resolve to nothing, because Vitest would take a returned function for a
// cleanup.
beforeEach(async () => void (ground = await startGround()))
afterEach(() => {
  // An entry left in the store would end the next row's wait for both phones too early.
  useCommonStore().preConnectDevices = []
  ground.close()
})

const entryOf = (name: string) => useCommonStore().preConnectDevices.find(({ deviceName }) => deviceName === name)
const addresses = () => MobileDeviceManager.getAllDevices().map(({ device }) => device.ip)
/**
 * The prefix matches both `preconnect_connect` and `preconnect_cancel`, so the order of the two
 * can be checked.
 */
const toldService = () =>
  ground.service.requests.map(({ event }) => event).filter((event) => event.startsWith('preconnect_c'))

test.each([
  ['phone', 'stays away', ['127.0.0.2']],
  ['pad', 'comes after it', ['127.0.0.1', '127.0.0.2']],
] as const)(
  'a click on a %s stops a phone that is coming by itself, which then %s',
  async (deviceType, _, expected) => {
    onTestFinished(bringDevicesBack())
    const tell = vi.spyOn($confirm, 'open')
    const clicked = await ground.addPhone({ facts: { deviceType, mobileDeviceId: 'T2', mobileDeviceName: 'T2' } })
    clicked.facts.baseInfo.phoneBleId = 'second'
    for (const { facts } of ground.phones) facts.baseInfo.openid = 'ann'
    const account = { openId: 'ann', token: 't', phone: '', storageDir: '' }
    await ConnectionStrategy.getInstance().sendUserInfoToConnectServer(account)
    await vi.waitFor(() => expect([entryOf('Stand-in T1'), entryOf('T2')]).not.toContain(undefined))
    ground.service.tell('preconnect_connect', 'silence')
    // Not awaited: the click below has to come while this attempt is still running.
    void connectSilently(entryOf('Stand-in T1')!)
    await vi.waitFor(() => expect(toldService()).toEqual(['preconnect_connect']))

    await doConnectWithCheck(entryOf('T2')!)

    // An attempt that runs without the user gives way to the click, so no notice asks the user to
    // wait.
    expect(tell).not.toHaveBeenCalled()
    expect(addresses()).toEqual(['127.0.0.2'])
    expect(toldService()).toEqual(['preconnect_connect', 'preconnect_cancel', 'preconnect_connect'])
    await new Promise((resolve) => setTimeout(resolve, 500))
    await vi.waitFor(() => expect(addresses()).toEqual(expected))
  },
)

/*
 * Feeds `logoutDisconnectNotify` real `MobileDevice` objects whose notice and `closeConnection`
 * are mocks, so the tests can count what would be shown and closed. Devices are noted over several
 * account lists, and `executeDisconnect` then turns the notes into closings and a single notice.
 * The list of noted devices belongs to the imported module and is shared by the tests, so each
 * test has to leave it empty, which `executeDisconnect` does.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { DeviceType } from '@/protocol/common/vocabulary'
import { MobileDevice } from '../device/mobile-device'
import { logoutDisconnectNotify } from './logout-disconnect'
import { provideTestChannels } from '../testing/channels'

provideTestChannels()

/**
 * One mock serves every device, so a second notice would show up whichever device sent it.
 */
const notice = vi.fn()
afterEach(() => notice.mockClear())

function device(deviceType: DeviceType, mobileDeviceName: string | undefined, id: string) {
  const mobileDevice = new MobileDevice(id)
  mobileDevice.device = { deviceType, mobileDeviceName, mobileDeviceId: id, isPreConnect: true, pre: { id } }
  mobileDevice.showDisconnectNotify = notice
  mobileDevice.closeConnection = vi.fn()
  return mobileDevice
}

test('devices that have left the account go together, each named once', () => {
  const phone = device(DeviceType.PHONE, " Ann's very long phone ", '1')
  const pad = device(DeviceType.PAD, 'Pad', '2')
  const stays = device(DeviceType.PAD, 'Stays', '3')
  const otherWay = device(DeviceType.PAD, 'Cable', '4')
  otherWay.device.isPreConnect = false
  // Phone '1' is missing from all three lists and pad '2' from two, so they are noted three times
  // and twice. `otherWay` is in no list, but is passed over because `isPreConnect` is false.
  for (const list of [[{ id: '3' }], [{ id: '2' }, { id: '3' }], [{ id: '3' }]]) {
    logoutDisconnectNotify.filterNeedDisconnectDevice(list, [phone, pad])
    logoutDisconnectNotify.filterNeedDisconnectDevice(list, [otherWay, stays])
  }
  logoutDisconnectNotify.addConnectedDevice(stays)
  logoutDisconnectNotify.removeConnectedDevice('3')

  logoutDisconnectNotify.executeDisconnect()
  // The first call has emptied the list, so this one must neither close nor notify again.
  logoutDisconnectNotify.executeDisconnect()

  // The phone's name is trimmed and then cut to nine characters, which gives "Ann's ver" and the
  // dots.
  expect(notice.mock.calls).toEqual([
    [
      {
        title: 'Disconnected from Phone, Tablet',
        reason: expect.stringContaining("“Ann's ver...”, “Pad” and this computer aren't signed in"),
      },
    ],
  ])
  for (const gone of [phone, pad]) expect(vi.mocked(gone.closeConnection).mock.calls).toEqual([[true]])
  for (const left of [stays, otherWay]) expect(left.closeConnection).not.toHaveBeenCalled()
})

// A missing name becomes an empty string. It is kept because it is the first in the list; further
// empty names would be left out.
test('a device without a name has its marks all the same', () => {
  logoutDisconnectNotify.addConnectedDevice(device(DeviceType.PHONE, undefined, '1'))
  logoutDisconnectNotify.executeDisconnect()
  expect(notice.mock.calls[0]![0].reason).toContain('“” and this computer')
})

// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { eventBus } from '@/base/event-bus'
import { ConnectionRendererEvent as Channel } from '@/protocol/common/page-channels'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { beginAttempt } from '../modes/attempt'
import { cancelAttempt, startPage, tellPage } from '../testing/computer'

const offerPhoneUpgrade = vi.fn()
eventBus.on('phone-apps-outdated', offerPhoneUpgrade)
startPage()

const entry = { id: 'STANDINPAD01', type: 'pad', model: 'Pad' }
const shownPage = () => {
  const { show, pageName, data } = ConnectionStore.getconnectionModal()
  return show ? { pageName, ...data } : undefined
}

function connect(adb_serial_id: string) {
  const record = { connectionId: 'abcd_1', connectFlag: CONNECT_MODE.USB, deviceType: DeviceType.PAD, adb_serial_id }
  beginAttempt({ record })
  ConnectionModal.close()
}
beforeEach(() => connect(entry.id))

test.each([
  [
    Channel.USB_STARTACTIVITY_FAILED,
    { pageName: 'connectFailed', failedCode: 'SA', commonInfo: { deviceType: 'pad' } },
  ],
  [Channel.PHONE_NEED_TO_AUTHORIZE_ACTION, { pageName: 'phoneNeedToAuthorize' }],
  [Channel.NO_BROLANE_ACTION, { pageName: 'updateNotice', commonInfo: { deviceType: 'pad' } }],
] as const)('%s opens its page', (channel, page) => {
  tellPage(channel, entry)
  expect(shownPage()).toMatchObject(page)
})

test('a locked phone is only spoken of while the user looks at the dialog', async () => {
  tellPage(Channel.NEED_UNLOCK_ACTION, entry)
  expect(shownPage()).toBeUndefined()
  void ConnectionModal.show_open_usb_guide({ deviceType: 'pad' })
  tellPage(Channel.NEED_UNLOCK_ACTION, entry)
  expect(shownPage()).toMatchObject({ pageName: 'needUnlockScreen', device: entry })
})

test('an old phone-side app can be upgraded through the cable', async () => {
  tellPage(Channel.NEED_UPDATE_BROLANE_ACTION, entry, 21480, ['tessfin.apk'])
  await vi.waitFor(() => expect(offerPhoneUpgrade).toHaveBeenCalledWith(['tessfin.apk'], 'http://127.0.0.1:21480'))
  expect(shownPage()).toMatchObject({ pageName: 'connectFailed', failedCode: 'UP' })
  expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.FAILED)
})

test.each([
  ['nothing is connected', cancelAttempt],
  ['another device is connected', () => connect('STANDIN0001')],
])('a phone that was given up disturbs nobody while %s', (_, goOn) => {
  goOn()
  const state = ConnectionStore.get_connect_state()
  tellPage(Channel.USB_STARTACTIVITY_FAILED, entry)
  tellPage(Channel.PHONE_NEED_TO_AUTHORIZE_ACTION, entry)
  tellPage(Channel.NEED_UPDATE_BROLANE_ACTION, entry, 21480, ['tessfin.apk'])
  expect(shownPage()).toBeUndefined()
  expect(ConnectionStore.get_connect_state()).toBe(state)
})

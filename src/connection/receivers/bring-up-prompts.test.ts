// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { ConnectionRendererEvent as Channel } from '@/protocol/common/page-channels'
import { CONNECT_STATE } from '@/protocol/common/vocabulary'
import { ConnectionModal } from '../connection-modal'
import { ConnectionStore } from '../connection-store'
import { surroundConnection } from '../surroundings'
import { startPage, tellPage } from './test-computer'

const offerPhoneUpgrade = vi.fn()
surroundConnection({ offerPhoneUpgrade })
startPage()

const entry = { id: 'STANDINPAD01', type: 'pad', model: 'Pad' }
const shownPage = () => {
  const { show, pageName, data } = ConnectionStore.getconnectionModal()
  return show ? { pageName, ...data } : undefined
}
beforeEach(() => ConnectionModal.close())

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

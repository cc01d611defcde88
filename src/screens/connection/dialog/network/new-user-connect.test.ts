/*
 * Mounts the page for a new user's connection with an account whose picture is a path on this
 * computer, and checks the address that the image gets.
 */
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { texts } from '@/base/texts'
import { useCommonStore } from '@/state/common-store'
import { uiKitRegistration } from '@/ui-kit/registration'
import NewUserConnect from './NewUserConnect.vue'

vi.mock('@/base/bridge')
// Work put off until the browser is idle never runs here.
vi.stubGlobal('requestIdleCallback', () => {})

test("a phone of the account has the account's picture after a restart, when that is a file's path", () => {
  const store = useCommonStore()
  store.userInfo = { userId: '1', smallAvatar: '/Users/ann/small-avatar.png' }
  store.connectionModal.data = { phone: { wlan: { isOpenIdSame: true } } }
  const app = createApp(NewUserConnect).use(texts)
  uiKitRegistration(app)
  const page = document.createElement('div')
  app.mount(page)
  // The path's own leading slash is the second of the two after the scheme.
  expect(page.querySelector('.avatar')?.getAttribute('src')).toBe('localapp://Users/ann/small-avatar.png')
  app.unmount()
})

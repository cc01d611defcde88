/*
 * Mounts the welcome page with the real store, texts and a small router, while the bridge and the
 * sync service are mocked. It checks what becomes of the stored account in each login mode, and
 * who is told of a finished login. Tests go through `open`, which prepares storage and login mode
 * before the page exists and leaves in `close` the way to unmount it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { hybridBridge } from '@/base/bridge'
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { texts } from '@/base/texts'
import { tellSyncService } from '@/screens/account/sync-commands'
import { accountApi } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { uiKitRegistration } from '@/ui-kit/registration'
import WelcomePage from './WelcomePage.vue'

vi.mock('@/base/bridge')
vi.mock('@/screens/account/sync-commands')
vi.spyOn(accountApi, 'deleteUserInfo').mockResolvedValue(undefined)

// Idle callbacks never run here, so work put off to idle time can't interfere with a test.
vi.stubGlobal('requestIdleCallback', () => {})

/**
 * Does nothing at first, so `afterEach` can call it even when `open` failed before mounting.
 */
let close = () => {}
afterEach(() => close())

function open(mode: UseLoginMode) {
  // A new backend for each call: an account removed in one case is there again in the next.
  setStorageBackend(memoryBackend({ userInfo: { token: 't' } }))
  useCommonStore().SET_LOGIN_MODE(mode)
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const app = createApp(WelcomePage).use(router).use(texts)
  uiKitRegistration(app)
  close = () => app.unmount()
  return app.mount(document.createElement('div')) as InstanceType<typeof WelcomePage>
}

test.each([
  [UseLoginMode.RELIST_MODE, false],
  [UseLoginMode.MAIN_PROCESS_TOKEN_EXPIRE, false],
  [UseLoginMode.LAST_MODE, true],
])('in login mode %i the stored account is kept: %s', (mode, isKept) => {
  open(mode)
  // Checked without waiting, so the account has to be removed while the page is being mounted.
  expect(Storage.has('userInfo')).toBe(isKept)
})

test('a finished login is told to the sync service, and handed to the main window', async () => {
  open(UseLoginMode.LAST_MODE).loginCallBack({ openId: 'ann' })
  // The handover comes some time after `loginCallBack` returns, hence the wait. The next check
  // doesn't wait, so the sync service must have been told by then.
  await vi.waitFor(() => expect(hybridBridge).toHaveBeenCalledWith('triggerLoginSuccess', { moduleName: 'welcome' }))
  expect(tellSyncService).toHaveBeenCalledWith('CHECK_LOCAL_DATA_COMMON', { type: 1, openId: 'ann' })
})

/*
 * Checks that the web build still takes a refused token for an expiry after LOG_OUT_CLEAR(), when
 * the page has kept no more than the account's id.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { useCommonStore } from '@/state/common-store'
import { useTokenExpiry } from './token-expiry'

// isWeb is a constant of the build module, so it is replaced for the whole test file; the module's
// other exports stay real.
vi.mock('@/base/common/build', async (original) => ({ ...(await original<object>()), isWeb: true }))

test('after a sign-out in another tab the user is asked to sign in again', async () => {
  setStorageBackend(memoryBackend())
  setActivePinia(createPinia())
  const store = useCommonStore()
  Object.assign(store, { checkLoginMode: UseLoginMode.LAST_MODE, userInfo: { openId: 'ann', token: 't' } })
  await store.LOG_OUT_CLEAR()
  const dialogName = ref('')
  useTokenExpiry({ dialogName } as never, {} as never, vi.fn()).takeExpiry({
    cmd: 'TOKEN_EXPIRE',
    exdata: 'client',
  } as never)
  expect(dialogName.value).toBe('TOKEN_EXPIRE_MODAL')
})

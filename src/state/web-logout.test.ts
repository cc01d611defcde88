/*
 * Signs in, logs out and signs in again as the web build, with the account calls replaced by spies
 * and storage kept in memory. The steps build on each other: the first login and its logout are
 * what make the second account a foreign one.
 */
import { expect, test, vi } from 'vitest'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { accountApi } from './account-api'
import { isOthersLogin } from './browser-login'
import { useCommonStore } from './common-store'

// Vitest hoists this above the imports, so the modules under test already see the web build as
// they load.
vi.mock('@/base/common/build', async (original) => ({ ...(await original<object>()), isWeb: true }))

test('the page that an account has used takes only that account again', async () => {
  setStorageBackend(memoryBackend({}))
  vi.spyOn(accountApi, 'logOut').mockResolvedValue()
  vi.spyOn(accountApi, 'getDetailInfo').mockResolvedValue({})
  const cookie = vi.spyOn(accountApi, 'getUserCookie')
  const signIn = (openId: string) => {
    const login = { quor_account_cookie_pexo_openid: openId, quor_account_cookie_pexo_quortoken: 't' }
    cookie.mockResolvedValue(login)
    return useCommonStore().GET_USER_DETAIL_INFO()
  }
  await signIn('ann')
  await useCommonStore().LOG_OUT()
  await expect(signIn('ben')).rejects.toThrow()
  expect([useCommonStore().userInfo.token, await isOthersLogin()]).toEqual([undefined, true])
  expect(await signIn('ann')).toBe(true)
})

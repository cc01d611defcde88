import { expect, test, vi } from 'vitest'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { accountApi } from './account-api'
import { useCommonStore } from './common-store'
import { skipWebSite } from './web-site'

vi.mock('@/base/common/build', async (original) => ({ ...(await original<object>()), isWeb: true }))
vi.mock('./web-site', () => ({ skipWebSite: vi.fn() }))

test('the page that an account has used is never left to the next one', async () => {
  setStorageBackend(memoryBackend({}))
  vi.spyOn(accountApi, 'logOut').mockResolvedValue()
  await useCommonStore().LOG_OUT()
  expect(skipWebSite).toHaveBeenCalledOnce()
})

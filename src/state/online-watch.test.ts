import { expect, test, vi } from 'vitest'
import { accountApi } from './account-api'
import { useCommonStore } from './common-store'
import { isOnline } from './online-watch'

test('only a request without any answer means that the network is gone', async () => {
  vi.useFakeTimers()
  const store = useCommonStore()
  const ask = vi.spyOn(accountApi, 'getUserCookie').mockRejectedValue('Network Error')
  isOnline()
  await vi.advanceTimersByTimeAsync(0)
  expect([store.netStatus, store.fbNetStatus]).toEqual([false, 1])
  ask.mockRejectedValue('Request failed with status code 504')
  await vi.advanceTimersByTimeAsync(5000)
  expect([store.netStatus, store.fbNetStatus]).toEqual([true, 3])
})

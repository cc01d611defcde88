/*
 * Runs the settings actions of the `common` store against an in-memory storage and spied
 * `accountApi` calls. The spies answer with fixed values or from a map of rows keyed by account
 * id, and the tests then look at `appInfo`, the storage or those rows. A test that stores no
 * `userInfo` acts as the visitor.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { accountApi } from './account-api'
import { useCommonStore } from './common-store'

beforeEach(() => {
  setStorageBackend(memoryBackend())
  setActivePinia(createPinia())
})
afterEach(() => void vi.restoreAllMocks())

test.each([
  ['', { timeZoneType: 'Asia/Shanghai', noteSortType: '0', openId: 'o1' }],
  ['{"timeZoneType":"","noteSortType":"1"}', { timeZoneType: 'Asia/Shanghai', noteSortType: '1', openId: 'o1' }],
])("the server's settings %j are laid over the defaults", async (config, settings) => {
  vi.spyOn(accountApi, 'getAppConfig').mockResolvedValue({ config })
  const store = useCommonStore()
  await store.GET_APP_CONFIG('o1')
  expect(store.appInfo).toMatchObject(settings)
  // The switches are kept as JSON text, so they are parsed before the comparison.
  expect(JSON.parse(store.appInfo.extData4 as string)).toMatchObject({ notify: true, no_audio: '0' })
  expect(Storage.getItem('notifyOn')).toBe(true)
})

test('settings that are missing or broken leave the current ones in place', async () => {
  const store = useCommonStore()
  const before = { ...store.appInfo }
  const read = vi.spyOn(accountApi, 'getAppConfig').mockResolvedValue(undefined)
  await expect(store.GET_APP_CONFIG('o1')).resolves.toBeUndefined()
  // An absent reply still writes the flag, as false, while `appInfo` stays. The broken JSON below
  // throws before either is touched.
  expect(Storage.getItem('notifyOn')).toBe(false)
  read.mockResolvedValue({ config: '{broken' })
  await expect(store.GET_APP_CONFIG('o1')).resolves.toBeUndefined()
  expect(store.appInfo).toEqual(before)
})

test('settings that can never be read are given up, and read after all when they are there later', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const read = vi.spyOn(accountApi, 'getAppConfig').mockResolvedValue(undefined)
  vi.spyOn(accountApi, 'initAppConfigByPc').mockResolvedValue(undefined)
  const save = vi.spyOn(accountApi, 'updateAppConfig').mockResolvedValue(undefined)
  const change = useCommonStore().changeSettings({ notifyOn: 0 })
  // Attached before the clock moves, or the rejection would come while nothing handles it.
  const failure = expect(change).rejects.toThrow('The settings could not be read')
  // Five attempts, each followed by a wait of 1000 ms, are over after 5 seconds.
  await vi.advanceTimersByTimeAsync(10_000)
  await failure
  expect(save).not.toHaveBeenCalled()

  // A failed save doesn't block the queue. This row carries the visitor's id, so the first read is
  // enough and no sleep hangs on the faked clock.
  read.mockResolvedValue({ openId: 'visitor', noteSortType: 1 })
  await useCommonStore().changeSettings({ notifyOn: 0 })
  expect(save).toHaveBeenCalledWith(expect.objectContaining({ noteSortType: 1, notifyOn: 0 }))
})

test('a change that is saved only after a sign-out stays with its account', async () => {
  const rows = new Map<string | undefined, object>([
    ['ann', { openId: 'ann', noteSortType: 1 }],
    ['visitor', { openId: 'visitor', noteSortType: 0 }],
  ])
  vi.spyOn(accountApi, 'getAppConfig').mockImplementation(async ({ openId }) => rows.get(openId))
  vi.spyOn(accountApi, 'updateAppConfig').mockImplementation(async (row) => void rows.set(row.openId, row))
  Storage.setItem('userInfo', { openId: 'ann' })
  const store = useCommonStore()
  // Both calls note the account "ann" at once, though their saves run after the login is gone.
  const changes = [store.changeSettings({ notifyOn: 0 }), store.changeSettings({ albumSyncOn: 1 })]
  Storage.removeItem('userInfo')
  await store.CLEAR_USER()
  await Promise.all(changes)
  // The second save starts from the row that the first one wrote, so ann's row has both changes.
  // The visitor's row is compared exactly, to show that nothing leaked into it.
  expect([...rows.values()]).toEqual([
    expect.objectContaining({ openId: 'ann', noteSortType: 1, notifyOn: 0, albumSyncOn: 1 }),
    { openId: 'visitor', noteSortType: 0 },
  ])
  expect(store.appInfo.openId).toBe('visitor')
})

test('without an account the settings of a visitor are created and read', async () => {
  const rows = new Map<string | undefined, object>()
  vi.spyOn(accountApi, 'getAppConfig').mockImplementation(async ({ openId }) => rows.get(openId))
  vi.spyOn(accountApi, 'initAppConfigByPc').mockImplementation(async ({ openId }) => {
    // The first read finds no row, so this one is created and read again.
    rows.set(openId, { openId, notifyOn: 1 })
  })
  await useCommonStore().INIT_ACCOUNT_SETUP_INFO()
  await vi.waitFor(() => expect(useCommonStore().appInfo.openId).toBe('visitor'))
})

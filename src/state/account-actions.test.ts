/*
 * Tests how the store's account actions keep the shown account, the stored login and the database
 * in step through login, start, logout and expiry. Each test begins with a login in memory
 * storage, a new pinia and fake timers, and replaces the `accountApi` calls it needs with spies.
 * `heard` counts how often a logout is announced on the event bus.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { LoginExpired } from '@/data/login-expired'
import { accountApi } from './account-api'
import { AvatarManager } from './avatar'
import { useCommonStore } from './common-store'

/**
 * The id and the token each stand under two names. The tests compare both pairs, so the values
 * must agree.
 */
const login = {
  quor_account_cookie_pexo_openid: 'o1',
  quor_account_cookie_pexo_quortoken: 't1',
  openId: 'o1',
  token: 't1',
}

const heard = vi.fn()

beforeEach(() => {
  setStorageBackend(memoryBackend({ userInfo: login }))
  setActivePinia(createPinia())
  eventBus.on(EVENT_BUS_ENUM.LOGOUT, heard)
  vi.useFakeTimers()
})

afterEach(() => {
  // `heard` is registered before each test, so it has to go after each, or one logout would be
  // counted several times.
  eventBus.off()
  heard.mockClear()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('a login fills the shown account and the database, and its own id and token win over the detail', async () => {
  // Two traps: the token 'other' must lose to the login's 't1', and the empty phone must be filled
  // with the email, its five asterisks cut to three.
  const detail = { nickName: 'Ann', phone: '', email: 'a*****@b.c', token: 'other' }
  vi.spyOn(accountApi, 'getDetailInfo').mockResolvedValue(detail)
  vi.spyOn(AvatarManager, 'getSmallAvatarPath').mockResolvedValue('/data/small-avatar.png')
  const stored = vi.spyOn(accountApi, 'setUserInfoByPC').mockResolvedValue(undefined)
  await expect(useCommonStore().GET_USER_DETAIL_INFO()).resolves.toBe(true)
  expect(useCommonStore().userInfo).toMatchObject({ openId: 'o1', token: 't1', nickName: 'Ann', phone: 'a***@b.c' })
  // The order of the spreads is the rule under test: the login lies over the detail, and the phone
  // and the avatar's path over both.
  expect(stored).toHaveBeenCalledWith({ ...detail, ...login, phone: 'a***@b.c', smallAvatar: '/data/small-avatar.png' })
})

// The message tells the two failures apart: a stored login without an id, and a complete one whose
// request is rejected.
test.each([
  [{}, 'openId is null'],
  [login, 'GET_USER_DETAIL_INFO error'],
])('taking over the login %j without an answer fails with %j', async (userInfo, message) => {
  Storage.setItem('userInfo', userInfo)
  vi.spyOn(accountApi, 'getDetailInfo').mockRejectedValue('Network Error')
  await expect(useCommonStore().GET_USER_DETAIL_INFO()).rejects.toThrow(message)
})

test('a login that has expired, as the reply says, is told from a server that fails', async () => {
  // A reply without an account means that the login has expired. The action rejects here too, but
  // with `LoginExpired` as the cause, by which a caller can tell it from a failing server.
  vi.spyOn(accountApi, 'getDetailInfo').mockResolvedValue(undefined)
  await expect(useCommonStore().GET_USER_DETAIL_INFO()).rejects.toMatchObject({ cause: expect.any(LoginExpired) })
})

test('a damaged reply that holds the account reaches no log line', async () => {
  const log = { info: vi.fn(), error: vi.fn() }
  vi.stubGlobal('_log', log)
  // The rejection is the reply's own text, cut off in the middle and with the token in it. The log
  // line must therefore use fixed words in place of the error.
  vi.spyOn(accountApi, 'reloadUserInfo').mockRejectedValue('{"code":0,"data":{"token":"t1"')
  await useCommonStore().GET_USER_INFO()
  expect(log.info).toHaveBeenLastCalledWith('catch GET_USER_INFO error:the reply is damaged')
  vi.unstubAllGlobals()
})

test('a start shows who is signed in as the database knows them, until the server has told more', async () => {
  const row = { nickName: 'Ann', smallAvatar: '', userId: null, openId: 'o1', token: 't1', phone: '' }
  const read = vi.spyOn(accountApi, 'getUserDetailByPC').mockResolvedValue(row)
  const store = useCommonStore()
  await store.GET_USER_INFO_BY_OFFLINE('start')
  // The row has only the short name `openId`; the store must show the id under its long name too.
  expect(store.userInfo).toMatchObject({ nickName: 'Ann', quor_account_cookie_pexo_openid: 'o1' })

  vi.spyOn(accountApi, 'reloadUserInfo').mockResolvedValue({ userId: '7', phone: '123' })
  await store.GET_USER_INFO()
  // Reading the row again must not undo what the server told: it still holds null for `userId` and
  // an empty phone. The name stays as well, though the server's reply has none, so replies are
  // merged into the account.
  await store.GET_USER_INFO_BY_OFFLINE('start')
  expect(store.userInfo).toMatchObject({ nickName: 'Ann', userId: '7', phone: '123' })

  // Emptied first, or the earlier answers would still show. A row without a token doesn't count as
  // signed in, so only the stored login appears, without the row's name.
  store.userInfo = {}
  read.mockResolvedValue({ ...row, token: '' })
  await store.GET_USER_INFO_BY_OFFLINE('start')
  expect(store.userInfo).toEqual(login)
})

test('an answer that comes after the logout brings no account back', async () => {
  const store = useCommonStore()
  const detail = { nickName: 'Ann' }
  vi.spyOn(accountApi, 'reloadUserInfo').mockResolvedValue(detail)
  vi.spyOn(accountApi, 'getDetailInfo').mockResolvedValue(detail)
  vi.spyOn(accountApi, 'deleteUserInfo').mockResolvedValue(undefined)
  const stored = vi.spyOn(accountApi, 'setUserInfoByPC').mockResolvedValue(undefined)
  // Both requests are begun but not awaited, so the logout overtakes them. `allSettled` lets
  // either of them reject without failing the test.
  const answers = Promise.allSettled([store.GET_USER_INFO(), store.GET_USER_DETAIL_INFO()])
  await store.PC_CLEAR_USER()
  // The late answers must have been dealt with before the checks, or these would pass too early.
  await answers
  expect(store.userInfo).toEqual({})
  expect(stored).not.toHaveBeenCalled()
})

test('a logout whose reply asks for a logout runs once, also for the second caller, and leaves the settings of a visitor', async () => {
  const store = useCommonStore()
  const order: string[] = []
  vi.spyOn(accountApi, 'getAppConfig').mockImplementation(async ({ openId }) => ({ openId, notifyOn: 1 }))
  const logOut = vi.spyOn(accountApi, 'logOut').mockImplementation(async () => {
    // Not awaited: the second caller is expected to wait for the running logout, which can't end
    // before this mock returns, so awaiting it would hang.
    void store.LOG_OUT().then(() => order.push('second caller'))
    // Lets pending promise callbacks run. A second call that ended too early would get into
    // `order` before 'reply'.
    await vi.advanceTimersByTimeAsync(0)
    order.push('reply')
    // The stored login disappears while the logout is still running, which must not keep it from
    // finishing.
    Storage.removeItem('userInfo')
  })
  await store.LOG_OUT()
  expect(order[0]).toBe('reply')
  expect(logOut).toHaveBeenCalledOnce()
  expect(heard).toHaveBeenCalledOnce()
  expect(store.userInfo).toEqual({})
  // The visitor's settings arrive after `LOG_OUT` has resolved, hence the wait. The reply's
  // `notifyOn` of 1 is stored as true.
  await vi.waitFor(() => expect(store.appInfo.openId).toBe('visitor'))
  expect(Storage.getItem('notifyOn')).toBe(true)
  expect(Storage.getItem('logOutFlag')).toBeUndefined()
  // The flag is set by a timer: not there yet on the line before, and '1' after another 200 ms.
  vi.advanceTimersByTime(200)
  expect(Storage.getItem('logOutFlag')).toBe('1')
})

test('a logout after an expiry is announced without the server, and nothing of the account stays', async () => {
  // Without a stored login there is nothing to end at the server, so `logOut` isn't called and its
  // rejection never comes up. The announcement and the removal of the account's row and picture
  // still have to happen.
  Storage.removeItem('userInfo')
  const logOut = vi.spyOn(accountApi, 'logOut').mockRejectedValue('Network Error')
  const forgotten = vi.spyOn(accountApi, 'deleteUserInfo').mockResolvedValue(undefined)
  const picture = vi.spyOn(AvatarManager, 'Delete').mockResolvedValue()
  await useCommonStore().LOG_OUT()
  expect(heard).toHaveBeenCalledOnce()
  expect(forgotten).toHaveBeenCalledOnce()
  expect(picture).toHaveBeenCalledOnce()
  expect(logOut).not.toHaveBeenCalled()
})

// A network failure leaves the user signed in and nothing is announced. An expired login is over
// at the server already, so the same failed call ends it here too.
test.each([
  ['Network Error', false],
  [new LoginExpired('status 401'), true],
])('a logout that fails with %s ends the login: %s', async (failure, isOver) => {
  const store = useCommonStore()
  // The new store is given the account directly, so that there is something to keep or to lose.
  store.SET_DATA({ key: 'userInfo', value: login })
  vi.spyOn(accountApi, 'logOut').mockRejectedValue(failure)
  vi.spyOn(accountApi, 'reloadUserInfo').mockRejectedValue(failure)
  await store.LOG_OUT()
  expect(store.userInfo).toEqual(isOver ? {} : login)
  expect(heard).toHaveBeenCalledTimes(isOver ? 1 : 0)
})

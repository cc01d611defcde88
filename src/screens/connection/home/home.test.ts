/*
 * Runs the account card and the settings dialog of the start screen without their pages: `use`
 * mounts each composable in a small app of its own and hands back what it returns. Both are
 * created once and share one store and one event bus. The tests send bus events or write the
 * store, then read the composables' refs. State therefore carries over from test to test, except
 * for what `beforeEach` sets back.
 */
import { createApp, h } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { AvatarManager } from '@/state/avatar'
import { useCommonStore } from '@/state/common-store'
import { useAccountCard } from './account-card'
import { useSettingsDialog } from './settings-dialog'

/**
 * Vitest moves `vi.mock` above the imports, so the spies that the factories use have to exist that
 * early; plain constants would not be initialised yet.
 */
const { minimised, error } = vi.hoisted(() => ({ minimised: vi.fn(), error: vi.fn() }))
vi.mock('@/base/bridge', () => ({ hybridBridge: minimised }))
vi.mock('@/ui-kit/feedback/message', () => ({ $message: { error } }))

const login = vi.fn()
const checkAvatar = vi.spyOn(AvatarManager, 'checkAvatar').mockResolvedValue()
const LoginDialog = { render: () => null, methods: { show: login } }

/** The part of the start screen that the composable needs. */
function use<T>(composable: () => T): T {
  // `mount` runs `setup` synchronously, so the result is assigned before `use` returns it.
  let result!: T
  const setup = () => {
    result = composable()
    return () => h(LoginDialog, { ref: 'login_dialog' })
  }
  // The app is never unmounted: the composable's bus subscriptions have to last for the whole
  // file.
  createApp({ setup }).mount(document.createElement('div'))
  return result
}

const store = useCommonStore()
const account = use(useAccountCard)
const settings = use(useSettingsDialog)

beforeEach(() => {
  // Forgets the recorded calls but keeps the implementations, so `checkAvatar` goes on resolving
  // at once.
  vi.clearAllMocks()
  setStorageBackend(memoryBackend())
  Object.assign(store, { userInfo: {}, netStatus: true })
  account.showAccountDialog.value = false
})

test('the account card shows whose account it is, with its picture from this computer if it is there', () => {
  expect(account.accountName.value).toBe('Sign in')
  store.userInfo = { token: 't', nickName: 'Ann', smallAvatar: 'https://pictures.example/ann.png' }
  expect(account.accountName.value).toBe('Ann')
  expect(account.avatarImg.value).toBe('https://pictures.example/ann.png')
  eventBus.emit(EVENT_BUS_ENUM.SET_LOCAL_SMALL_AVATAR, '/Users/ann/small-avatar.png')
  // Both kinds of path end up with two slashes after the scheme: the leading one of `/Users` adds
  // no third, and the backslashes of `C:\data` are turned round.
  expect(account.avatarImg.value).toBe('localapp://Users/ann/small-avatar.png')
  eventBus.emit(EVENT_BUS_ENUM.SET_LOCAL_SMALL_AVATAR, 'C:\\data\\small-avatar.png')
  expect(account.avatarImg.value).toBe('localapp://C:/data/small-avatar.png')
  // `beforeEach` doesn't reset the local picture, so it is cleared here, or it would show in later
  // tests.
  eventBus.emit(EVENT_BUS_ENUM.CLEAR_LOCAL_SMALL_AVATAR)
})

test('who is signed in is not asked to sign in while the account is being read', () => {
  // The token is in storage while the store is still empty.
  setStorageBackend(memoryBackend({ userInfo: { token: 't' } }))
  store.userInfo = {}
  expect(account.accountName.value).toBe('Account center')
})

test('a click on the card opens the login, or the account of who is signed in', () => {
  eventBus.emit(EVENT_BUS_ENUM.OPEN_LOGIN_DIALOG)
  expect(login).toHaveBeenCalledOnce()
  setStorageBackend(memoryBackend({ userInfo: { token: 't' } }))
  store.userInfo = { token: 't', smallAvatar: 'https://pictures.example/ann.png' }
  account.clickAvatar()
  // Still the one call from the event above: the click added none.
  expect(login).toHaveBeenCalledOnce()
  expect(account.showAccountDialog.value).toBe(true)
  expect(checkAvatar).toHaveBeenCalledWith('https://pictures.example/ann.png')
})

test('offline nobody can sign in, and is told so', () => {
  store.netStatus = false
  account.clickAvatar()
  expect(error).toHaveBeenCalledWith('Network error. Check your network connection')
  expect(login).not.toHaveBeenCalled()
})

test.each([
  ['from the mirrored picture the window steps back', true, false, 1],
  ['from this window it stays', false, false, 0],
  ['it stays, too, when the device has gone meanwhile', true, true, 0],
])('after the settings were opened %s', (_, isFromMirror, isGone, times) => {
  // `onClose` minimises the window in a timeout, which fake timers let the test run out at once.
  vi.useFakeTimers()
  eventBus.emit(EVENT_BUS_ENUM.OPEN_SETTING_DIALOG, isFromMirror)
  expect(settings.showSetupDialog.value).toBe(true)
  // The disconnect clears the mark that the opening event set, so closing leads nowhere.
  if (isGone) eventBus.emit(EVENT_BUS_ENUM.DEVICE_DISCONNECT, {})
  settings.onClose()
  vi.runAllTimers()
  vi.useRealTimers()
  expect(settings.showSetupDialog.value).toBe(false)
  expect(minimised).toHaveBeenCalledTimes(times)
})

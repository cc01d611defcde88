/*
 * Plays the sync service and the user against the account dialogs. Messages go out on the global
 * topic, buttons are pressed on whichever box is showing, and the result is read from the box
 * name, the wait text, the commands sent and the store. The sync channel, the toasts and some
 * store actions are replaced; the dialog flows and their message routing are real. Each test gets
 * a fresh store, storage and effect scope, and fake timers stand in for the pauses between steps.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { checkLocalDataMode, UseLoginMode } from '@/base/common/app-vocabulary'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { isLogin } from '@/base/common/user'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { PubSub } from '@/base/topics'
import { useCommonStore } from '@/state/common-store'
import { useSyncSwitches } from '../../settings/sync/sync-switches'
import { useGlobalMessages } from '../global-messages'
import { openLogins } from '../login/open-logins'
import { LoadText } from '../vocabulary'
import { useAccountDialogs } from './account-dialogs'

/**
 * vi.mock() calls are moved above the imports, so what their factories use has to be hoisted with
 * them; plain constants would not be initialised yet.
 */
const { sent, toast } = vi.hoisted(() => ({ sent: [] as string[], toast: vi.fn() }))
vi.mock('@/sync/sync-listener', () => ({ triggerNotice: async ({ cmd }: { cmd: string }) => sent.push(cmd) }))
vi.mock('@/ui-kit/feedback/message', () => ({ $message: { error: toast, info: toast } }))
vi.mock('@/state/avatar', () => ({ AvatarManager: { Delete() {} } }))

const { LOG_IN, LOG_OUT, SKIP_LOGIN } = checkLocalDataMode
const announced = vi.fn()
const showLogin = vi.fn()
let scope: EffectScope
let store: ReturnType<typeof useCommonStore>
let dialogs: ReturnType<typeof useAccountDialogs>

const receive = (cmd: string, exdata?: string) => PubSub.publish('QUOR_SYNC_GLOGAL_MESSAGE', { cmd, exdata })
/**
 * Gives back what the button's handler returns, so a test can await the asynchronous ones. It
 * throws when no box is open or the box lacks that button.
 */
const press = (button: 'confirm' | 'cancel') => dialogs.box.value![button]!.run()
/**
 * The box comes first and the overlay's text second. An empty list means that neither is showing.
 */
const shown = () => [dialogs.dialogName.value, dialogs.loadText.value].filter(Boolean)

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('__metaData', { isMainWindow: true })
  setStorageBackend(memoryBackend({ userInfo: { token: 't', openId: 'ann' }, spaceFull: { flag: true } }))
  setActivePinia(createPinia())
  store = useCommonStore()
  Object.assign(store, { checkLoginMode: UseLoginMode.LAST_MODE, appInfo: { openId: 'ann' } })
  // CLEAR_USER does nothing here, so a login that vanishes on an expiry was not removed by it.
  for (const action of ['LOG_OUT', 'CLEAR_USER', 'INIT_ACCOUNT_SETUP_INFO'] as const) store[action] = vi.fn()
  store.changeSettings = async (changes) => void Object.assign(store.appInfo, changes)
  eventBus.on(EVENT_BUS_ENUM.LOGIN, announced)
  // The flows register a watcher and dispose hooks, which need an active scope, as a component's
  // setup would give them.
  scope = effectScope()
  scope.run(() => useGlobalMessages((dialogs = useAccountDialogs(showLogin)).handlers))
})

afterEach(() => {
  // Ends the topic subscription and the logout's watcher; otherwise the dialogs of earlier tests
  // would go on answering messages.
  scope.stop()
  eventBus.off()
  // Emptied in place, because the mocked triggerNotice() pushes to this very array.
  sent.length = 0
  vi.clearAllMocks()
  vi.useRealTimers()
})

// The columns are the answer, the mode, what is showing afterwards, the commands sent after the
// check, and how often a login is announced.
test.each([
  ['0', LOG_OUT, ['CONFIRM_LOGOUT'], [], 0],
  ['0', LOG_IN, [], [], 1],
  ['0', SKIP_LOGIN, [], [], 0],
  ['1', LOG_OUT, ['CHECK_SYNC_MODAL'], [], 0],
  ['1', LOG_IN, [], ['SAVE_DATA_AND_SYNC_COMMON'], 1],
  ['2', LOG_IN, [LoadText.CLEAR_DATA_TEXT], ['CHANGE_ACCOUNT_CLEAR_SYNCED_COMMON'], 0],
])('the local-data answer %s in the mode %s', (answer, mode, seen, commands, logins) => {
  store.checkLocalDataMode = mode
  // Any value but "1" starts the local-data check whatever the mode, so the login rows send that
  // command first too.
  receive('IS_HAS_ALL_SYNC_COMMON', '0')
  expect(shown()).toEqual([LoadText.DATA_CHECK_TEXT])
  receive('IS_HAS_LOCAL_DIRTY_DATA_COMMON', answer)
  // The longest row needs two steps of 200 ms: the save command waits one before sendLogIn(),
  // which waits another before it emits LOGIN.
  vi.advanceTimersByTime(400)
  expect(shown()).toEqual(seen)
  expect(sent).toEqual(['CHECK_LOCAL_DATA_COMMON', ...commands])
  expect(announced).toHaveBeenCalledTimes(logins)
  // An answer uses the mode up: a logout has to set LOG_OUT again before its next check.
  expect(store.checkLocalDataMode).toBe(LOG_IN)
})

test('a sync that fails or stays silent leaves the question; a full space ends in the logout, and is told once', async () => {
  store.checkLocalDataMode = LOG_OUT
  receive('IS_HAS_LOCAL_DIRTY_DATA_COMMON', '1')
  await press('confirm')
  // The overlay gives up after 601,000 ms. At 600,000 it still shows, while the sync command went
  // out at 200; the next 1,000 ms bring the timeout and its toast.
  vi.advanceTimersByTime(600_000)
  expect(sent).toEqual(['SYNC_LOCAL_DIRTY_DATA_COMMON'])
  expect(shown()).toEqual(['CHECK_SYNC_MODAL', LoadText.SYNC_DATA_TEXT])
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual(['CHECK_SYNC_MODAL'])
  await press('confirm')
  receive('FINISH_SYNC_LOCAL_DIRTY_DATA_COMMON', '1')
  expect(shown()).toEqual(['CHECK_SYNC_MODAL'])
  expect(toast.mock.calls.join()).toMatch(/^Service\s+error,Sync failed/)

  receive('CLOUD_SPACE_FULL')
  // "Sync now" left a logout pending, so confirming the notice carries that logout out.
  press('confirm')
  expect(store.LOG_OUT).toHaveBeenCalledOnce()
  // The timer that switches "spaceFull" off after 300 ms hasn't run yet, so it is the
  // "sfTipsComplete" flag that holds the second notice back.
  receive('CLOUD_SPACE_FULL')
  expect(shown()).toEqual([])
})

test.each([
  ['cancelled', () => press('cancel')],
  ['finished', () => press('confirm')],
  ['broken off, as the sync service has gone', () => receive('SYNC_NOTIFI_CLOSE')],
])('a logout that was %s leaves a later answer about local data to the login', async (_, end) => {
  store.SET_LOGIN_MODE(UseLoginMode.ACTIVE_MODE)
  store.SET_CHECK_DATA_MODE(LOG_OUT)
  receive('LOGOUT_DIALOG')
  // The logout's watcher has to see the box open first. If it opened and closed within one tick,
  // the watched values would look unchanged and the modes would not be reset.
  await nextTick()
  await end()
  await nextTick()
  expect([store.checkLocalDataMode, store.checkLoginMode]).toEqual([LOG_IN, UseLoginMode.LAST_MODE])
  receive('IS_HAS_LOCAL_DIRTY_DATA_COMMON', '0')
  expect(shown()).toEqual([])
})

test.each([
  ['confirm', ['CLEAR_ALL_LOCAL_DATA_COMMON']],
  ['cancel', []],
] as const)('after an expiry the local data is only cleared when asked for: %s', async (button, commands) => {
  receive('TOKEN_EXPIRE', 'client')
  expect(isLogin()).toBe(false)
  await press('confirm')
  expect(showLogin).toHaveBeenCalledOnce()
  // The login dialog is a mock, so the test itself reports that it was closed without a login.
  dialogs.askToClear()
  expect(sent).toEqual([])
  press(button)
  expect(sent).toEqual(commands)
  // Both buttons log out; they differ in the clearing command alone.
  expect(store.LOG_OUT).toHaveBeenCalledOnce()
})

test('a refused token is no expiry during a logout, but is one after the server has refused that', async () => {
  store.checkLoginMode = UseLoginMode.ACTIVE_MODE
  receive('LOGOUT_DIALOG')
  receive('TOKEN_EXPIRE', 'client')
  expect([shown(), isLogin()]).toEqual([['CONFIRM_LOGOUT'], true])
  // The mode stays ACTIVE_MODE until the logout has ended, then falls back to LAST_MODE, which
  // lets the next refusal count as an expiry.
  await press('confirm')
  expect(toast, 'the user is told that the logout has failed').toHaveBeenCalledOnce()
  receive('TOKEN_EXPIRE', 'client')
  expect([shown(), isLogin()]).toEqual([['TOKEN_EXPIRE_MODAL'], false])
})

test('an expiry comes in the way of neither the login nor its questions, and ends with a login', async () => {
  receive('TOKEN_EXPIRE', 'client')
  await press('confirm')
  // The first expiry has set RELIST_MODE, in which a refusal counts even without an account. The
  // open login is what holds this one back.
  openLogins.count = 1
  receive('TOKEN_EXPIRE', 'client')
  expect(shown()).toEqual([])
  // The counter belongs to the module and outlives the scope; left at 1, it would keep later
  // expiries from being taken.
  openLogins.count = 0
  dialogs.askToClear()
  receive('TOKEN_EXPIRE', 'client')
  expect(shown()).toEqual(['clearLocalData'])
  receive('LOGIN_SUCCESS_HANDLE')
  expect(shown()).toEqual([])
})

test.each([
  ['yes', () => press('confirm'), [false, true, false], ['OPEN_SYNC_BUTTON']],
  ['no', () => press('cancel'), [false, false, false], []],
  ['the sync service has gone', () => receive('SYNC_NOTIFI_CLOSE'), [false, false, false], []],
])('of two sync switches turned on, the later one takes the answer: %s', async (_, answer, values, commands) => {
  const { syncSwitchList, move } = scope.run(useSyncSwitches)!
  for (const entry of syncSwitchList.value.slice(0, 2)) move(entry, true)
  receive('IS_HAS_LOCAL_DIRTY_DATA_SINGLE', '1')
  answer()
  // Lets promises that are still pending settle without moving the clock.
  await vi.advanceTimersByTimeAsync(0)
  expect(syncSwitchList.value.map(({ value }) => value)).toEqual(values)
  expect(sent).toEqual(commands)
})

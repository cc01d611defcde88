/** The main window and the small ones, as pages, the menu and the system drive them. */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { fakeLogByWeb } from '@/base/common/log'
import { memoryBackend, setStorageBackend, Storage } from '@/base/common/storage'
import { addBridges, initBridgeListener } from '@/base/main/bridge'
import { textOf } from '@/base/main/texts'
import { app } from '@/platform/main/app'
import { deliver } from '@/platform/main/channels'
import type { ChromiumWindow } from '@/platform/main/chromium/window'
import { pretend } from '@/platform/main/facts'
import { power } from '@/platform/main/power'
import { shown } from '@/platform/main/shown'
import { openWindowsWithoutBrowser } from '@/platform/testing/main/windows'
import { openWindow, type AppWindow } from '@/platform/main/windows'
import { macWindowOperations } from '../bridge/mac-window-operations'
import { windowOperations } from '../bridge/window-operations'
import { answerForMainWindow } from '../channels/main-window'
import { createGlobals } from '../globals'
import { getMenuTemplate } from '../menu'
import { RelationServiceManager } from '../services/mac-services'
import { createWindow } from './main-window'
import { createConnectDeviceWindow, createPhoneSyncWindow, relayToNotificationWindows } from './notification-windows'

// Keeps the real `WindowStateKeeper` from reading or writing `window-state.json`, so no test
// starts with the bounds another one left.
vi.mock('./window-state')
// The waits of the notification windows go through `sleep` here, so that the tests can move them
// on with the faked clock.
vi.mock('node:timers/promises', async () => ({ setTimeout: (await import('@/base/common/sleep')).sleep }))

globalThis.__log = fakeLogByWeb()
const sentTo = openWindowsWithoutBrowser()
const quit = vi.spyOn(app, 'quit').mockReturnValue()
initBridgeListener(() => true)
addBridges('common', windowOperations)
addBridges('mac', macWindowOperations)
answerForMainWindow()
// The handlers are registered once for all tests, while the windows are made anew before each.
// They work because they look the windows up when a message comes.
relayToNotificationWindows()
let main: AppWindow

beforeEach(async () => {
  vi.useFakeTimers()
  setStorageBackend(memoryBackend())
  createGlobals(0)
  await createWindow()
  main = globalThis.__mainWindow!
})
afterEach(() => {
  vi.useRealTimers()
  // `power` outlives a test. A listener left on it would hear the unlocks of the next one too.
  power.removeAllListeners()
  quit.mockClear()
})

const onMac = () => onTestFinished(pretend({ platform: 'darwin' }))
/**
 * Reads `main` at the time of the call, so the message comes from the page of the current test's
 * window.
 */
const tell = (channel: string, ...args: unknown[]) => deliver(main.page, channel, args)
const heard = () => sentTo(main).map(([channel]) => channel)

/** Calls a bridge method as the main page, and returns the reply's data or error. */
function call(bridgeName: string, data?: object) {
  tell('postMessage', { bridgeName, data, cid: 1 })
  // Takes the newest reply, which must have been sent by the time `tell` returns. A method that
  // answers later would yield an earlier call's reply or nothing, and the shared `cid` of 1
  // wouldn't show it.
  const [, reply] = sentTo(main).findLast(([channel]) => channel === 'receiveMessage') ?? []
  const { data: answer, error } = (reply ?? {}) as { data?: unknown; error?: unknown }
  return error ?? answer
}

function openLoginWindow() {
  const window = openWindow({ width: 400, height: 300 })
  // The bridge methods find the window by this name, which the tests pass as `moduleName`.
  globalThis.__windows.set('welcome', window)
  return window
}

test.each(['common', 'mac'])('%s: a window collapsed to both widths returns to its first size', (module) => {
  main.setBounds({ width: 1200, height: 850 })
  call(`${module}/collapse`, { isExpand: true, isCollapse: false })
  expect(main.getContentSize()).toEqual({ width: 148, height: 850 })
  // The window is already 148 wide when it is collapsed again. That width must not replace the
  // remembered 1200, or `uncollapse` would end at 148.
  call(`${module}/collapse`, { isExpand: false, isCollapse: true })
  expect([main.getContentSize().width, main.looks.resizable]).toEqual([80, false])
  call(`${module}/uncollapse`)
  expect([main.getContentSize(), main.looks.resizable]).toEqual([{ width: 1200, height: 850 }, true])
})

test.each([
  ['setMainWindowFullScreen', undefined],
  ['mac/mainWindowMaximize', undefined],
  ['mac/setSlaveWindowFullScreen', { moduleName: 'mainWindow' }],
])('%s maximises, and then gives the size back', (method, data) => {
  // The entries are evaluated in order, so the state is asked for after the switch. The same
  // method called again below switches back.
  expect([call(method, data), call('getMainWindowISMaximize')]).toEqual([{ isMax: true }, { isMax: true }])
  expect([call(method, data), main.getContentSize()]).toEqual([{ isMax: false }, { width: 872, height: 800 }])
})

test('a page hears what happens to its window, once it is mounted and once for each event', () => {
  main.minimize()
  // The page is loaded anew.
  for (const _start of [1, 2]) tell('WINDOW_MOUNTED')
  main.restore()
  // Neither the minimising before the page was mounted nor a second copy of `restore` may show up,
  // although the page reported itself twice.
  expect(sentTo(main).filter(([channel]) => channel === 'window/event')).toEqual([['window/event', 'restore']])
})

test('a page that comes late takes the question about it away, and is not loaded again', async () => {
  const { page } = main as ChromiumWindow
  const load = vi.spyOn(page, 'load')
  page.emit('load-failed', -1, 'too slow')
  await vi.waitFor(() => expect(shown.dialogs).toHaveLength(1))
  page.emit('loaded')
  await vi.waitFor(() => expect(shown.dialogs).toEqual([]))
  // Gives a load that the withdrawn question might still set off the time to happen, before its
  // absence is checked.
  await vi.advanceTimersByTimeAsync(1)
  expect(load).not.toHaveBeenCalled()
})

test('a page that fails because the program ends is neither asked about nor loaded again', async () => {
  const { page } = main as ChromiumWindow
  await textOf('crash-title')
  app.isEnding = true
  // `app` is shared by the tests, so the flag has to be taken back even if this one fails.
  onTestFinished(() => void (app.isEnding = false))
  page.emit('load-failed', -1, 'The browser has ended')
  await vi.advanceTimersByTimeAsync(1)
  expect(shown.dialogs).toEqual([])
})

test('the login window and the main window take turns, and a missing window is an error', async () => {
  const welcome = { moduleName: 'welcome' }
  // No login window is registered yet, so `call` returns the reply's error instead of its data.
  expect(call('setWindowToTop', welcome)).toMatchObject({ code: -1 })
  const login = openLoginWindow()
  expect(call('hasWindowOpen', welcome)).toEqual({ hasWindow: true, isMainWindow: false, isActive: true })
  call('showLoginWindow', welcome)
  tell('OPEN_MAIN_BROWSER')
  // As long as the login window is there, the request to open the main window must not bring it
  // up. The same request succeeds at the end, once the login window is gone.
  expect([login.isVisible(), main.isVisible()]).toEqual([true, false])

  call('triggerLoginSuccess', welcome)
  await vi.advanceTimersByTimeAsync(400)
  expect([heard().includes('LOGIN_IN'), main.isVisible()]).toEqual([true, true])
  expect(call('hasWindowOpen', welcome)).toEqual({ hasWindow: false })
  main.hide()
  tell('OPEN_MAIN_BROWSER')
  expect(main.isVisible()).toBe(true)
})

test.each([
  ['a page', () => tell('OPEN_MAIN_BROWSER')],
  ["the menu's feedback item", () => getMenuTemplate().at(-1)!.submenu![1]!.click!()],
])('%s brings a minimised main window back', (_who, bringBack) => {
  onMac()
  main.minimize()
  bringBack()
  expect(main.isMinimized()).toBe(false)
})

// Mode 0 only hides the window, unless the quit comes from the Dock. Mode 1 closes it when the
// tasks are done; otherwise the program is asked to quit and the window stays open and visible.
test.each([
  // close mode, quitting from the Dock, the page's tasks are done, and what becomes of the window
  ['0', false, true, 'hidden'],
  ['0', true, true, 'closed'],
  ['1', false, true, 'closed'],
  ['1', false, false, 'asks to quit'],
] as const)('macOS: close mode %s, from the Dock %s, tasks done %s: %s', (mode, fromDock, isDone, outcome) => {
  onMac()
  Storage.setItem('closeMode', mode as never)
  Object.assign(globalThis, { __quitFromDock: fromDock, __quitFlag: isDone })
  main.close()
  // All three outcomes are compared at once. The computed key turns just the expected one to true,
  // so a window that closes and also asks to quit fails the test.
  expect({
    closed: main.isDestroyed(),
    hidden: !main.isDestroyed() && !main.isVisible(),
    'asks to quit': quit.mock.calls.length > 0,
  }).toEqual({ closed: false, hidden: false, 'asks to quit': false, [outcome]: true })
})

test('macOS: before an update the services are stopped, and only then the program quits', async () => {
  onMac()
  const services = RelationServiceManager.getInstance()
  // Held open by the test, so that the state between the start and the end of the stopping can be
  // looked at.
  const stopped = Promise.withResolvers<0>()
  vi.spyOn(services, 'killRelationService').mockReturnValue(stopped.promise)
  services.setKillServiceflags()
  services.setRestartNowflags()
  main.close()
  // While the services are still stopping, the page has been told, but the window must live and
  // `quit` must not have been called.
  expect([heard(), main.isDestroyed(), quit.mock.calls]).toEqual([['SERVICE_STOPPING_MESSAGE'], false, []])
  stopped.resolve(0)
  // Moves the clock by nothing, but lets the code that waits for the promise run.
  await vi.advanceTimersByTimeAsync(0)
  expect([heard().at(-1), quit.mock.calls.length]).toEqual(['SERVICE_STOP_COMPLETE_MESSAGE', 1])
})

test.each([
  [undefined, 0],
  [47, 0],
  [48, 1],
])('macOS: two unlocks %s hours after the last check ask for %i more', (hours, checks) => {
  onMac()
  // With no hours, `undefined` is stored in place of a time, which stands for no earlier check.
  // The faked clock stands still, so 48 hours are met exactly.
  Storage.setItem('updateTime', hours && Date.now() - hours * 3_600_000)
  power.emit('unlock')
  // The second unlock follows at once and must not ask again, so 48 hours give one message and not
  // two.
  power.emit('unlock')
  expect(heard().filter((channel) => channel === 'MAC_CHEK_UPDATE_AGAIN')).toHaveLength(checks)
})

test('macOS: a notification window is filled, shown higher up, and takes an unseen main window with it', async () => {
  onMac()
  createPhoneSyncWindow()
  const prompt = globalThis.__transparentWindows.get('phonesync')!
  // Only the last name gets through: `phonelink` has a relay but no window here, and `toString` is
  // merely inherited by the relay table, which `Object.hasOwn` rules out.
  for (const name of ['phonelink', 'toString', 'phonesync']) tell('NOTIFICATION_RECEIVE_MESSAGE', name, name)
  tell('SHOW_PHONE_SYNC_NOTIFICATION')
  // The work area is 1440 by 900. So x is 1440 - 357 = 1083, and y is 900 - 312 = 588, less the
  // rise of 130, which gives 458.
  expect(prompt.getBounds()).toEqual({ x: 1083, y: 458, width: 318, height: 300 })
  tell('HIDE_PHONE_SYNC_NOTIFICATION')
  expect(sentTo(prompt)).toEqual([
    ['NOTIFICATION_BROADCAST_MESSAGE', 'phonesync'],
    ['CHANGE_PHONE_SYNC_NOTIFY_VALUE', false],
  ])
  await vi.advanceTimersByTimeAsync(200)
  // The 200 ms for fading out are over, but on macOS the prompt stays until the main page has
  // reported its visibility. Hiding it earlier would bring the main window forward.
  expect(prompt.isVisible()).toBe(true)
  tell('GET_MAIN_WINDOW_VISIBLITY_STATE_REPLY', { visibleState: 'hidden' })
  await vi.advanceTimersByTimeAsync(0)
  expect([prompt.isVisible(), main.isVisible()]).toEqual([false, false])
})

test('a hidden prompt leaves the task bar, but not while its page still loads what it is to show', async () => {
  createPhoneSyncWindow()
  const prompt = globalThis.__transparentWindows.get('phonesync')!
  // Hiding passes over a page that is still asleep, so a message has to come first.
  tell('NOTIFICATION_RECEIVE_MESSAGE', 'phonesync', 'the first notice')
  tell('HIDE_PHONE_SYNC_NOTIFICATION')
  tell('NOTIFICATION_RECEIVE_MESSAGE', 'phonesync', 'the second notice')
  // More than the 200 ms of fading, the 1000 ms after a message and the 10 000 ms for an answer
  // together. So only the missing `loaded` can hold the window back.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(prompt.isDestroyed()).toBe(false)
  ;(prompt.page as unknown as EventEmitter).emit('loaded')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(prompt.isDestroyed()).toBe(true)
  // The old window's place in the map is taken by a new one, ready for the next prompt.
  expect(globalThis.__transparentWindows.get('phonesync')!.isDestroyed()).toBe(false)
})

test("the connect-device window's choice raises the main window and reaches its page", () => {
  createConnectDeviceWindow()
  // Hidden first, so that its being visible afterwards is due to the choice.
  main.hide()
  tell('CONNECT_DEVICE_USB', { id: 'serial' })
  expect([main.isVisible(), sentTo(main).at(-1)]).toEqual([true, ['CONNECT_DEVICE_USB', { id: 'serial' }]])
})

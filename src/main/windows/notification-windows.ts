/**
 * Small windows near the corner of the screen that show a prompt without bringing the main window up. Pages ask
 * for them by channel, and the main window's page fills them through a relay.
 */
import { APP_MESSAGE_ENUM, NOTIFICATION_MESSAGE_ENUM as N, WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { openMainWindow, raiseMainWindow } from '@/base/main/main-window'
import type { ToMain } from '@/platform/common/channels'
import { on, once } from '@/platform/main/channels'
import { displays } from '@/platform/main/displays'
import { isMac } from '@/platform/main/facts'
import { setTimeout as wait } from 'node:timers/promises'
import { openWindow, type AppWindow } from '@/platform/main/windows'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { NOTIFICATION_URL_MAP, NotificationWindow } from './page-addresses'

declare module '@/platform/common/channels' {
  interface ToMain {
    SHOW_CONNECT_DEVICE_NOTIFICATION: () => void
    HIDE_CONNECT_DEVICE_NOTIFICATION: () => void
    [ConnectionRendererEvent.CONNECT_DEVICE_USB]: ToPage[ConnectionRendererEvent.CONNECT_DEVICE_USB]
  }
}

interface NotificationWindowFacts {
  /** The window's name in the log. */
  label: string
  width: number
  height: number
  /** From the work area's right and bottom edge to the window's left and top. */
  right: number
  bottom: number
  show: keyof ToMain
  hide: keyof ToMain
  /** The channel that tells the page that its window is hidden. */
  hidden?: HiddenChannel
  metaData?: Record<string, unknown>
}

type HiddenChannel =
  | N.CHANGE_PHONE_SYNC_NOTIFY_VALUE
  | N.CHANGE_PHONE_LINK_NOTIFY_VALUE
  | N.CHANGE_DISCONNECT_PROMPT_NOTIFY_VALUE
  | N.CHANGE_NOTE_SYNC_NOTIFY_VALUE

const WINDOWS: Record<NotificationWindow, NotificationWindowFacts> = {
  [NotificationWindow.PHONE_SYNC]: {
    label: 'PHONE_SYNC',
    ...{ width: 318, height: 300, right: 357, bottom: 312 },
    show: N.SHOW_PHONE_SYNC_NOTIFICATION,
    hide: N.HIDE_PHONE_SYNC_NOTIFICATION,
    hidden: N.CHANGE_PHONE_SYNC_NOTIFY_VALUE,
    metaData: { windowCollapse: true, moduleName: 'phonesync' },
  },
  [NotificationWindow.PHONE_LINK]: {
    label: 'PHONE_LINK',
    ...{ width: 390, height: 204, right: 427, bottom: 212 },
    show: N.SHOW_PHONE_LINK_NOTIFICATION,
    hide: N.HIDE_PHONE_LINK_NOTIFICATION,
    hidden: N.CHANGE_PHONE_LINK_NOTIFY_VALUE,
  },
  [NotificationWindow.DISCONNECT_PROMPT]: {
    label: 'DISCONNECT_PROMPT',
    ...{ width: 402, height: 395, right: 427, bottom: 398 },
    show: N.SHOW_DISCONNECT_PROMPT_NOTIFICATION,
    hide: N.HIDE_DISCONNECT_PROMPT_NOTIFICATION,
    hidden: N.CHANGE_DISCONNECT_PROMPT_NOTIFY_VALUE,
  },
  [NotificationWindow.NOTE_SYNC]: {
    label: 'NOTE_SYNC',
    ...{ width: 380, height: 146, right: 420, bottom: 184 },
    show: N.SHOW_NOTE_SYNC_NOTIFICATION,
    hide: N.HIDE_NOTE_SYNC_NOTIFICATION,
    hidden: N.CHANGE_NOTE_SYNC_NOTIFY_VALUE,
  },
  [NotificationWindow.CONNECT_DEVICE]: {
    label: 'CONNECT_DEVICE',
    ...{ width: 300, height: 395, right: 314, bottom: 400 },
    show: 'SHOW_CONNECT_DEVICE_NOTIFICATION',
    hide: 'HIDE_CONNECT_DEVICE_NOTIFICATION',
  },
}

/** A shown window stands this much higher than where it was made. */
const RISE = 130
/** The page fades out first. */
const HIDE_AFTER_MS = 200
/** A page that has got a message shows its window within this time, unless the computer is busy. */
const ANSWERED_MS = 1000
const ANSWERED_AT_LAST_MS = 10_000

/** When each window's page last got a message. */
const lastMessages = new WeakMap<AppWindow, number>()
/** Settles when the window's page has loaded, and so has got the messages that were sent before. */
const arrivals = new WeakMap<AppWindow, Promise<void>>()

export const createPhoneSyncWindow = () => createNotificationWindow(NotificationWindow.PHONE_SYNC)
export const createPhoneLinkWindow = () => createNotificationWindow(NotificationWindow.PHONE_LINK)

export function createVireZuzaWindow() {
  createNotificationWindow(NotificationWindow.NOTE_SYNC)
  on(N.MOVE_MAIN_WINDOW_TOP, () => {
    openMainWindow()?.show()
    __log.info('set main window on top')
    void hideNotificationWindow(NotificationWindow.NOTE_SYNC)
  })
}

/** Hands the user's wish to connect a device at the cable to the main window's page. */
export function createConnectDeviceWindow() {
  createNotificationWindow(NotificationWindow.CONNECT_DEVICE)
  on(ConnectionRendererEvent.CONNECT_DEVICE_USB, (_sender, request) => {
    raiseMainWindow()
    openMainWindow()?.page.send(ConnectionRendererEvent.CONNECT_DEVICE_USB, request)
  })
}

/** Its page speaks the program's language, and hands the user's choice to the main window's page. */
export function createDisconnectPromptWindow() {
  createNotificationWindow(NotificationWindow.DISCONNECT_PROMPT)
  const { USB_CONNECT_TO_PHONE, OPEN_CLEAR_TASK_SETTING, SEND_APP_TASK_CLOSE } = ConnectionRendererEvent
  on(APP_MESSAGE_ENUM.APP_LANG_SCHEME_CHANGE, (_sender, change) => {
    const { page } = windowNamed(NotificationWindow.DISCONNECT_PROMPT)
    if (!page.isAsleep) page.send(APP_MESSAGE_ENUM.APP_LANG_SCHEME_SYNC, change)
  })
  on(USB_CONNECT_TO_PHONE, (_sender, device, isConfirmed) => {
    raiseMainWindow()
    openMainWindow()?.page.send(USB_CONNECT_TO_PHONE, device, isConfirmed)
  })
  on(OPEN_CLEAR_TASK_SETTING, (_sender, deviceId) => openMainWindow()?.page.send(OPEN_CLEAR_TASK_SETTING, deviceId))
  on(SEND_APP_TASK_CLOSE, (_sender, deviceId) => openMainWindow()?.page.send(SEND_APP_TASK_CLOSE, deviceId))
}

/** Only for a window that was created. */
const windowNamed = (name: NotificationWindow) => globalThis.__transparentWindows.get(name)!

function createNotificationWindow(name: NotificationWindow) {
  createTransparentWindow(name)
  on(WINDOWS[name].show, () => showNotificationWindow(name))
  on(WINDOWS[name].hide, () => void hideNotificationWindow(name))
}

function createTransparentWindow(name: NotificationWindow) {
  const facts = WINDOWS[name]
  const { width, height, metaData } = facts
  const window = openWindow({
    ...{ width, height, metaData, show: false },
    ...placeOf(facts),
    looks: {
      frame: false,
      resizable: false,
      skipTaskbar: true,
      transparent: true,
      alwaysOnTop: true,
      fullScreenable: false,
    },
  })
  globalThis.__transparentWindows.set(name, window)
  const arrival = new Promise<void>((resolve) => window.page.once('loaded', resolve))
  arrivals.set(
    window,
    arrival.then(() => void lastMessages.set(window, Date.now())),
  )
  // The next prompt gets a new window.
  for (const end of ['load-failed', 'gone'] as const) window.page.once(end, () => window.destroy())
  void window.page.load(NOTIFICATION_URL_MAP[name])
}

function placeOf({ right, bottom }: NotificationWindowFacts) {
  const { width, height } = displays.primary.workArea
  return { x: width - right, y: height - bottom }
}

function showNotificationWindow(name: NotificationWindow) {
  const window = windowNamed(name)
  const facts = WINDOWS[name]
  __log.info(`is ${facts.label} window destroyed:${window.isDestroyed()},show notification`)
  if (window.isDestroyed()) return
  const { x, y } = placeOf(facts)
  const mainWindow = openMainWindow()
  const isMainVisible = mainWindow?.isVisible()
  window.setBounds({ x, y: y - RISE })
  if (isMac()) window.showInactive()
  else window.show()
  __log.info(`mainWindow?.isVisible:${isMainVisible}`)
  // Showing one window of a program brings the others up on some systems.
  if (!isMainVisible) mainWindow?.hide()
}

async function hideNotificationWindow(name: NotificationWindow) {
  const window = windowNamed(name)
  // A message would open a window that has never been shown.
  if (window.isDestroyed() || window.page.isAsleep) return
  const { label, hidden } = WINDOWS[name]
  if (hidden) window.page.send(hidden, false)
  await wait(HIDE_AFTER_MS)
  if (isMac() && hidden !== N.CHANGE_NOTE_SYNC_NOTIFY_VALUE) await hideMainWindowIfUnseen()
  window.hide()
  void leaveTaskbar(name, window)
  __log.info(`is ${label} window destroyed:${window.isDestroyed()},hide notification`)
}

/** A hidden window keeps its entry in the task bar. So a new one takes its place, which is opened by its next message. */
async function leaveTaskbar(name: NotificationWindow, window: AppWindow) {
  await arrivals.get(window)
  const restMs = () => (lastMessages.get(window) ?? 0) + ANSWERED_MS - Date.now()
  while (restMs() > 0) await wait(restMs())
  await window.page.answersWithin(ANSWERED_AT_LAST_MS)
  if (window.isDestroyed() || window.isVisible()) return
  createTransparentWindow(name)
  window.destroy()
}

/** macOS: the system would bring the main window forward when the notification window goes. */
async function hideMainWindowIfUnseen() {
  const mainWindow = openMainWindow()
  if (!mainWindow) return
  const visibleState = await new Promise<string>((resolve) => {
    once(WINDOW_MESSAGE_ENUM.GET_MAIN_WINDOW_VISIBLITY_STATE_REPLY, (_sender, reply) => resolve(reply.visibleState))
    mainWindow.page.send(WINDOW_MESSAGE_ENUM.GET_MAIN_WINDOW_VISIBLITY_STATE)
  })
  __log.info(`visibleState:${visibleState}`)
  if (visibleState === 'hidden' && !mainWindow.isFullScreen()) mainWindow.hide()
}

/** Which window each name in the main page's messages goes to. */
const RELAYS = {
  phonesync: [NotificationWindow.PHONE_SYNC, N.NOTIFICATION_BROADCAST_MESSAGE],
  phonelink: [NotificationWindow.PHONE_LINK, N.NOTIFICATION_BROADCAST_MESSAGE],
  virezuza: [NotificationWindow.NOTE_SYNC, N.NOTIFICATION_BROADCAST_MESSAGE],
  disconnectprompt: [NotificationWindow.DISCONNECT_PROMPT, N.RECEIVE_DISCONNECT_PROMPT_MESSAGE],
  hideDisconnectprompt: [NotificationWindow.DISCONNECT_PROMPT, N.RECEIVE_HIDE_DISCONNECT_PROMPT_MESSAGE],
  wifi_quality_remind: [NotificationWindow.DISCONNECT_PROMPT, N.RECEIV_WIFI_QUALITY_PROMPT_MESSAGE],
  need_clear_task_prompt: [NotificationWindow.DISCONNECT_PROMPT, N.RECEIV_NEED_CLEAR_TASK_MESSAGE],
  need_exit_kill_task_prompt: [NotificationWindow.DISCONNECT_PROMPT, N.RECEIV_NEED_EXIT_KILL_TASK_MESSAGE],
} as const

export function relayToNotificationWindows() {
  on(N.NOTIFICATION_RECEIVE_MESSAGE, (_sender, name, payload) => {
    __log.info(`recverMobileMessage:${JSON.stringify(payload)}`)
    if (!Object.hasOwn(RELAYS, name)) return
    const [target, channel] = RELAYS[name as keyof typeof RELAYS]
    if (!globalThis.__transparentWindows.has(target)) return
    if (name === 'hideDisconnectprompt' && windowNamed(target).page.isAsleep) return
    // The system can close a window whose page isn't there yet to object. Later prompts must still be shown.
    if (windowNamed(target).isDestroyed() && openMainWindow()) createTransparentWindow(target)
    lastMessages.set(windowNamed(target), Date.now())
    windowNamed(target).page.send(channel, payload)
  })
}

/** Creates the program's one main window behind its loading page, and tells its page what happens to the window. */
import { setTimeout as wait } from 'node:timers/promises'
import { APP_MESSAGE_ENUM, WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { Storage } from '@/base/common/storage'
import { sendMsgToRender } from '@/base/main/main-window'
import { WINDOW_EVENTS } from '@/helper-programs/common/window-events'
import { once } from '@/platform/main/channels'
import { displays } from '@/platform/main/displays'
import { app } from '@/platform/main/app'
import { isMac, isWindows } from '@/platform/main/facts'
import { openWindow, type AppWindow } from '@/platform/main/windows'
import loadingPage from '../../../static/html/load.html?raw'
import { MAIN_WINDOW } from '../globals'
import { reportPowerEvents } from '../power-events'
import { RelationServiceManager } from '../services/mac-services'
import { onCloseMainWindow } from './close-main-window'
import { MODULE_URL_MAP } from './page-addresses'
import { CONTENT_SIZE, DEFAULT_SIZE } from './sizes'
import { getDisplayZoomFactor } from './display-zoom'
import { addRenderProcessCrashed, recoverFromCrash } from './page-crash'
import { checkAllServiceStatus } from './service-check'
import { boundsMemory, storeBounds } from './window-bounds'
import { WindowStateKeeper } from './window-state'

const BUTTON_PLACE = { x: 13, y: 16 }
const BUTTONS_AWAY = { x: -100, y: -100 }
/** A burst of focus changes is reported once, this long after its last one. */
const FOCUS_SETTLE_MS = 100
const FULL_SCREEN_SETTLE_MS = 100
const SERVICES_START_MS = 10_000

/** True on macOS while the first start after an upgrade waits for the local services. */
let isUpgradeLaunch = false

export async function createWindow() {
  __log.info('mainWindow - createWindow')
  const window = createWindowsAccordSystem()
  Object.assign(__launchTimeLog, { loadHTML: Date.now(), loadTransitionUI: Date.now() })
  Storage.removeItem('subWinPosition')
  attachLoadingToWindowV2(window)
  __log.info('mainWindow - createWindow attachLoadingToWindowV2')
  onCloseMainWindow(window)
  reportPowerEvents()
  globalThis.__mainWindow = window
  globalThis.__windows.set(MAIN_WINDOW, window)

  const address = MODULE_URL_MAP[firstPage()] ?? MODULE_URL_MAP.connection!
  if (isMac() && RelationServiceManager.getInstance().isRelaunchflags()) {
    // While the services start, there is no page yet for the loading page to lie over.
    const shown = window.page.load(`data:text/html;charset=utf-8,${encodeURIComponent(loadingPageHtml())}`)
    await Promise.all([shown, initBasicWork()])
  }
  window.page.on('loaded', () => {
    openRequestedLogin()
    if (isMac()) checkAllServiceStatus()
  })
  window.page.on('load-failed', async () => {
    // Without its browser each further try would fail at once, and they would keep the program from ending.
    if (app.isEnding) return
    const arrival = new AbortController()
    window.page.once('loaded', () => arrival.abort())
    await recoverFromCrash('[load failed]', arrival.signal)
    // The user has closed the question. A page that has come late after all stays as it is.
    if (!arrival.signal.aborted) await window.page.load(address)
  })
  await window.page.load(address)
}

function firstPage(): string {
  const isFirstLaunchApp = !Storage.has('useLogin')
  if (isFirstLaunchApp) __log.info(`isFirstLaunchApp:${isFirstLaunchApp}`)
  const name = (!isFirstLaunchApp && Storage.getItem('currentModuleName')) || 'connection'
  if (!Object.hasOwn(MODULE_URL_MAP, name)) {
    __log.info(`moduleName not found!: ${name}`)
    return 'connection'
  }
  return name
}

/** The remote-control program may have started this one to have somebody log in. */
function openRequestedLogin() {
  const openLoginFlag = Storage.getItem('openLoginFlag')
  __log.info(`openLoginFlag${openLoginFlag}`)
  if (!openLoginFlag) return
  Storage.setItem('openLoginFlag', 0)
  sendMsgToRender(APP_MESSAGE_ENUM.OPEN_LOGIN_DIALOG)
}

async function initBasicWork() {
  isUpgradeLaunch = true
  __log.info('mac upgrade launch !')
  const started = RelationServiceManager.getInstance()
    .startRelationService('upgrade')
    .catch((error) => __log.error(`start services error:${error}`))
  const timeout = wait(SERVICES_START_MS, 'timeout' as const)
  if ((await Promise.race([started, timeout])) === 'timeout') __log.info('initBasicWork timeout')
  isUpgradeLaunch = false
}

function createWindowsAccordSystem(): AppWindow {
  const { WIDTH, HEIGHT } = DEFAULT_SIZE
  const keeper = new WindowStateKeeper({ width: WIDTH, height: Math.min(HEIGHT, displays.primary.workArea.height) })
  globalThis.__mainWindowState = keeper
  const window = openWindow({
    ...CONTENT_SIZE,
    zoom: getDisplayZoomFactor().zoom || 1,
    metaData: { isMainWindow: true },
    looks: {
      frame: false,
      transparent: isMac(),
      backgroundColor: '#ffffff',
      minimumSize: CONTENT_SIZE,
      resizable: false,
      maximizable: false,
      fullScreenable: isMac(),
      buttonPosition: BUTTON_PLACE,
    },
  })
  keeper.manage(window)
  reportWindowState(window)
  addRenderProcessCrashed(window)
  __log.info('createWindowsAccordSystem complete')
  return window
}

function reportWindowState(window: AppWindow) {
  const send = window.page.send.bind(window.page)
  const { WINDOW_MIN_MESSAGE, WINDOW_RESTORE_MESSAGE, EXPORT_BROLANE_REPORT } = APP_MESSAGE_ENUM
  const { TOGGLE_WINDOW_MAXIMIZE, TOGGLE_WINDOW_FULLSCREEN } = APP_MESSAGE_ENUM

  window.on('unmaximize', () => sendMsgToRender(TOGGLE_WINDOW_MAXIMIZE, { isMaximized: false }))
  window.on('maximize', () => {
    sendMsgToRender(TOGGLE_WINDOW_MAXIMIZE, { isMaximized: true })
    if (isWindows()) sendMsgToRender(WINDOW_RESTORE_MESSAGE)
    __log.info('mainBrowser maximize')
  })
  window.on(
    'focus',
    settled(() => !window.isDestroyed() && send(WINDOW_MESSAGE_ENUM.WINDOW_FOCUS)),
  )
  window.on(
    'blur',
    settled(() => !window.isDestroyed() && send(WINDOW_MESSAGE_ENUM.WINDOW_BLUR)),
  )
  window.on('hide', () => {
    send(WINDOW_MIN_MESSAGE)
    __log.info('mainBrowser hide')
  })
  window.on('show', () => send(WINDOW_RESTORE_MESSAGE))
  window.on('minimize', () => {
    if (isMac()) globalThis.__clickQuitFromDock = true
    send(WINDOW_MIN_MESSAGE)
  })
  window.on('restore', () => {
    if (isWindows()) send(EXPORT_BROLANE_REPORT)
    send(WINDOW_RESTORE_MESSAGE)
  })
  window.on('move', () => {
    if (globalThis.__isWindowCollapse) storeBounds(window, 'position')
  })
  // The helper programs hear of these from the page. Before its start there is nobody to tell.
  once(WINDOW_MESSAGE_ENUM.WINDOW_MOUNTED, () => {
    for (const event of WINDOW_EVENTS) window.on(event, () => send('window/event', event))
  })
  window.on('close', () => {
    if (!isUpgradeLaunch) return
    __log.info('mac upgrade firstlaunch exit')
    void app.exit(0)
  })
  if (!isMac()) return

  window.on('enter-full-screen', () => {
    window.focus()
    boundsMemory(window).storeLock = true
    sendMsgToRender(TOGGLE_WINDOW_FULLSCREEN, { isFullscreen: true })
  })
  window.on('leave-full-screen', () => {
    setTimeout(() => {
      boundsMemory(window).storeLock = false
      sendMsgToRender(TOGGLE_WINDOW_FULLSCREEN, { isFullscreen: false })
    }, FULL_SCREEN_SETTLE_MS)
  })
}

function settled(tell: () => void): () => void {
  let timer: NodeJS.Timeout | undefined
  return () => {
    clearTimeout(timer)
    timer = setTimeout(tell, FOCUS_SETTLE_MS)
  }
}

/** The loading page, with its tip when the program comes back from an upgrade. */
function loadingPageHtml(): string {
  const isUpgrade = isMac() && RelationServiceManager.getInstance().isRelaunchflags()
  return isUpgrade ? loadingPage.replace('class="tip"', 'class="tip is-upgrade"') : loadingPage
}

/** Shows the loading page over the window until the main page has loaded. */
function attachLoadingToWindowV2(window: AppWindow) {
  if (isMac()) window.setLooks({ buttonPosition: BUTTONS_AWAY })
  window.cover(loadingPageHtml())
  __launchTimeLog.loadTransitionUI = Date.now() - __launchTimeLog.loadTransitionUI
  __log.info('[window]load browser view show')
  window.page.once('loaded', () => {
    const now = Date.now()
    __launchTimeLog.loadHTML = now - __launchTimeLog.loadHTML
    __launchTimeLog.appLaunchTotal = now - __launchTimeLog.appLaunchTotal
    __log.info('[window]load browser view hide')
    if (isMac()) window.setLooks({ buttonPosition: BUTTON_PLACE })
    window.uncover()
    __log.info(`launchTime:${JSON.stringify(__launchTimeLog)}`)
  })
  window.page.on('load-failed', (code, description) => {
    __log.info(`[window]load window fail errCode- ${code}`)
    __log.info(`[window]load window view fail errorDescription- ${description}`)
  })
}

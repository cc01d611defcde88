/** Opens the program's windows in the started browser. */
import { answerAtStart, on } from '../channels'
import { setCookieReader } from '../cookies'
import { setMessageWindow } from '../dialogs'
import { displays, type Display } from '../displays'
import { shown } from '../shown'
import { setSignInWindow } from '../sign-in-window'
import { OWN_ORIGIN, setWindowMaker, windowsOpened, type Size, type WindowOptions } from '../windows'
import type { Browser } from './browser-process'
import { serveEmbeddedViews } from './embedded/service'
import { firstTarget, type Target } from './first-target'
import { askInNewBrowser, askInWindow, MESSAGE_SIZE } from './message-window'
import { SIGN_IN_SIZE, signIn } from './sign-in'
import type { WindowReport } from './start-script'
import { ChromiumWindow, type WindowContext } from './window'

export interface ShellOptions {
  pagesFolder: string
  /** The display as the last run knew it. */
  lastDisplay?: Display
  /** Called when the last window has closed or the browser has ended. `code` is 0 only after a clean exit. */
  onEnd(code: number | null): void
}

export interface Shell {
  /** The name and version of the browser. */
  engine(): Promise<string>
}

/** By then a crashed page has a new process. A page that takes longer hangs, and can't open a window. */
const OPENER_MS = 2000

export async function openShell(browser: Browser, options: ShellOptions): Promise<Shell> {
  const windows = new Map<number, ChromiumWindow>()
  const bySession = new Map<string, ChromiumWindow>()
  let lastId = 0
  let isEnded = false

  const end = (code: number | null) => {
    if (isEnded) return
    isEnded = true
    for (const window of windows.values()) window.end()
    if (code !== 0) setMessageWindow(askInNewBrowser)
    options.onEnd(code)
  }

  const context: WindowContext = {
    pipe: browser.pipe,
    pagesFolder: options.pagesFolder,
    open: (window) => openTarget(window),
    onScreen: reportScreen,
    startDrag: (files, icon) => shown.drags.push({ files, icon }),
  }

  function create(windowOptions: WindowOptions): ChromiumWindow {
    const window = new ChromiumWindow(++lastId, windowOptions, context)
    windows.set(window.id, window)
    window.on('closed', () => {
      windows.delete(window.id)
      // Without a display the browser would go on without windows.
      if (!windows.size) end(0)
    })
    windowsOpened.emit('opened', window)
    return window
  }

  answerAtStart('window/hasSystemFrame', () => !browser.isHeadless)
  on('window/takeCloseButton', ({ id }) => windows.get(id)?.takeCloseButton())
  serveEmbeddedViews(browser.pipe, (id) => windows.get(id)!.targetId)

  // The browser's first window waits for the program's first one.
  let first: Target | undefined = await firstTarget(browser, (target) => void adopt(target))
  // It stays empty meanwhile, and doesn't show the error page of the warm-up address.
  first.session.send('Page.stopLoading').catch(() => {})
  browser.child.on('exit', end)
  grantOwnPermissions(browser)
  const screenKnown = askAboutScreen(first)
  if (options.lastDisplay) {
    displays.report(options.lastDisplay)
    // A start that only hands over to an installer may end before the answer.
    screenKnown.catch(() => {})
  } else {
    // Only at the very first start: wait for the first page to report the screen.
    await screenKnown
  }
  const awaited = new Map<string, (target: Target) => void>()

  async function openTarget(window: ChromiumWindow) {
    const target = first
    first = undefined
    if (!target) return attach(window, await popUp(`window-${window.id}`, window.options))
    // Not awaited, to save start-up time: the browser handles the set-up commands before the page load anyway.
    attach(window, target).catch((error) => globalThis.__log?.error('The first window is not prepared: ', error))
  }

  // One after the other: the browser refuses a page's second window while the first is on its way.
  let lastPopUp: Promise<unknown> = Promise.resolve()

  function popUp(name: string, size: Size): Promise<Target> {
    const target = lastPopUp.then(() => openFromPage(name, size))
    lastPopUp = target.catch(() => {})
    return target
  }

  const findOpener = () => [...bySession.values()].find((window) => !window.isDestroyed())

  /** Only a window that a page opens comes without an address bar. */
  async function openFromPage(name: string, { width, height }: Size): Promise<Target> {
    const opener = findOpener()
    if (!opener) throw new Error('No window is left to open another one from')
    return new Promise((resolve, reject) => {
      awaited.set(name, resolve)
      opener.page.popUp(name, `popup,width=${width},height=${height}`).catch(reject)
    })
  }

  async function attach(window: ChromiumWindow, { session, info }: Target) {
    bySession.set(session.sessionId!, window)
    await window.attach(session, info.targetId)
    await session.send('Runtime.runIfWaitingForDebugger')
  }

  /** A new window has appeared: one that the program asked for, or one that a page opened by itself. */
  async function adopt(target: Target) {
    const { result } = await target.session.send('Runtime.evaluate', { expression: 'window.name' })
    const expected = awaited.get(result.value)
    awaited.delete(result.value)
    if (expected) expected(target)
    else await attach(create({ width: 800, height: 600 }), target)
  }

  browser.pipe.browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    bySession.get(sessionId)?.end()
    bySession.delete(sessionId)
    browser.pipe.forget(sessionId)
  })

  setCookieReader(async (url) => {
    const { cookies } = await browser.pipe.session([...bySession.keys()][0]).send('Network.getCookies', { urls: [url] })
    return cookies.map(({ name, value }) => ({ name, value }))
  })
  let messages = 0
  setMessageWindow(async (message) => {
    if (!(await findOpener()?.page.answersWithin(OPENER_MS))) return askInNewBrowser(message)
    const { session } = await popUp(`message-${++messages}`, MESSAGE_SIZE)
    return askInWindow(session, message)
  })
  let signIns = 0
  setSignInWindow(async (url, redirect) => {
    const { session } = await popUp(`sign-in-${++signIns}`, SIGN_IN_SIZE)
    return signIn(browser.pipe, session, url, redirect)
  })
  setWindowMaker({ open: create, all: () => [...windows.values()] })
  return {
    engine: async () => (await browser.pipe.browser.send('Browser.getVersion')).product,
  }
}

/** The lock screen, the clipboard and the microphone: a site has to ask for them, the program's own pages don't. */
const OWN_PERMISSIONS = ['idle-detection', 'clipboard-read', 'clipboard-write', 'microphone']

function grantOwnPermissions({ pipe }: Browser) {
  for (const name of OWN_PERMISSIONS) {
    const request = { origin: OWN_ORIGIN, permission: { name }, setting: 'granted' } as const
    pipe.browser.send('Browser.setPermission', request).catch(() => {})
  }
}

const SCREEN_QUESTION =
  '({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight, scale: devicePixelRatio })'

async function askAboutScreen({ session }: Target) {
  const ask = () => session.send('Runtime.evaluate', { expression: SCREEN_QUESTION, returnByValue: true })
  // Try twice: the page may be in the middle of navigating to our own.
  const { result } = await ask().catch(ask)
  reportScreen(result.value)
}

function reportScreen({ x, y, width, height, scale }: NonNullable<WindowReport['screen']>) {
  displays.report({ workArea: { x: x ?? 0, y: y ?? 0, width, height }, scaleFactor: scale })
}

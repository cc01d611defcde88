/** Opens the program's windows in the started browser. */
import { setTimeout as wait } from 'node:timers/promises'
import { answerAtStart, on } from '../channels'
import { setCookieReader } from '../cookies'
import { setMessageWindow } from '../dialogs'
import { displays, type Display } from '../displays'
import { shown } from '../shown'
import { setSignInWindow } from '../sign-in-window'
import { OWN_ORIGIN, setWindowMaker, windowsOpened, type Size, type WindowOptions } from '../windows'
import type { Browser } from './browser-process'
import type { DevtoolsSession } from './devtools-pipe'
import { serveEmbeddedViews } from './embedded/service'
import { firstTarget, type Target } from './first-target'
import { askInNewBrowser, askInWindow, MESSAGE_SIZE } from './message-window'
import { popUpFrom } from './page'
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
/** A page that hasn't opened a window by then never will. */
const POP_UP_MS = 30_000
/** The first start goes on without the screen's measures when the page takes longer to tell them. */
const SCREEN_MS = 10_000

/** A window that the program has asked a page to open. */
interface PopUp {
  name: string
  openerId: string
  take(target: Target): void
  fail(error: Error): void
}
/** What the names of such windows begin with. */
const POP_UP_NAME = 'shell-window-'

export async function openShell(browser: Browser, options: ShellOptions): Promise<Shell> {
  const windows = new Map<number, ChromiumWindow>()
  const bySession = new Map<string, ChromiumWindow>()
  let lastId = 0
  let isEnded = false
  /** The program's first window takes it. */
  let first: Target | undefined
  let popUpOnItsWay: PopUp | undefined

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

  const starter = await firstTarget(browser, (target) => void adopt(target))
  // It stays empty, and doesn't show the error page of the warm-up address.
  starter.session.send('Page.stopLoading').catch(() => {})
  browser.child.on('exit', end)
  browser.pipe.browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    bySession.get(sessionId)?.end()
    bySession.delete(sessionId)
    browser.pipe.forget(sessionId)
    // The user has closed the window while it was still white.
    if (sessionId === first?.session.sessionId) end(0)
  })
  first = await replaceStarter(starter)
  first.session.on('Inspector.targetCrashed', () => {
    // With another page it gets a new process.
    first?.session.send('Page.navigate', { url: 'about:blank' }).catch(() => {})
  })
  grantOwnPermissions(browser)
  const screenKnown = askAboutScreen(first)
  if (options.lastDisplay) displays.report(options.lastDisplay)
  // Only at the very first start: wait for the first page to report the screen.
  else await Promise.race([screenKnown, wait(SCREEN_MS)])

  /**
   * The browser saves the window with which it starts to the disk, with the addresses and form fields of all frames in
   * it, and so with the codes of a sign-in. A window that a page opens isn't saved.
   */
  async function replaceStarter(starter: Target): Promise<Target> {
    const name = `${POP_UP_NAME}0`
    const open = () => popUpFrom(starter.session, name, 'popup,width=1,height=1')
    // The page may be in the middle of navigating, and its process may die.
    const opened = awaitPopUp(name, starter.info.targetId, () => open().catch(open).catch(open))
    const window = await opened.catch(() => undefined)
    popUpOnItsWay = undefined
    if (window) starter.close()
    return window ?? starter
  }

  async function openTarget(window: ChromiumWindow) {
    const target = first
    first = undefined
    // Not awaited, to save start-up time: the browser handles the set-up commands before the page load anyway.
    if (target) return void attach(window, target).catch((error) => giveUp(window, error))
    await popUp(window.options)
      .then((opened) => attach(window, opened))
      .catch((error) => giveUp(window, error))
  }

  /** To the program the window has closed, so that its next message opens another one. */
  function giveUp(window: ChromiumWindow, error: Error) {
    globalThis.__log?.error('A window could not be opened: ', error)
    window.destroy()
  }

  // One after the other: the browser refuses a page's second window while the first is on its way.
  let lastPopUp: Promise<unknown> = Promise.resolve()
  let popUps = 0

  function popUp(size: Size): Promise<Target> {
    const target = lastPopUp.then(() => openFromPage(`${POP_UP_NAME}${++popUps}`, size))
    lastPopUp = target.catch(() => {}).then(() => (popUpOnItsWay = undefined))
    return target
  }

  const findOpener = () => [...bySession.values()].find((window) => !window.isDestroyed())

  /** Only a window that a page opens comes without an address bar. */
  async function openFromPage(name: string, { width, height }: Size): Promise<Target> {
    const opener = findOpener()
    if (!opener) throw new Error('No window is left to open another one from')
    const features = `popup,width=${width},height=${height}`
    return awaitPopUp(name, opener.targetId, () => opener.page.popUp(name, features))
  }

  function awaitPopUp(name: string, openerId: string, open: () => Promise<void>): Promise<Target> {
    const { promise, resolve: take, reject: fail } = Promise.withResolvers<Target>()
    popUpOnItsWay = { name, openerId, take, fail }
    const limit = setTimeout(() => fail(new Error(`The page has not opened "${name}"`)), POP_UP_MS)
    open().catch(fail)
    return promise.finally(() => clearTimeout(limit))
  }

  async function attach(window: ChromiumWindow, { session, info }: Target) {
    bySession.set(session.sessionId!, window)
    const attached = window.attach(session, info.targetId)
    // Not awaited: the page that opened the window stands still until then.
    release(session)
    await attached
  }

  /** A new window has appeared: one that the program asked for, or one that a page opened by itself. */
  async function adopt(target: Target) {
    const { session, info } = target
    const popUp = popUpOnItsWay?.openerId === info.openerId ? popUpOnItsWay : undefined
    // At once: if the window closed before, the page that opened it would stand still for good.
    if (popUp) release(session)
    const name = await session.send('Runtime.evaluate', { expression: 'window.name' }).then(
      ({ result }) => String(result.value),
      // It has closed, or another debugger has let it go on to its page.
      () => undefined,
    )
    if (popUp && name === undefined) return popUp.fail(new Error('The new window has closed'))
    if (popUp && popUp.name === name) return popUp.take(target)
    if (name?.startsWith(POP_UP_NAME)) {
      // Nobody waits for it any more.
      release(session)
      target.close()
      return
    }
    const window = create({ width: 800, height: 600 })
    await attach(window, target).catch((error) => giveUp(window, error))
  }

  setCookieReader(async (url) => {
    const { cookies } = await browser.pipe.session([...bySession.keys()][0]).send('Network.getCookies', { urls: [url] })
    return cookies.map(({ name, value }) => ({ name, value }))
  })
  setMessageWindow(async (message) => {
    const canOpen = await findOpener()?.page.answersWithin(OPENER_MS)
    const opened = canOpen ? await popUp(MESSAGE_SIZE).catch(() => undefined) : undefined
    return opened ? askInWindow(opened, message) : askInNewBrowser(message)
  })
  setSignInWindow(async (url, redirect) => signIn(browser.pipe, await popUp(SIGN_IN_SIZE), url, redirect))
  setWindowMaker({ open: create, all: () => [...windows.values()] })
  return {
    engine: async () => (await browser.pipe.browser.send('Browser.getVersion')).product,
  }
}

/** A new window waits until somebody lets it run. */
const release = (session: DevtoolsSession) => void session.send('Runtime.runIfWaitingForDebugger').catch(() => {})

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

/** Never rejects: it settles when the page has told its screen, or has gone. */
async function askAboutScreen({ session }: Target) {
  const ask = () => session.send('Runtime.evaluate', { expression: SCREEN_QUESTION, returnByValue: true })
  // The page may be in the middle of navigating to our own, and its process may die.
  await ask()
    .catch(ask)
    .catch(ask)
    .then(({ result }) => reportScreen(result.value))
    .catch((error) => globalThis.__log?.info(`The screen is not known: ${error}`))
}

function reportScreen({ x, y, width, height, scale }: NonNullable<WindowReport['screen']>) {
  displays.report({ workArea: { x: x ?? 0, y: y ?? 0, width, height }, scaleFactor: scale })
}

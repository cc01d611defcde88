/** One window. Its state is kept here and changes at once; the browser is updated afterwards, in order. */
import { EventEmitter } from 'node:events'
import '../../common/window-frame'
import { displays } from '../displays'
import { power } from '../power'
import { pressShortcut } from '../shown'
import {
  type AppWindow,
  type Bounds,
  type CloseRequest,
  type Size,
  type WindowEvents,
  type WindowLooks,
  type WindowOptions,
} from '../windows'
import type { DevtoolsPipe, DevtoolsSession } from './devtools-pipe'
import { ChromiumPage } from './page'
import type { WindowReport } from './start-script'
import { SystemWindow } from './system-window'
import { centred, frameBetween, roomIn, windowSize } from './window-fit'

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

export interface WindowContext {
  pipe: DevtoolsPipe
  pagesFolder: string
  /** Opens the window's target in the browser. */
  open(window: ChromiumWindow): Promise<void>
  onScreen(screen: NonNullable<WindowReport['screen']>): void
  startDrag(files: string[], icon: string): void
}

const PLAIN: WindowLooks = {
  frame: true,
  transparent: false,
  resizable: true,
  maximizable: true,
  fullScreenable: true,
  alwaysOnTop: false,
  skipTaskbar: false,
  hasShadow: true,
  opacity: 1,
  backgroundColor: '#ffffff',
  minimumSize: { width: 0, height: 0 },
  buttonPosition: { x: 0, y: 0 },
}

/** Events that tell of a change from one state to the other. */
const LEFT: Record<State, keyof WindowEvents | undefined> = {
  normal: undefined,
  minimized: 'restore',
  maximized: 'unmaximize',
  fullscreen: 'leave-full-screen',
}
const ENTERED: Record<State, keyof WindowEvents | undefined> = {
  normal: undefined,
  minimized: 'minimize',
  maximized: 'maximize',
  fullscreen: 'enter-full-screen',
}

const COVER_ID = 'shell-cover'
/** A window reports many times while it is resized. Its bounds are read once that has stopped. */
const LAYOUT_SETTLE_MS = 80

export class ChromiumWindow extends EventEmitter<WindowEvents> implements AppWindow {
  readonly page: ChromiumPage
  readonly looks: WindowLooks
  /** The browser's name for the window's page; empty until that is open. */
  targetId = ''
  /** The bounds of the content, without the system's frame. */
  private bounds: Bounds
  /** Changes not yet sent to the system. They are only sent while the window is visible and in its normal state. */
  private pendingBounds = { place: true, size: true }
  /** True until the window is given a position or its frame size is known. */
  private staysCentred: boolean
  private isFrameKnown = false
  private layoutTimer: NodeJS.Timeout | undefined
  /** The document that wants to hear of the system's close button. */
  private closeButtonTaker: number | undefined
  private frame: Size = { width: 0, height: 0 }
  private state: State = 'normal'
  private shown: boolean
  private focused = false
  private isClosed = false
  private isCloseDecided = false
  private session: DevtoolsSession | undefined
  private system: SystemWindow | undefined
  private opening: Promise<void> | undefined
  private coverHtml: string | undefined
  private coverScript: Promise<string | undefined> | undefined

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    private readonly context: WindowContext,
  ) {
    super()
    const { width, height, x = 0, y = 0, show = true, metaData, zoom = 1, looks } = options
    this.bounds = { x, y, width, height }
    this.staysCentred = options.x === undefined
    this.shown = show
    this.looks = { ...PLAIN, ...looks }
    this.page = new ChromiumPage({
      id,
      pagesFolder: context.pagesFolder,
      metaData,
      onReport: (report) => this.takeReport(report),
      startDrag: context.startDrag,
      sleeps: !show,
      ensureOpen: () => (this.opening ??= context.open(this)),
    })
    this.page.setZoom(zoom)
  }

  /** Sends all set-up commands for the window's first document at once, and settles when they are done. */
  async attach(session: DevtoolsSession, targetId: string) {
    this.session = session
    this.targetId = targetId
    this.opening ??= Promise.resolve()
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') this.answerLeaving()
    })
    const prepared = this.page.attach(session, targetId, this.coverHtml ? [coverScript(this.coverHtml)] : [])
    this.coverScript = prepared.then(([identifier]) => identifier)
    const { browser } = this.context.pipe
    const place = browser.send('Browser.getWindowForTarget', { targetId })
    const [{ windowId }] = await Promise.all([place, this.coverScript])
    this.system = new SystemWindow(browser, windowId)
    this.sendBounds(true)
    if (!this.shown) this.tellState('minimized')
    // It was destroyed while the browser was opening it.
    if (this.isClosed) this.closeTarget()
  }

  private tellState(windowState: State) {
    this.system?.tell({ windowState })
  }

  private sendBounds(canFollow = this.shown && this.state === 'normal') {
    if (!this.system || !canFollow || !(this.pendingBounds.place || this.pendingBounds.size)) return
    const size = this.outerSize()
    if (this.staysCentred) Object.assign(this.bounds, centred(size, this.room()))
    const place = { left: Math.round(this.bounds.x), top: Math.round(this.bounds.y) }
    this.system.tell({
      ...((this.pendingBounds.place || this.staysCentred) && place),
      ...(this.pendingBounds.size && size),
    })
    this.pendingBounds = { place: false, size: false }
  }

  private outerSize(): Size {
    return windowSize(this.bounds, this.frame, this.room())
  }

  private room(): Bounds {
    return roomIn(displays.primary.workArea, this.frame)
  }

  private takeReport({ report, screen, isLocked, shortcut }: WindowReport) {
    if (screen) return this.context.onScreen(screen)
    if (isLocked !== undefined) return power.reportLock(isLocked)
    if (shortcut) return pressShortcut(shortcut)
    if (report === 'focus' || report === 'blur') {
      this.focused = report === 'focus'
      this.emit(report)
      return
    }
    clearTimeout(this.layoutTimer)
    this.layoutTimer = setTimeout(() => void this.followSystem(), LAYOUT_SETTLE_MS)
  }

  /** Reads the window's state from the browser, and emits events for what the user has changed. */
  private async followSystem() {
    const content = await this.page.innerSize()
    const now = await this.system?.ask().catch(() => undefined)
    if (!now || this.isClosed) return
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState = 'normal' } = now
    if (!this.shown && windowState === 'minimized') return
    if (windowState === 'maximized' && !this.isMaximized() && !this.looks.maximizable) return this.tellState('normal')
    if (!this.shown) {
      this.shown = true
      this.state = windowState
      this.emit('show')
    }
    const hadPending = this.pendingBounds.place || this.pendingBounds.size
    this.enter(windowState)
    this.sendBounds()
    if (windowState === 'normal' && !hadPending) this.followBounds({ x, y, width, height }, content)
  }

  private followBounds(outer: Bounds, content: Size | undefined) {
    const frame = content && frameBetween(outer, content)
    if (!frame) return
    const keepsSize = !this.isFrameKnown || !this.looks.resizable
    this.frame = frame
    this.isFrameKnown = true
    this.place({ ...this.bounds, x: outer.x, y: outer.y, ...(!keepsSize && content) })
    const { width, height } = this.outerSize()
    this.pendingBounds.size = keepsSize && (width !== outer.width || height !== outer.height)
    this.sendBounds()
    this.staysCentred = false
  }

  private enter(state: State) {
    if (state === this.state) return
    const [left, entered] = [LEFT[this.state], ENTERED[state]]
    this.state = state
    // Minimising a maximised window doesn't end that state: the window comes back maximised.
    if (left && state !== 'minimized') this.emit(left)
    if (entered) this.emit(entered)
    this.sendBounds()
  }

  private place(bounds: Bounds) {
    const before = this.bounds
    this.bounds = bounds
    if (before.x !== bounds.x || before.y !== bounds.y) this.emit('move')
    if (before.width !== bounds.width || before.height !== bounds.height) {
      this.emit('resize')
      this.emit('resized')
    }
  }

  show() {
    this.showInactive()
    this.restore()
    this.focus()
  }

  showInactive() {
    if (this.isClosed || this.shown) return
    this.shown = true
    this.page.wake()
    const state = this.state === 'minimized' ? 'normal' : this.state
    this.tellState(state)
    this.emit('show')
    this.enter(state)
    this.sendBounds()
    if (this.looks.alwaysOnTop) this.moveTop()
  }

  hide() {
    if (this.isClosed || !this.shown) return
    this.shown = false
    this.tellState('minimized')
    this.emit('hide')
  }

  private change(state: State) {
    if (this.isClosed) return
    if (state !== 'normal' && this.state !== 'normal' && this.state !== 'minimized') this.tellState('normal')
    this.tellState(state)
    this.enter(state)
  }

  minimize() {
    this.change('minimized')
  }

  restore() {
    if (this.state === 'minimized') this.change('normal')
  }

  maximize() {
    this.change('maximized')
  }

  unmaximize() {
    if (this.state === 'maximized') this.change('normal')
  }

  setFullScreen(isFull: boolean) {
    if (isFull !== this.isFullScreen()) this.change(isFull ? 'fullscreen' : 'normal')
  }

  focus() {
    // A window that is still on its way back from being minimised would stay where it is.
    this.system?.inTurn(async () => this.shown && !this.isMinimized() && this.session?.send('Page.bringToFront'))
  }

  moveTop() {
    this.focus()
  }

  isVisible = () => this.shown && !this.isClosed
  isMinimized = () => this.state === 'minimized'
  isMaximized = () => this.state === 'maximized'
  isFullScreen = () => this.state === 'fullscreen'
  isFocused = () => this.focused
  isDestroyed = () => this.isClosed

  getBounds(): Bounds {
    return { ...this.bounds }
  }

  setBounds(bounds: Partial<Bounds>) {
    if (this.isClosed) return
    const { minimumSize } = this.looks
    const wanted = { ...bounds }
    if (wanted.width !== undefined) wanted.width = Math.max(wanted.width, minimumSize.width)
    if (wanted.height !== undefined) wanted.height = Math.max(wanted.height, minimumSize.height)
    if (wanted.x !== undefined || wanted.y !== undefined) {
      this.pendingBounds.place = true
      this.staysCentred = false
    }
    if (wanted.width !== undefined || wanted.height !== undefined) this.pendingBounds.size = true
    this.place({ ...this.bounds, ...wanted })
    this.sendBounds()
  }

  getContentSize(): Size {
    return { width: this.bounds.width, height: this.bounds.height }
  }

  setContentSize(size: Size) {
    this.setBounds(size)
  }

  setLooks(looks: Partial<WindowLooks>) {
    Object.assign(this.looks, looks)
    // The browser can't keep a window above the others; it can only put it there.
    if (looks.alwaysOnTop) this.moveTop()
  }

  /** To be called before the page is loaded. */
  cover(html: string) {
    this.coverHtml = html
  }

  uncover() {
    const expression = `document.getElementById('${COVER_ID}')?.remove()`
    this.session?.send('Runtime.evaluate', { expression }).catch(() => {})
    // A reload doesn't show the cover again.
    this.coverScript
      ?.then(async (identifier = '') => this.session?.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }))
      .catch(() => {})
  }

  close() {
    if (this.isClosed) return
    if (this.askToClose()) this.destroy()
  }

  /** True when no listener prevents the close. */
  private askToClose(): boolean {
    let isHeld = false
    const request: CloseRequest = {
      hold: () => (isHeld = true),
      get isHeld() {
        return isHeld
      },
    }
    this.emit('close', request)
    return !isHeld
  }

  takeCloseButton() {
    this.closeButtonTaker = this.page.documentId
  }

  /** The page asks whether it may go: for another page, or because the user closes the window. */
  private answerLeaving() {
    const { navigation } = this.page
    this.page.navigation = undefined
    const accept = this.isCloseDecided || (navigation ? navigation === 'wanted' : this.pressCloseButton())
    this.session?.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
  }

  /** True when the window may close. */
  private pressCloseButton(): boolean {
    if (this.closeButtonTaker !== this.page.documentId) return this.askToClose()
    this.page.send('window/closeButton')
    return false
  }

  destroy() {
    if (this.isClosed) return
    this.isCloseDecided = true
    if (this.targetId) this.closeTarget()
    this.end()
  }

  private closeTarget() {
    this.context.pipe.browser.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {})
  }

  /** The window is gone from the screen. */
  end() {
    if (this.isClosed) return
    this.isClosed = true
    this.system = undefined
    this.page.end()
    this.emit('closed')
  }
}

const coverScript = (html: string) => `(${putCover})(${JSON.stringify({ id: COVER_ID, html })})`

// Sent to the page as source code, so it can't use anything outside itself. Runs before the page's first element exists.
function putCover({ id, html }: { id: string; html: string }) {
  const { document } = globalThis as any
  const cover = document.createElement('div')
  cover.id = id
  cover.style.cssText = 'position:fixed;inset:0;z-index:2147483647'
  cover.attachShadow({ mode: 'closed' }).innerHTML = html
  const put = () => document.documentElement?.append(cover)
  if (document.documentElement) put()
  else document.addEventListener('readystatechange', put, { once: true })
}

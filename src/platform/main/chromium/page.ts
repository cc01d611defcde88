/** The page of one window: loads it, sends it messages, and passes on the messages of our own documents. */
import type { Protocol } from 'devtools-protocol'
import { EventEmitter } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'
import type { Args, ToPage } from '../../common/channels'
import { decode, encode } from '../../common/wire'
import { answerRequest, answersAtStart, deliver } from '../channels'
import { systemLanguage } from '../system-locale'
import { OWN_ORIGIN, type PageEvents, type Size, type WindowPage } from '../windows'
import { guardScript } from './browser-guard'
import type { DevtoolsSession } from './devtools-pipe'
import { serveOwnPages } from './own-pages'
import { loadPatiently } from './patient-load'
import { POST_BINDING, RECEIVE_FUNCTION, startScript, type WindowReport } from './start-script'

export interface PageOptions {
  id: number
  pagesFolder: string
  metaData: Record<string, unknown> | undefined
  onReport(report: WindowReport): void
  startDrag(files: string[], icon: string): void
  /** The page is only loaded when its window is shown, or when it gets a message. */
  sleeps: boolean
  /** A window costs a process: it is opened in the browser when its first page is loaded. */
  ensureOpen(): Promise<void>
}

/** Longer messages are sent in parts: the browser drops the connection at a message of 100 MB. */
const LONGEST_TEXT = 8 * 1024 * 1024

/** The load event waits for every picture, for minutes when a server doesn't answer. The program waits this long. */
const PICTURES_MS = 3000

/**
 * While a page opens a window, all pages stand still until the new one runs. A message would reach them all the same, and
 * what they then ask synchronously would fail. So messages wait here meanwhile.
 */
const held: (() => void)[] = []
let openings = 0

interface FromPage {
  channel?: string
  args?: unknown[]
  request?: number
  report?: WindowReport['report']
}

export class ChromiumPage extends EventEmitter<PageEvents> implements WindowPage {
  readonly id: number
  documentId = 0
  private session: DevtoolsSession | undefined
  /** Messages for a document whose start script hasn't run yet. */
  private readonly unsent: string[] = []
  private isLinked = false
  /** The address to load once the page is needed. */
  private sleepingAt: string | undefined
  private isWoken = false
  private readonly ownContexts = new Map<number, string>()
  private zoom = 1
  private isGone = false
  /** After the page's process has died, settles when a new one runs. */
  private recovery: Promise<unknown> | undefined
  /** True while the window shows its initial blank page, whose load event may come late on a busy computer. */
  private isBlank = true
  /** Runs from the moment when a document's scripts have run until it has loaded. */
  private latePictures: NodeJS.Timeout | undefined
  /** The address that `load` is loading. */
  private loading: string | undefined
  /** The navigation that is under way. Only a reload and `load` may take the place of one of our own pages. */
  navigation: 'wanted' | 'stray' | undefined

  constructor(private readonly options: PageOptions) {
    super()
    this.id = options.id
  }

  /**
   * Takes the browser's session for this page, before the page has loaded anything. The main frame has the target's id.
   * All commands are sent at once. Returns the ids of the further start scripts.
   */
  async attach(session: DevtoolsSession, targetId: string, furtherScripts: string[] = []): Promise<string[]> {
    this.session = session
    session.on('Runtime.executionContextCreated', ({ context }) => this.keepContext(context))
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      this.ownContexts.delete(executionContextId),
    )
    session.on('Runtime.executionContextsCleared', () => {
      this.leaveDocument()
      this.documentId++
    })
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
      // The one place where senders are checked: messages from foreign documents are dropped here.
      if (this.ownContexts.has(executionContextId)) this.take(payload)
    })
    session.on('Page.domContentEventFired', () => {
      if (this.isBlank) return
      this.emit('dom-ready')
      this.latePictures = setTimeout(() => this.finishLoad(), PICTURES_MS)
    })
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType, url }) => {
      if (frameId !== targetId || /sameDocument/i.test(navigationType)) return
      const isWanted = navigationType.startsWith('reload') || url === this.loading
      this.navigation = isWanted ? 'wanted' : 'stray'
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === targetId) this.navigation = undefined
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!frame.parentId) this.isBlank = /^(about|data):/.test(frame.url) || frame.unreachableUrl !== undefined
    })
    session.on('Page.loadEventFired', () => this.finishLoad())
    session.on('Inspector.targetCrashed', () => {
      this.leaveDocument()
      // It is loaded again.
      if (this.loading) return
      // Replace the browser's crash page with a blank one, from which a dialog can be opened.
      this.recovery = session.send('Page.navigate', { url: 'about:blank' }).catch(() => {})
      // Its address would be the window's title, and its white would outshine the question about the crash.
      this.run(`document.title = 'Tolvane'; document.documentElement.style.background = '#1d2127'`)
      this.emit('gone', 'crashed')
    })
    const steps = [
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: POST_BINDING }),
      session.send('Page.enable'),
      session.send('Inspector.enable'),
      // A browser without its language packs speaks English, whatever the system does. Windows may share one setting.
      session.send('Emulation.setLocaleOverride', { locale: systemLanguage() }).catch(() => {}),
    ]
    const scripts = [
      startScript(this.options.metaData, encode(answersAtStart(this))),
      guardScript(),
      this.zoomScript(),
      ...furtherScripts,
    ].map((source) => this.addStartScript(source))
    const prepared = Promise.allSettled([...steps, ...scripts])
    const served = serveOwnPages(session, {
      folder: this.options.pagesFolder,
      sender: this,
      isOwnFrame: (frame) => [...this.ownContexts.values()].includes(frame),
      prepared,
    })
    await Promise.all([...steps, served])
    return (await Promise.all(scripts)).slice(scripts.length - furtherScripts.length)
  }

  private leaveDocument() {
    this.ownContexts.clear()
    this.isLinked = false
    clearTimeout(this.latePictures)
    this.latePictures = undefined
  }

  /** Once for each document, since the load event may come after all. */
  private finishLoad() {
    if (!this.latePictures) return
    clearTimeout(this.latePictures)
    this.latePictures = undefined
    // The browser fires `beforeunload` only after a user gesture, so simulate one.
    this.session!.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    // "Back" would lead to what the window was opened with.
    if (this.ownContexts.size) this.session!.send('Page.resetNavigationHistory').catch(() => {})
    this.emit('loaded')
  }

  /** Adds a script that every later document runs first. Returns the id by which it can be removed. */
  private async addStartScript(source: string): Promise<string> {
    return (await this.session!.send('Page.addScriptToEvaluateOnNewDocument', { source })).identifier
  }

  private keepContext({ id, origin, auxData }: Protocol.Runtime.ExecutionContextDescription) {
    if (origin !== OWN_ORIGIN || !auxData?.isDefault) return
    this.ownContexts.set(id, auxData.frameId)
  }

  private take(text: string) {
    const message = decode(text) as FromPage
    if (message.report === 'linked') return this.sendUnsent()
    if (message.report) return this.options.onReport(message as WindowReport)
    const { channel = '', args = [], request } = message
    if (request === undefined) return deliver(this, channel, args)
    const { documentId } = this
    void answerRequest(this, channel, args)
      .then((answer) => encode({ request, answer }))
      .catch((error) => encode({ request, error }))
      // A reloaded page numbers its requests anew, and would take this for the answer to one of them.
      .then((reply) => documentId === this.documentId && this.post(reply))
  }

  send<C extends keyof ToPage>(channel: C, ...args: Args<ToPage[C]>) {
    if (!this.isGone) this.post(encode({ channel, args }))
  }

  private sendUnsent() {
    this.isLinked = true
    for (const text of this.unsent.splice(0)) this.post(text)
  }

  private post(text: string) {
    this.wake()
    if (!this.isLinked) return void this.unsent.push(text)
    const { documentId } = this
    if (openings) return void held.push(() => documentId === this.documentId && this.post(text))
    for (let at = 0; at < text.length; at += LONGEST_TEXT) {
      const isLast = at + LONGEST_TEXT >= text.length
      this.run(`${RECEIVE_FUNCTION}(${JSON.stringify(text.slice(at, at + LONGEST_TEXT))}, ${isLast})`)
    }
  }

  private run(expression: string) {
    this.session?.send('Runtime.evaluate', { expression }).catch(() => {})
  }

  get isAsleep(): boolean {
    return this.sleepingAt !== undefined
  }

  /** Loads a page that has slept so far. */
  wake() {
    const url = this.sleepingAt
    if (!url) return
    this.sleepingAt = undefined
    this.isWoken = true
    void this.load(url)
  }

  async load(url: string) {
    if (this.options.sleeps && !this.session && !this.isWoken) {
      this.sleepingAt = url
      return
    }
    await this.options.ensureOpen()
    if (this.isGone) return
    this.loading = URL.parse(url)?.href
    try {
      const isReady = new Promise<void>((resolve) => this.once('dom-ready', resolve))
      if (url.startsWith(OWN_ORIGIN)) await loadPatiently(this.session!, url, isReady)
      else await this.session!.send('Page.navigate', { url })
    } catch (error) {
      // The user may close the window while it is loading.
      if (!this.isGone) this.emit('load-failed', -1, String(error))
    } finally {
      this.loading = undefined
    }
  }

  async answersWithin(ms: number): Promise<boolean> {
    // Not a plain expression: a page whose timers have stopped would still evaluate that.
    const expression = 'new Promise((resolve) => setTimeout(resolve))'
    const answer = this.session?.send('Runtime.evaluate', { expression, awaitPromise: true })
    return Promise.race([Promise.resolve(answer).then(Boolean, () => false), wait(ms, false)])
  }

  /** The size of the page's viewport. Undefined while the page can't tell. */
  async innerSize(): Promise<Size | undefined> {
    const expression = '({ width: innerWidth, height: innerHeight })'
    const answer = await this.session?.send('Runtime.evaluate', { expression, returnByValue: true }).catch(() => {})
    return answer?.result.value
  }

  async askForMicrophone(): Promise<boolean> {
    const expression = `navigator.mediaDevices.getUserMedia({ audio: true })
      .then((stream) => (stream.getTracks().forEach((track) => track.stop()), true), () => false)`
    const answer = await this.session?.send('Runtime.evaluate', { expression, awaitPromise: true }).catch(() => {})
    return answer?.result.value === true
  }

  setZoom(factor: number) {
    this.zoom = factor
    if (!this.session) return
    const source = this.zoomScript()
    this.addStartScript(source).catch(() => {})
    this.run(source)
  }

  /** Zooms by an adopted style sheet, which works before the document's first element exists. The latest script wins. */
  private zoomScript(): string {
    // Popovers are only placed correctly relative to a positioned element with the same zoom.
    const style = `:root { zoom: ${this.zoom}; --page-zoom: ${this.zoom} } body { position: relative }`
    // Frames grow with the document around them.
    return `if (top === window) {
      const sheet = new CSSStyleSheet()
      sheet.replaceSync('${style}')
      document.adoptedStyleSheets.push(sheet)
    }`
  }

  /** Has the page open an empty window with this name. */
  async popUp(name: string, features: string) {
    await this.recovery
    openings++
    try {
      await popUpFrom(this.session!, name, features)
    } finally {
      openings--
      if (!openings) for (const send of held.splice(0)) send()
    }
  }

  async localPaths(variable: string): Promise<string[]> {
    const session = this.session!
    const { result } = await session.send('Runtime.evaluate', { expression: `globalThis[${JSON.stringify(variable)}]` })
    const list = await session.send('Runtime.getProperties', { objectId: result.objectId!, ownProperties: true })
    const files = list.result.filter(({ name }) => /^\d+$/.test(name))
    const pathOf = (objectId: string) =>
      session.send('DOM.getFileInfo', { objectId }).then(
        ({ path }) => path,
        // The file isn't on the disk: a picture dragged out of another page.
        () => '',
      )
    return Promise.all(files.map(({ value }) => pathOf(value!.objectId!)))
  }

  async giveFile(variable: string, path: string) {
    const session = this.session!
    const expression = `Object.assign(document.createElement('input'), { type: 'file' })`
    const { objectId } = (await session.send('Runtime.evaluate', { expression })).result
    await session.send('DOM.setFileInputFiles', { files: [path], objectId })
    await session.send('Runtime.callFunctionOn', {
      functionDeclaration: 'function (variable) { globalThis[variable] = this.files[0] }',
      objectId,
      arguments: [{ value: variable }],
    })
  }

  startDrag(files: string[], icon: string) {
    this.options.startDrag(files, icon)
  }

  isDestroyed() {
    return this.isGone
  }

  /** The window has closed. */
  end() {
    this.isGone = true
    this.leaveDocument()
  }
}

export async function popUpFrom(session: DevtoolsSession, name: string, features: string) {
  const expression = `Boolean(open('about:blank', '${name}', '${features}'))`
  const { result } = await session.send('Runtime.evaluate', { expression, userGesture: true })
  if (!result.value) throw new Error(`The browser refused to open "${name}"`)
}

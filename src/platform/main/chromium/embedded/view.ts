/**
 * One embedded view: a frame of a window's page that shows a foreign site. It has debugging sessions of its own, so that
 * nothing of it remains in the window once it has closed.
 */
import type { Protocol } from 'devtools-protocol'
import {
  CLOSE_EVENT,
  GUEST_DATA,
  GUEST_POST,
  GUEST_RECEIVE,
  type ViewCommand,
  type ViewEvent,
} from '../../../common/embedded-view'
import { guardScript } from '../browser-guard'
import type { DevtoolsPipe, DevtoolsSession } from '../devtools-pipe'
import { COOKIE_SCRIPT, forgetCookies } from './cookies'
import { fetchForView } from './requests'
import { storageScript } from './site-storage'

const WORLD = 'start-script'
const CLOSE_SCRIPT = `window.close = () => void dispatchEvent(new Event('${CLOSE_EVENT}'))`
const ATTACH_FRAMES = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'iframe' }] }

export interface ViewOptions {
  pipe: DevtoolsPipe
  /** The window that holds the frame. */
  targetId: string
  frameName: string
  script: string
  data: unknown
  onEvent(event: ViewEvent): void
  /** The hosting page has gone without closing the view. */
  onOrphaned(): void
}

/** Lets a waiting frame run after these steps. The browser works them off in order; they fail only when it has gone. */
function run(session: DevtoolsSession, steps: Promise<unknown>[]) {
  void Promise.allSettled([...steps, session.send('Runtime.runIfWaitingForDebugger')])
}

export class ChromiumView {
  private readonly sessionIds: string[] = []
  private readonly visitedHosts = new Set<string>()
  private frameId: string | undefined
  private hasFailed = false
  private window: DevtoolsSession | undefined
  /** The start script of the document that spoke last. */
  private guest: { session: DevtoolsSession; contextId: number } | undefined

  constructor(private readonly options: ViewOptions) {}

  async open() {
    const { pipe, targetId, frameName, onOrphaned } = this.options
    // From a browser session of its own: the shell would take a second session of its window for a new window.
    const browser = this.session(await pipe.browser.send('Target.attachToBrowserTarget'))
    const window = this.session(await browser.send('Target.attachToTarget', { targetId, flatten: true }))
    this.window = window
    const { frameTree } = await window.send('Page.getFrameTree')
    this.frameId = frameTree.childFrames?.find(({ frame }) => frame.name === frameName)?.frame.id
    if (!this.frameId) throw new Error("The view's frame is gone")

    browser.on('Target.detachedFromTarget', onOrphaned)
    window.on('Page.frameNavigated', ({ frame }) => frame.parentId || onOrphaned())
    this.watchForErrorPage(window)
    window.on('Target.attachedToTarget', (attached) => this.takeFrame(attached))
    // The frame's first document is requested by the window, everything later by the frame.
    window.on('Fetch.requestPaused', (paused) => {
      if (paused.frameId === this.frameId) void this.answer(window, paused)
      else window.send('Fetch.continueRequest', { requestId: paused.requestId }).catch(() => {})
    })
    await Promise.all([
      window.send('Page.enable'),
      window.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
      window.send('Target.setAutoAttach', ATTACH_FRAMES),
    ])
  }

  private session({ sessionId }: { sessionId: string }): DevtoolsSession {
    this.sessionIds.push(sessionId)
    return this.options.pipe.session(sessionId)
  }

  /** A frame of the window has got a process of its own, and waits before its first script. */
  private takeFrame(attached: Protocol.Target.AttachedToTargetEvent) {
    const session = this.session(attached)
    const steps =
      attached.targetInfo.targetId === this.frameId ? [...this.enclose(session), ...this.prepare(session)] : []
    run(session, steps)
  }

  /** For the view's frame and every frame in it: all that they load and keep goes through this process. */
  private enclose(session: DevtoolsSession): Promise<unknown>[] {
    session.on('Fetch.requestPaused', (paused) => void this.answer(session, paused))
    session.on('Target.attachedToTarget', (attached) => {
      const inner = this.session(attached)
      run(inner, this.enclose(inner))
    })
    const source = [guardScript(), COOKIE_SCRIPT, storageScript(this.options.frameName)].join(';\n')
    return [
      session.send('Fetch.enable', {}),
      session.send('Target.setAutoAttach', ATTACH_FRAMES),
      session.send('Page.enable'),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ]
  }

  private prepare(session: DevtoolsSession): Promise<unknown>[] {
    const { script, data, onEvent } = this.options
    this.watchForErrorPage(session)
    session.on('Runtime.bindingCalled', ({ payload, executionContextId: contextId }) => {
      this.guest = { session, contextId }
      onEvent(JSON.parse(payload))
    })
    const addScript = (source: string, worldName?: string) =>
      session.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName })
    return [
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: GUEST_POST, executionContextName: WORLD }),
      addScript(CLOSE_SCRIPT),
      addScript(`globalThis.${GUEST_DATA} = ${JSON.stringify(data)};\n${script}`, WORLD),
    ]
  }

  private async answer(session: DevtoolsSession, paused: Protocol.Fetch.RequestPausedEvent) {
    const { requestId, request, frameId, resourceType } = paused
    try {
      this.visitedHosts.add(new URL(request.url).hostname)
      await fetchForView(session, paused)
    } catch (error) {
      const wasAwaited = await session
        .send('Fetch.failRequest', { requestId, errorReason: 'Failed' })
        .catch(() => false)
      if (!wasAwaited || resourceType !== 'Document' || frameId !== this.frameId) return
      const { name, message, cause } = error as Error & { cause?: { code?: string } }
      this.fail(cause?.code ?? name, message)
    }
  }

  /** The browser also gives up by itself, such as at a circle of redirects. */
  private watchForErrorPage(session: DevtoolsSession) {
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === this.frameId && frame.unreachableUrl) this.fail('ERROR_PAGE', 'The site has sent no page')
    })
  }

  /** Reported once, since the error page follows a failed request too, and no way leads on from it. */
  private fail(code: string, description: string) {
    if (!this.hasFailed) this.options.onEvent({ type: 'failed', code, description })
    this.hasFailed = true
  }

  /** A command for a document that has gone is dropped. */
  command(command: ViewCommand) {
    const expression = `${GUEST_RECEIVE}(${JSON.stringify(command)})`
    this.guest?.session.send('Runtime.evaluate', { expression, contextId: this.guest.contextId }).catch(() => {})
  }

  async clearCache() {
    await this.window?.send('Network.clearBrowserCache')
  }

  async close() {
    const { pipe } = this.options
    const [sessionId] = this.sessionIds
    for (const each of this.sessionIds) pipe.forget(each)
    // The other sessions end with the one from which they were opened.
    if (sessionId) await pipe.browser.send('Target.detachFromTarget', { sessionId })
    await forgetCookies(pipe.browser, [...this.visitedHosts])
  }
}

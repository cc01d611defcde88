/** Waits for the window with which a browser starts, and attaches to every later one. */
import type { Protocol } from 'devtools-protocol'
import type { Browser } from './browser-process'
import type { DevtoolsSession } from './devtools-pipe'

export interface Target {
  session: DevtoolsSession
  info: Protocol.Target.TargetInfo
}

const ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] }

export function firstTarget({ pipe, child }: Browser, onLater: (target: Target) => void = () => {}): Promise<Target> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) =>
      reject(new Error(`${child.spawnfile} can't show the windows of Tolvane: ${reason}. ${advice()}`))
    child.on('exit', (code, signal) => fail(`it ended at once (${signal ?? `code ${code}`})`))
    child.on('error', (error) => fail(error.message))
    let isFirst = true
    pipe.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      // Hidden pages are attached by whoever made them.
      if (targetInfo.type !== 'page') return
      const target = { session: pipe.session(sessionId), info: targetInfo }
      if (isFirst) {
        // Let its process get ready while the program is still loading.
        target.session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
        resolve(target)
      } else {
        onLater(target)
      }
      isFirst = false
    })
    // If this fails the browser has ended, and its exit event gives the better error.
    pipe.browser.send('Target.setAutoAttach', ATTACH).catch(() => {})
  })
}

function advice(): string {
  const { DISPLAY } = process.env
  return `Set TOLVANE_BROWSER to another browser${DISPLAY ? `, or DISPLAY (${DISPLAY}) to a screen that is there` : ''}.`
}

/** Waits for the window with which a browser starts, and attaches to every later one. */
import type { Protocol } from 'devtools-protocol'
import type { Browser } from './browser-process'
import type { DevtoolsSession } from './devtools-pipe'

export interface Target {
  session: DevtoolsSession
  info: Protocol.Target.TargetInfo
  /** Closes the window, whatever it is loading: the page's own `Page.close` fails then. */
  close(): void
}

/** A browser that has no window by then never gets one, and would keep every later start of the program from running. */
const FIRST_WINDOW_MS = 60_000

const ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] }

export function firstTarget({ pipe, child }: Browser, onLater: (target: Target) => void = () => {}): Promise<Target> {
  return new Promise((resolve, reject) => {
    let said = ''
    const fail = (reason: string) =>
      reject(new Error(`${child.spawnfile} can't show the windows of Tolvane: ${reason}. ${advice(said)}`))
    const listen = (text: string) => void (said += text)
    child.stderr!.setEncoding('utf8').on('data', listen)
    child.on('close', (code, signal) => fail(`it ended at once (${signal ?? `code ${code}`})${reasonIn(said)}`))
    child.on('error', (error) => fail(error.message))
    const limit = setTimeout(() => fail('it has opened no window'), FIRST_WINDOW_MS)
    let isFirst = true
    pipe.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      // Hidden pages are attached by whoever made them.
      if (targetInfo.type !== 'page') return
      const { targetId } = targetInfo
      const close = () => void pipe.browser.send('Target.closeTarget', { targetId }).catch(() => {})
      const target = { session: pipe.session(sessionId), info: targetInfo, close }
      if (isFirst) {
        clearTimeout(limit)
        // Let its process get ready while the program is still loading.
        target.session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
        // What it says from now on is read, so that it can go on writing, and dropped.
        child.stderr!.off('data', listen).resume()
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

/** What the browser gives as its reason. It always complains about the message bus, which it can do without. */
function reasonIn(said: string): string {
  const complaints = [...said.matchAll(/^\[[^\]]*:(ERROR|FATAL):(?!dbus)[^\]]*\] *(.+)/gm)]
  const fatal = complaints.filter(([, severity]) => severity === 'FATAL')
  const reasons = new Set((fatal.length ? fatal : complaints).map(([, , text]) => text))
  return reasons.size ? `, saying "${[...reasons].join(' ')}"` : ''
}

function advice(said: string): string {
  const display = said.includes('$DISPLAY') ? `, or DISPLAY (${process.env.DISPLAY}) to a screen that is there` : ''
  return `Set TOLVANE_BROWSER to another browser${display}.`
}

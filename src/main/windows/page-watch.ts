/** Notices when a window's page has died or hangs, and has the user asked. */
import os from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import type { AppWindow, WindowPage } from '@/platform/main/windows'
import { recoverFromCrash } from './page-crash'

/** A page that doesn't answer for this long counts as hung. */
export const SILENCE_MS = 5000
/** More than one time-out is needed, because a page is slow right after the computer wakes up. */
const SILENCES = 2
const PAUSE_MS = 500

/** Added to every window beside its own handlers, so that the user is asked whichever page dies. */
export function watchPage({ page }: AppWindow) {
  page.on('gone', (reason) => {
    const frame = '*********  render-process-gone  *********'
    const lines = [
      JSON.stringify({ reason }),
      `loadavg:${os.loadavg()}`,
      `totalmem:${os.totalmem()}`,
      `freemem:${os.freemem()}`,
    ]
    for (const line of [frame, ...lines, frame]) __log.info(line)
    void recoverFromCrash()
  })
  page.once('loaded', () => void watchForSilence(page))
}

/** The system can't close a window whose page hangs. The user is asked as if the page had died. */
async function watchForSilence(page: WindowPage) {
  for (let silences = 0; !page.isDestroyed();) {
    await wait(SILENCE_MS)
    silences = (await page.answersWithin(SILENCE_MS)) ? 0 : silences + 1
    if (silences < SILENCES) continue
    __log.error('[app lifecycle] a page has stopped working')
    await recoverFromCrash('', answerOf(page))
    silences = 0
  }
}

/** Aborts when the page answers again or its window has closed. One whose process has died would only seem to answer. */
function answerOf(page: WindowPage): AbortSignal {
  const answer = new AbortController()
  let isDead = false
  page.once('gone', () => (isDead = true))
  async function listen() {
    while (!page.isDestroyed() && !(await page.answersWithin(SILENCE_MS))) await wait(PAUSE_MS)
    if (!isDead) answer.abort()
  }
  void listen()
  return answer.signal
}

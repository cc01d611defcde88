/**
 * Loads one of the program's own pages. When the browser gets stuck over it, or the page's process dies, the page is
 * loaded again: otherwise the user would be left with a white window.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { DevtoolsSession } from './devtools-pipe'

/** How long nothing may happen before each new try. A busy computer gets more time from try to try. */
const SILENCES_MS = [10_000, 20_000, 30_000]
const STOP_MS = 1000

/**
 * `ready` settles when the page's scripts have run. Rejects when the window has closed, and when the last try takes too
 * long. That one goes on, and may still succeed.
 */
export async function loadPatiently(
  session: DevtoolsSession,
  url: string,
  ready: Promise<void>,
  silencesMs = SILENCES_MS,
) {
  let lastSign = 0
  let onCrash = () => {}
  const markAlive = () => (lastSign = performance.now())
  session.on('Fetch.requestPaused', markAlive)
  session.on('Runtime.executionContextCreated', markAlive)
  session.on('Inspector.targetCrashed', () => onCrash())

  async function silence(limit: number) {
    for (let rest = limit; rest > 0; rest = lastSign + limit - performance.now()) await wait(rest)
    return `nothing has happened for ${limit} ms`
  }

  /** To the browser, the address of the document that it already shows only means another place within that document. */
  async function navigate() {
    const { entries, currentIndex } = await session.send('Page.getNavigationHistory')
    const isShown = withoutPlace(entries[currentIndex]?.url) === withoutPlace(url)
    if (isShown) return void (await session.send('Page.reload'))
    return (await session.send('Page.navigate', { url })).errorText
  }

  for (const [tries, limit] of silencesMs.entries()) {
    // The browser holds commands back while a page loads, and the next try may depend on them.
    if (tries) await Promise.race([session.send('Page.stopLoading').catch(() => {}), wait(STOP_MS)])
    markAlive()
    const crash = new Promise<string>((resolve) => (onCrash = () => resolve('its process has died')))
    const refusal = navigate().then(async (errorText) => errorText || ready)
    const problem = await Promise.race([ready, refusal, crash, silence(limit)])
    if (!problem) return
    globalThis.__log?.error(`${url} has not loaded: ${problem}`)
  }
  throw new Error(`${url} can't be loaded`)
}

const withoutPlace = (url = '') => url.replace(/#.*/s, '')

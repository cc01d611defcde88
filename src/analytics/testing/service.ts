/** For tests: a freshly loaded page, with fake timers, whose requests the analytics stand-in answers. */
import { onTestFinished, vi } from 'vitest'
import { AnalyticsService } from '../../../stand-ins/cloud/analytics'
import type { CloudRequest, RawAnswer } from '../../../stand-ins/cloud/service'

type Answer = (signal: AbortSignal) => Response | Promise<Response>

export const answers = {
  down: () => Promise.reject(new TypeError('Failed to fetch')),
  // Stays pending until the caller aborts the request, so it ends only through the client's own
  // time limit or cancellation.
  silent: (signal) => new Promise((_resolve, reject) => signal.addEventListener('abort', reject)),
  missing: () => new Response('', { status: 404 }),
  // Status 200 with JSON that breaks off, so the failure shows only when the body is parsed.
  rubbish: () => new Response('{"code":2'),
  refused: () => new Response('{"code":"200"}'),
} satisfies Record<string, Answer>

/**
 * The async form also lets promise callbacks run between timers, which chains of requests and
 * delays need.
 */
export const pass = (ms = 1000) => vi.advanceTimersByTimeAsync(ms)

export function openPage() {
  // Only modules imported after this call start with fresh state, so a test must import the client
  // after opening the page.
  vi.resetModules()
  vi.useFakeTimers()
  const service = Object.assign(new AnalyticsService(), {
    requests: [] as { url: string; body: string; time: number }[],
    logged: [] as string[],
    /** While set, it answers in the service's place. */
    fault: undefined as Answer | undefined,
  })
  const write = (line: string) => void service.logged.push(line)
  vi.stubGlobal('_log', { info: write, error: write })
  vi.stubGlobal('fetch', async (url: string, { body, signal }: { body: string; signal: AbortSignal }) => {
    // Noted before any fault answers, so failed attempts count too. The time is that of the fake
    // clock.
    service.requests.push({ url, body, time: Date.now() })
    if (service.fault) return service.fault(signal)
    const route = service.routes[new URL(url).pathname]
    const served = route?.({ bytes: Buffer.from(body) } as CloudRequest, signal) as RawAnswer | undefined
    // A path without a route, or an answer without a body, still gives valid JSON: `{"status":0}`.
    return new Response(JSON.stringify(served?.answer.body ?? { status: 0 }))
  })
  forgetPageAfterTest()
  return service
}

export function setHidden(isHidden: boolean) {
  // Changing the value fires nothing by itself, so the event is dispatched by hand afterwards.
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(isHidden ? 'hidden' : 'visible')
  document.dispatchEvent(new Event('visibilitychange'))
}

/** The client never lets go of its page, and all tests of a file share one. */
function forgetPageAfterTest() {
  // Taken before the test's code runs, so that functions it puts in their place can be undone.
  const { pushState, replaceState } = history
  // The spy still registers the listeners; its record is what the clean-up goes through, before
  // the mocks are restored.
  const listening = vi.spyOn(document, 'addEventListener')
  onTestFinished(() => {
    for (const [type, listener] of listening.mock.calls) document.removeEventListener(type, listener)
    Object.assign(history, { pushState, replaceState })
    localStorage.clear()
    sessionStorage.clear()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
}

/** The page's side of a load, against a session that keeps the browser's rules. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { OWN_ORIGIN } from '../windows'
import type { DevtoolsSession } from './devtools-pipe'
import { ChromiumPage } from './page'

vi.mock('node:timers/promises', async () => ({ setTimeout: (await import('@/base/common/sleep')).sleep }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const OWN_PAGE = `${OWN_ORIGIN}/index.html#/connection`
const FRAME = 'main-frame'

/** While a document is on its way, the browser answers no command that goes to the page. */
function fakeSession(onNavigation: (attempt: number) => 'loads' | 'hangs' | 'stalls' | 'dies') {
  const listeners = new Map<string, ((params: never) => void)[]>()
  const tell = (event: string, params: object = {}) =>
    listeners.get(event)?.forEach((listener) => listener(params as never))
  let navigations = 0
  // Pending while a document is on its way. It starts out resolved, so that the commands of attach
  // are answered at once.
  let arrival = Promise.withResolvers<unknown>()
  arrival.resolve({})

  let shown = 'about:blank'

  // The address must be told before any DOM event, since the page ignores
  // Page.domContentEventFired while it counts as blank.
  function arrive() {
    shown = OWN_PAGE
    arrival.resolve({})
    tell('Page.frameNavigated', { frame: { url: OWN_PAGE } })
  }
  // Starts a new attempt, numbered from 1. With "hangs" nothing happens, and arrival stays pending
  // until Page.stopLoading; with "stalls" the document arrives but its DOM event never comes.
  function navigate() {
    arrival = Promise.withResolvers()
    const outcome = onNavigation(++navigations)
    const request = { requestId: '1', request: { url: OWN_PAGE, headers: {} }, resourceType: 'Document' }
    if (outcome === 'loads') queueMicrotask(() => tell('Fetch.requestPaused', request))
    if (outcome === 'stalls') arrive()
    if (outcome === 'dies') tell('Inspector.targetCrashed')
    return arrival.promise
  }
  const answers: Record<string, () => unknown> = {
    'Page.getNavigationHistory': () => ({ currentIndex: 0, entries: [{ url: shown }] }),
    // The shown document's own address only leads to another place within it.
    'Page.navigate': () => (shown === OWN_PAGE ? {} : navigate()),
    'Page.reload': navigate,
    'Page.stopLoading': () => arrival.resolve({ errorText: 'net::ERR_ABORTED' }),
    'Fetch.enable': () => ({}),
    'Fetch.fulfillRequest'() {
      // Any status counts as arrival. With "." as the folder, "index.html" doesn't begin with
      // "./", so the reply is a 404 and the load still succeeds.
      arrive()
      tell('Page.domContentEventFired')
    },
  }
  const session = {
    // A method without an entry waits for the arrival that is current when it is sent, so during a
    // navigation it hangs with it.
    send: async (method: string) => (answers[method] ?? (() => arrival.promise))(),
    on: (event: string, listener: (params: never) => void) =>
      void listeners.set(event, [...(listeners.get(event) ?? []), listener]),
  } as unknown as DevtoolsSession
  return { session, navigations: () => navigations }
}

async function attachedPage(session: DevtoolsSession) {
  const page = new ChromiumPage({
    id: 1,
    // Nothing is read from the disk then.
    pagesFolder: '.',
    metaData: undefined,
    onReport() {},
    startDrag() {},
    sleeps: false,
    ensureOpen: async () => {},
  })
  await page.attach(session, FRAME)
  return page
}

test('a page that is zoomed while its document is on its way still loads, and so it does without its pictures', async () => {
  const { session, navigations } = fakeSession(() => 'loads')
  const page = await attachedPage(session)
  const loading = page.load(OWN_PAGE)
  page.setZoom(0.8)
  const onLoaded = vi.fn()
  page.on('loaded', onLoaded)
  await loading
  // The fake never fires Page.loadEventFired, so "loaded" can come only from the PICTURES_MS
  // timer, which runs out here.
  await vi.runAllTimersAsync()
  expect([navigations(), onLoaded.mock.calls.length]).toEqual([1, 1])
})

// Each row gives the first outcome, that of every later attempt, the expected navigations and the
// events heard. "dies" expects no "gone", because a crash during a load leaves the page to be
// loaded again. Two hangs in the last row mean three attempts, then one "load-failed".
test.each([
  ['hangs', 'loads', 2, []],
  ['stalls', 'loads', 2, []],
  ['dies', 'loads', 2, []],
  ['hangs', 'hangs', 3, ['load-failed']],
] as const)('a page that %s and then %s is loaded %i times', async (firstly, then, times, events) => {
  const { session, navigations } = fakeSession((attempt) => (attempt === 1 ? firstly : then))
  const page = await attachedPage(session)
  const heard: string[] = []
  for (const event of ['gone', 'load-failed'] as const) page.on(event, () => heard.push(event))
  const loading = page.load(OWN_PAGE)
  // The timers run before the load is awaited: the clock is faked, so a load that waits for a time
  // limit would otherwise never settle.
  await vi.runAllTimersAsync()
  await loading
  expect([navigations(), heard]).toEqual([times, events])
})

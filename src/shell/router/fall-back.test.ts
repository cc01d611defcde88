/*
 * Tests where the web build leads an unknown route, depending on what the server says about the
 * module order and when. The module under test remembers whether that order is still unknown, so
 * each case resets the modules and imports them afresh. Fake timers then play through the two
 * seconds of waiting.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { RouteLocationNormalized } from 'vue-router'
import { getHomeFunSort } from './home-order'

vi.mock('@/base/common/build', () => ({ isWeb: true }))
vi.mock('./home-order', () => ({ getHomeFunSort: vi.fn() }))

afterEach(() => void vi.useRealTimers())

test.each([
  ['an order', async () => '["calendar","note"]', '/calendar'],
  ['no order', async () => null, '/note'],
  ['rubbish', async () => '[calendar', '/note'],
  ['a failure', () => Promise.reject(new Error('Network Error')), '/note'],
  ['silence', () => new Promise<string>(() => {}), '/note'],
])("the web build's first unknown route, after %s from the server", async (_name, answer, first) => {
  vi.resetModules()
  vi.mocked(getHomeFunSort).mockImplementation(answer)
  const { fallBack } = await import('./fall-back')
  vi.useFakeTimers()
  async function open() {
    const target = fallBack({ path: '/' } as RouteLocationNormalized)
    // `fallBack` loads `home-order` with a dynamic import, which must be done before the clock
    // moves.
    await vi.dynamicImportSettled()
    await vi.advanceTimersByTimeAsync(2000)
    return target
  }
  // The second call gives the notes in all cases: after an answer or a failure the order is no
  // longer asked for, and under silence the wait runs out again.
  expect([await open(), await open()]).toEqual([first, '/note'])
})

test.each([
  ['opens its module', 'index', ['/calendar']],
  ['leaves a user alone who is at another screen', 'screenshare', []],
])('an order that comes late %s', async (_does, shown, opened) => {
  vi.resetModules()
  // Imported together after the reset, so that the test holds the same event bus and shown route
  // as `fallBack`.
  const [{ fallBack }, { eventBus }, { shownRoute }] = await Promise.all([
    import('./fall-back'),
    import('@/base/event-bus'),
    import('@/base/shown-route'),
  ])
  const { promise, resolve } = Promise.withResolvers<string>()
  vi.mocked(getHomeFunSort).mockReturnValue(promise)
  const open = vi.fn()
  eventBus.on('go-to-route', open)
  vi.useFakeTimers()
  const target = fallBack({ path: '/' } as RouteLocationNormalized)
  await vi.advanceTimersByTimeAsync(2000)
  // The wait has run out, so the target is `/note`, which the web build replaces with its start
  // screen.
  expect(await fallBack({ path: await target } as RouteLocationNormalized)).toBe('/connection/index')
  shownRoute.name = shown
  resolve('["calendar"]')
  // Moves no time, but lets the promise callbacks run that follow the late answer.
  await vi.advanceTimersByTimeAsync(0)
  expect(open.mock.calls.flat()).toEqual(opened)
})

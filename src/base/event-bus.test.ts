/*
 * Tests the bus's order of calls, and what happens when handlers register, remove, raise again or
 * fail during an event. The tests share one bus and the `raised` log, so both are emptied after
 * each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { eventBus, EVENT_BUS_ENUM } from './event-bus'

const { LOGIN, LOGOUT } = EVENT_BUS_ENUM
const raised: string[] = []
const notes = (text: string) => () => void raised.push(text)

afterEach(() => {
  eventBus.off()
  raised.length = 0
})

test('an event reaches the handlers that were there when it was raised, in their order', () => {
  const late = notes('late')
  eventBus.on([LOGIN, LOGOUT], () => {
    raised.push('first')
    // Both calls replace the event's list rather than edit it, so the running `emit` still goes
    // through the old one: `second` runs, `late` doesn't.
    eventBus.off(LOGIN, second)
    eventBus.on(LOGIN, late)
  })
  const second = notes('second')
  eventBus.on(LOGIN, second)
  eventBus.emit(LOGIN)
  expect(raised).toEqual(['first', 'second'])
  eventBus.emit(LOGOUT)
  expect(raised).toEqual(['first', 'second', 'first'])
})

test('a handler for one call has one, also when the event is raised again meanwhile', () => {
  // The nested `emit` uses up the second handler; the outer loop then meets it with `callsLeft` 0
  // and skips it.
  eventBus.once(LOGIN, () => eventBus.emit(LOGIN))
  eventBus.once(LOGIN, notes('once'))
  eventBus.emit(LOGIN)
  eventBus.emit(LOGIN)
  expect(raised).toEqual(['once'])
})

test('a handler that fails, at once or later, is reported and keeps nothing from the others', async () => {
  const reported = vi.fn()
  vi.stubGlobal('reportError', reported)
  eventBus.on(LOGIN, () => {
    throw new Error('at once')
  })
  eventBus.on(LOGIN, () => Promise.reject(new Error('later')))
  eventBus.on(LOGIN, notes('last'))
  eventBus.emit(LOGIN)
  expect(raised).toEqual(['last'])
  await vi.waitFor(() => expect(reported.mock.calls.map(([error]) => error.message)).toEqual(['at once', 'later']))
  vi.unstubAllGlobals()
})

test('removing a handler takes away its latest registration only', () => {
  const handler = notes('handler')
  eventBus.on(LOGIN, handler)
  eventBus.on(LOGIN, notes('other'))
  eventBus.on(LOGIN, handler)
  // Leaves the first registration; removing that one instead would give other, handler.
  eventBus.off(LOGIN, handler)
  eventBus.emit(LOGIN)
  expect(raised).toEqual(['handler', 'other'])
})

/*
 * Checks that a route's hash leads to its module, with 'connection' for unknown routes, and that
 * zoom keys are cancelled only together with Ctrl.
 */
import { expect, test } from 'vitest'
import { disableZoom, getUrlMenuType } from './page'

test.each([
  ['#/note/1', 'note'],
  ['#/all', 'album'],
  ['#/connection/index', 'connection'],
  ['#/elsewhere', 'connection'],
])('the route %s belongs to %s', (route, type) => {
  location.hash = route
  expect(getUrlMenuType()).toBe(type)
})

test('keys that would zoom the page do nothing, others go through', () => {
  disableZoom()
  // dispatchEvent returns false once a handler has called preventDefault, which needs a cancelable
  // event.
  const isStopped = (event: Event) => !document.dispatchEvent(event)
  const key = (keyCode: number, ctrlKey: boolean) =>
    new KeyboardEvent('keydown', { keyCode, ctrlKey, cancelable: true })
  expect([isStopped(key(187, true)), isStopped(key(187, false)), isStopped(key(48, true))]).toEqual([
    true,
    false,
    false,
  ])
})

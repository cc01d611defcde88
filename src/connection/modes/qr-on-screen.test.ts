/*
 * Takes two views' codes through showing, hiding, unmounting and a connection, and checks the last
 * state sent to the server after each step.
 */
import { expect, test } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { connectShell } from '@/platform/channels'
import { useCodeOnScreen } from './qr-on-screen'

test('a scan is plausible while any code is shown and shortly after, until a device connects', async () => {
  let state: unknown
  connectShell({ post: (text) => ([state] = JSON.parse(text).args), receive() {}, ask: () => '{}' })
  const [home, dialog] = [ref(true), ref(true)]
  const view = effectScope()
  useCodeOnScreen(home)
  view.run(() => useCodeOnScreen(dialog))

  home.value = false
  await nextTick()
  expect(state).toBe('shown')
  // Stopping the scope runs the watcher's cleanup: the last code goes, so the 30 seconds begin.
  view.stop()
  expect(state).toBe(30_000)
  eventBus.emit(EVENT_BUS_ENUM.DEVICE_CONNECT, {})
  expect(state).toBe(0)
})

/*
 * Plays the main process through `connectShell`, and checks which early messages `on` still
 * delivers, and in what order.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { connectShell, on } from './channels'
import { encode } from './common/wire'

declare module './common/channels' {
  interface ToPage {
    'test/first': (text: string) => void
    'test/second': (text: string) => void
    'test/third': (text: string) => void
  }
}

test('a message waits for the first listener of its channel, but not for long', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let receive: (text: string) => void
  connectShell({ post() {}, receive: (listener) => void (receive = listener), ask: () => '' })
  const send = (channel: string, text: string) => receive(encode({ channel, args: [text] }))
  const heard: string[] = []
  const listen = (channel: 'test/first' | 'test/second' | 'test/third') => on(channel, (text) => void heard.push(text))

  send('test/second', 'phone')
  send('test/first', 'tablet')
  send('test/second', 'phone again')
  // The first channel gets its listener first, yet "phone" must arrive before "tablet": delivery
  // waits for a microtask, by which time both channels have listeners.
  const stops = [listen('test/first'), listen('test/second')]
  await vi.advanceTimersByTimeAsync(0)
  expect(heard.splice(0)).toEqual(['phone', 'tablet', 'phone again'])

  // A channel without listeners stays registered, so its message is dropped at once and the next
  // listener doesn't get it.
  for (const stop of stops) stop()
  send('test/first', 'nobody listens any more')
  listen('test/first')
  send('test/third', 'outdated')
  // This exceeds the 30 seconds of `WAIT_MS`, so the late listener for the third channel hears
  // nothing.
  await vi.advanceTimersByTimeAsync(60_000)
  listen('test/third')
  await vi.advanceTimersByTimeAsync(0)
  expect(heard).toEqual([])
})

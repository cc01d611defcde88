// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { startPhone } from '../../../stand-ins/phone'
import { openSession, SESSION_TIMES } from './session'

// Replaces the player with an automatic mock, so the empty object below can pass for a video
// element in Node.
vi.mock('./player')
// Works because the session reads these times whenever it starts a timer, not on import.
Object.assign(SESSION_TIMES, { silence: 30, answer: 2000 })

test('a still screen goes on, and a phone that has vanished ends the session', async () => {
  const phone = await startPhone({ host: '127.0.0.31', servesBrowsers: true })
  phone.mirror.isStill = true
  const listener = { onSize: vi.fn(), onUploadCancelled: vi.fn(), onEnd: vi.fn() }
  const session = openSession(phone.host, {} as HTMLVideoElement, listener)
  await vi.waitFor(() => expect(phone.requests.length).toBeGreaterThan(2))
  expect([listener.onSize.mock.calls, listener.onEnd.mock.calls]).toEqual([[[1080, 2400]], []])

  phone.behaviour.silent = true
  // The wait must outlast the 2000 ms allowed for an answer, which waitFor's default of one second
  // wouldn't.
  await vi.waitFor(() => expect(listener.onEnd.mock.calls).toEqual([['home.mirror-ended']]), { timeout: 10_000 })
  session.close()
  await phone.close()
})

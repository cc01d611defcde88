/*
 * Tests the one shared `RemoteControlServer` against the fake hub, which is reset after each test
 * because the instance outlives them.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { hub } from './testing/hub'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { RemoteControlServer } from './remote-control-server'

const server = RemoteControlServer.getInstance()

vi.useFakeTimers()
afterEach(hub.reset)

test('a running program is brought forward, and may ask for the login', async () => {
  const login = vi.fn()
  eventBus.once(EVENT_BUS_ENUM.EVOKE_LOGIN, login)
  await server.open()
  // The program is running by now, so this call sends 'open-clicked' instead of starting another.
  await server.open()
  hub.say('remoteControl', 'evokeLogin', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([hub.starts, hub.told('open-clicked').length, login.mock.calls.length]).toEqual([['remoteControl'], 1, 1])
})

test('only the answer true means that a phone controls the computer', async () => {
  const answers = [await server.isPhoneConnected()]
  await server.open()
  const unanswered = server.isPhoneConnected()
  // Outlasts the wait for an answer, and silence counts as no phone.
  await vi.advanceTimersByTimeAsync(3000)
  answers.push(await unanswered)
  // 'true' and 1 are truthy but not the boolean, so both must give false.
  for (const answer of ['true', 1, true]) {
    vi.spyOn(server, 'invoke').mockResolvedValueOnce(answer)
    answers.push(await server.isPhoneConnected())
  }
  expect(answers).toEqual([false, false, false, false, true])
})

/*
 * Runs the token module on fake timers against a mocked cloud disk, through extension, expiry and
 * a change of account. The steps share one cached token, so their order matters.
 */
import { expect, test, vi } from 'vitest'

const api = vi.hoisted(() => ({ getStsToken: vi.fn(), deferStsToken: vi.fn() }))
vi.mock('./cloud-disk-api', () => ({ cloudDiskApi: api }))
vi.mock('@/base/common/build', () => ({ isWeb: true }))

const MINUTE = 60_000

test("the token is extended in its last five minutes, and replaced once it has run out, whatever the clock says, or may be another account's", async () => {
  vi.useFakeTimers()
  vi.resetModules()
  // Imported only now, so that the module's clock and repeating check start on the fake timers.
  const [{ getStsToken }, { eventBus }] = await Promise.all([import('./sts-token'), import('@/base/event-bus')])
  api.getStsToken.mockImplementation(async () => ({
    data: { stsToken: `token ${api.getStsToken.mock.calls.length}`, stsRemaining: 60 * MINUTE },
  }))
  api.deferStsToken
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValueOnce({ data: { remaining: 60 * MINUTE } })
    .mockResolvedValue({ code: 1 })

  await getStsToken()
  // At exactly 55 of 60 minutes the token isn't due yet. The next check fails offline, and the one
  // after it extends the token by an hour.
  await vi.advanceTimersByTimeAsync(55 * MINUTE)
  expect(api.deferStsToken).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(59 * MINUTE)
  expect(await getStsToken()).toBe('token 1')
  // With the date a day back, only `performance.now()` still shows the token's age.
  vi.setSystemTime(Date.now() - 24 * 60 * MINUTE)
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  expect(api.getStsToken).toHaveBeenCalledTimes(2)
  expect(await getStsToken()).toBe('token 2')

  eventBus.emit('others-login-found')
  expect(await getStsToken()).toBe('token 2')
  // The first round drops the doubtful token; the second finds no doubt left and keeps the new
  // one.
  for (let times = 0; times < 2; times++) {
    eventBus.emit('own-login-found')
    expect(await getStsToken()).toBe('token 3')
  }
  vi.useRealTimers()
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectShell } from '@/platform/channels'
import { encode } from '@/platform/common/wire'
import { farawayDeviceUpdateEventStrategy as task } from './faraway-devices'
import { PreConnectMode } from './pre-connect-mode'

const MINUTE = 60_000
let hear: (text: string) => void
const happen = (channel: string, ...args: unknown[]) => hear(encode({ channel, args }))

const refresh = vi.spyOn(PreConnectMode.getInstance(), 'enterConnectCenter').mockResolvedValue()
beforeEach(() => {
  vi.useFakeTimers()
  connectShell({ post() {}, ask: () => encode({}), receive: (listener) => void (hear = listener) })
})
afterEach(() => vi.useRealTimers())

/** How often the far devices are refreshed in that time. */
async function refreshesIn(minutes: number): Promise<number> {
  refresh.mockClear()
  await vi.advanceTimersByTimeAsync(minutes * MINUTE)
  return refresh.mock.calls.length
}

test('refreshes far devices once a minute, until the user has been away for ten', async () => {
  task.startTask()
  expect(await refreshesIn(3)).toBe(3)

  for (const [away, back] of [
    [() => happen('window/event', 'minimize'), () => happen('window/event', 'restore')],
    [() => happen('window/event', 'hide'), () => happen('window/event', 'show')],
    [() => happen('SYSTEM_LOCK_SCREEN_MESSAGE'), () => happen('power/screenUnlocked')],
    [() => task.pauseTask(), () => task.startTask()],
  ]) {
    away!()
    expect(await refreshesIn(9)).toBe(9)
    expect(await refreshesIn(60)).toBeLessThanOrEqual(1)
    back!()
    expect(await refreshesIn(1)).toBeGreaterThanOrEqual(1)

    away!()
    expect(await refreshesIn(5)).toBe(5)
    back!()
    expect(await refreshesIn(10)).toBeGreaterThanOrEqual(10)
  }
})

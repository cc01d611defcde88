/*
 * Drives the window queue with a fake browser session and real timers, to check how long a
 * minimise is waited for.
 */
import { expect, test, vi } from 'vitest'
import type { DevtoolsSession } from './devtools-pipe'
import { SystemWindow } from './system-window'

test('a window that a busy system has not minimised yet is not taken for one that the user has brought back', async () => {
  let windowState = 'normal'
  const send = async (method: string) => {
    // The state changes 400 ms late, so the first reads after the 100 ms settling time still give
    // 'normal' and polling must go on.
    if (method === 'Browser.setWindowBounds') setTimeout(() => (windowState = 'minimized'), 400)
    return { bounds: { windowState } }
  }
  const window = new SystemWindow({ send } as unknown as DevtoolsSession, 1)
  window.tell({ windowState: 'minimized' })
  expect(await window.ask()).toEqual({ windowState: 'minimized' })
})

test('a window that is shown again is no longer waited for, since some systems never minimise', async () => {
  const send = vi.fn(async () => ({ bounds: { windowState: 'normal' } }))
  const window = new SystemWindow({ send } as unknown as DevtoolsSession, 1)
  window.tell({ windowState: 'minimized' })
  window.tell({ windowState: 'normal' })
  await window.ask()
  // Two changes and the read by ask. The second tell replaces the wanted state before the first
  // queued change runs, so that one never polls.
  expect(send).toHaveBeenCalledTimes(3)
})

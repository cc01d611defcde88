/*
 * Feeds initAppLifecycle a fake page with scripted answers, and checks that the user is asked
 * after two misses in a row, not after one.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { shown } from '@/platform/main/shown'
import { windowsOpened, type AppWindow } from '@/platform/main/windows'
import { initAppLifecycle } from './lifecycle'

// Waits from this module end at once, so the checks follow each other without delay.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

test('the user is asked about a page that hangs, and not about one that is slow for once', async () => {
  vi.stubGlobal('__log', { info() {}, error() {} })
  vi.stubEnv('DISPLAY', '')
  initAppLifecycle()
  // The single miss passes; the fourth and fifth answers bring the dialog, which leaves one
  // unused.
  const answers = [true, false, true, false, false, true]
  const answersWithin = async () => answers.shift()!
  const page = Object.assign(new EventEmitter(), { answersWithin, isDestroyed: () => answers.length === 0 })
  windowsOpened.emit('opened', { page } as never as AppWindow)
  page.emit('loaded')
  await expect.poll(() => shown.dialogs.map(({ buttons }) => buttons)).toEqual([['退出', '重新加载']])
  expect(answers).toEqual([true])
})

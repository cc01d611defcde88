/*
 * Drives `watchPage` with a bare event emitter as the page and a scripted list of answers. The
 * question must come only after two silences in a row, and a later answer must withdraw it without
 * ending the program.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { app } from '@/platform/main/app'
import { shown } from '@/platform/main/shown'
import type { AppWindow } from '@/platform/main/windows'
import { watchPage } from './page-watch'

vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

test('the user is asked about a page that hangs, until it answers, and not about one that is slow for once', async () => {
  vi.stubGlobal('__log', { info() {}, error() {} })
  vi.stubGlobal('__mainWindow', { isDestroyed: () => false })
  vi.stubEnv('DISPLAY', '')
  const quit = vi.spyOn(app, 'quit').mockReturnValue()
  // The `true` after the first `false` sets the count back to 0; only the last two reach 2.
  const answers = [true, false, true, false, false]
  let late = Promise.withResolvers<boolean>()
  const answersWithin = async () => answers.shift() ?? late.promise
  const page = Object.assign(new EventEmitter(), { answersWithin, isDestroyed: () => false })
  watchPage({ page } as never as AppWindow)
  page.emit('loaded')
  await expect.poll(() => shown.dialogs.map(({ buttons }) => buttons)).toEqual([['Quit', 'Reload']])
  expect(answers).toEqual([])

  const { resolve } = late
  // Replaced before the old one resolves: the watch goes on asking, and as waits take no time
  // here, an answered promise would keep it spinning.
  late = Promise.withResolvers()
  resolve(true)
  await expect.poll(() => shown.dialogs).toEqual([])
  expect(quit).not.toHaveBeenCalled()
})

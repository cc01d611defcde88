import { expect, test, vi } from 'vitest'
import * as channels from '@/platform/channels'
import { forwardWindowEvents } from './window-events'

vi.mock('@/platform/channels')

const EVENTS = ['maximize', 'minimize', 'restore', 'hide', 'show']

test.each([
  ['Windows', false, false, [], ['maximize', 'minimize', 'restore']],
  ['macOS', true, false, [], ['maximize', 'restore']],
  ['macOS, sent to the Dock', true, true, [], ['maximize', 'restore', 'minimize', 'restore']],
  ['macOS in full screen, sent to the Dock', true, true, ['enter-full-screen'], ['minimize']],
])('forwards on %s', (_where, isMac, isSentToDock, before, forwarded) => {
  vi.mocked(channels.lookUp).mockReturnValue(isSentToDock)
  const told: string[] = []
  forwardWindowEvents(isMac, (name) => told.push(name))
  const raise = vi.mocked(channels.on).mock.lastCall![1] as (event: string) => void
  for (const event of [...before, ...EVENTS]) raise(event)
  expect(told).toEqual(forwarded.map((name) => `system:${name}`))
})

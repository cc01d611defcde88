import { afterEach, expect, test, vi } from 'vitest'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { useSystemStore } from './system-store'

afterEach(() => void vi.useRealTimers())

test('on macOS the window shrinks once its shadow is off, and the page knows at once', () => {
  vi.useFakeTimers()
  const called: string[] = []
  connectShell({
    post: (text) => void called.push((decode(text) as { args: [{ bridgeName: string }] }).args[0].bridgeName),
    receive() {},
    ask: () => encode({ answer: { platform: 'darwin' } }),
  })
  const system = useSystemStore()
  expect(system.sys).toMatchObject({ isMac: true, isWin: false, isPc: true, isWeb: false, isChrome: false })

  system.setWindowCollapse({ isExpand: true, isCollapse: false })
  expect(system.win.isCollapse).toBe(true)
  expect(called).toEqual(['mac/setWinShadow', 'mac/setBackground'])
  vi.advanceTimersByTime(120)
  expect(called.slice(2)).toEqual(['mac/collapse', 'mac/setWinShadow'])

  system.setWindowUncollapse()
  expect([called.at(-1), system.win.isCollapse]).toEqual(['mac/uncollapse', true])
  vi.advanceTimersByTime(0)
  expect(system.win.isCollapse).toBe(false)
})

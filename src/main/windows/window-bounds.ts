/** Each window's last stored bounds, to which it returns after being collapsed or maximised. */
import type { AppWindow, Bounds } from '@/platform/main/windows'

export interface BoundsMemory {
  cacheBounds: Partial<Bounds>
  /** While this is set, `storeBounds` stores nothing. */
  storeLock: boolean
}

const memories = new WeakMap<AppWindow, BoundsMemory>()

export function boundsMemory(window: AppWindow): BoundsMemory {
  const memory = memories.get(window) ?? { cacheBounds: {}, storeLock: false }
  memories.set(window, memory)
  return memory
}

export function storeBounds(window: AppWindow, kind: 'size' | 'position' | 'all' = 'all') {
  const memory = boundsMemory(window)
  if (memory.storeLock || window.isDestroyed() || window.isMaximized() || window.isFullScreen()) return
  const { x, y, width, height } = window.getBounds()
  if (kind !== 'size') Object.assign(memory.cacheBounds, { x, y })
  if (kind !== 'position') Object.assign(memory.cacheBounds, { width, height })
}

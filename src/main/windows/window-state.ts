/** Remembers a window's size, place and maximised or full-screen state from one start to the next. */
import { existsSync, readFileSync } from 'node:fs'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { putAside } from '@/base/main/damaged-file'
import { app } from '@/platform/main/app'
import { appPaths } from '@/platform/main/app-paths'
import type { AppWindow, Bounds, Size } from '@/platform/main/windows'

interface WindowState extends Partial<Bounds> {
  isMaximized?: boolean
  isFullScreen?: boolean
}

/** A window that is being moved reports many times; its last place is kept. */
const SETTLE_MS = 200

export class WindowStateKeeper {
  private state: WindowState
  private readonly file = join(appPaths.userData, 'window-state.json')
  private timer: NodeJS.Timeout | undefined

  constructor(private readonly defaults: Size) {
    this.state = this.read() ?? { ...defaults }
    // A timer that is still set means that the last change isn't on disk yet.
    app.beforeEnd(() => this.timer && this.save())
  }

  private read(): WindowState | undefined {
    if (!existsSync(this.file)) return undefined
    try {
      const state = JSON.parse(readFileSync(this.file, 'utf8')) as WindowState | null
      // `null` or a missing width or height is treated like broken JSON: the file is put aside and
      // the defaults apply. The place isn't checked.
      if (typeof state?.width !== 'number' || typeof state.height !== 'number') throw new Error('no window state')
      return state
    } catch (error) {
      putAside(this.file, error)
      return undefined
    }
  }

  /** Puts the window into its recorded state, and records every change from now on. */
  manage(window: AppWindow) {
    if (this.state.isMaximized) window.maximize()
    if (this.state.isFullScreen) window.setFullScreen(true)
    const note = () => {
      const isMaximized = window.isMaximized()
      const isFullScreen = window.isFullScreen()
      const isPlain = !isMaximized && !isFullScreen && !window.isMinimized()
      // Bounds are taken only in the plain state. A window of 1200 by 850 that is maximised keeps
      // `width: 1200` beside `isMaximized: true`, and so has a size to go back to. Spreading
      // `false` adds nothing.
      this.change({ ...this.state, ...(isPlain && window.getBounds()), isMaximized, isFullScreen })
    }
    for (const event of ['move', 'resize', 'maximize', 'unmaximize', 'enter-full-screen', 'leave-full-screen'] as const)
      window.on(event, note)
  }

  resetStateToDefault() {
    // Drops the place and both flags from the record; the window itself isn't touched.
    this.change({ ...this.defaults })
  }

  private change(state: WindowState) {
    this.state = state
    clearTimeout(this.timer)
    this.timer = setTimeout(() => void this.save(), SETTLE_MS)
  }

  private async save() {
    clearTimeout(this.timer)
    // Cleared before the first `await`, so that a change during the writing keeps the timer it
    // sets.
    this.timer = undefined
    try {
      await mkdir(dirname(this.file), { recursive: true })
      // Written beside the old file and then renamed over it, so a write that breaks off leaves
      // the last state readable.
      await writeFile(`${this.file}.next`, JSON.stringify(this.state))
      await rename(`${this.file}.next`, this.file)
    } catch (error) {
      __log.error('The window state could not be saved: ', error)
    }
  }
}

/** A screenshot for a note: takes the program off the screen, runs the capture tool, and brings the program back. */
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { commonLog } from '@/base/common/log'
import { openMainWindow } from '@/base/main/main-window'
import { appPaths } from '@/platform/main/app-paths'
import { startProgram } from '@/platform/main/commands'
import { isWindows } from '@/platform/main/facts'
import { allWindows, type AppWindow } from '@/platform/main/windows'
import type { ScreenCaptureResult } from '../common/note-bridge'

const CAPTURE_PROGRAM = 'quorScreenCapture.exe'
/** The system needs a moment to show the window before it can take the focus. */
const SETTLE_MS = 100

/** macOS hides the application as a whole; these are the windows that showed then. */
let hiddenWindows: AppWindow[] = []

export function hideMainWindow() {
  const window = openMainWindow()
  if (!window) return
  if (isWindows()) {
    window.setLooks({ alwaysOnTop: true })
    window.hide()
    return
  }
  window.setLooks({ opacity: 0 })
  const shown = allWindows().filter((each) => each.isVisible())
  hiddenWindows.push(...shown)
  for (const each of shown) each.hide()
}

export async function showMainWindow() {
  const window = openMainWindow()
  const wasMaximized = window?.isMaximized()
  if (isWindows()) {
    window?.showInactive()
    if (wasMaximized) window?.maximize()
    window?.setLooks({ alwaysOnTop: false })
    await wait(SETTLE_MS)
    openMainWindow()?.focus()
    return
  }
  window?.setLooks({ opacity: 1 })
  for (const each of hiddenWindows) if (!each.isDestroyed()) each.show()
  hiddenWindows = []
  if (wasMaximized) window?.setFullScreen(true)
  window?.setLooks({ alwaysOnTop: true })
  await wait(SETTLE_MS)
  openMainWindow()?.setLooks({ alwaysOnTop: false })
}

/** Resolves when the tool has ended; with undefined where the system has none. */
export async function openScreenCapture(hide?: boolean): Promise<ScreenCaptureResult | undefined> {
  if (!isWindows()) return undefined
  const folder = join(appPaths.exeDir, 'tool')
  commonLog(`officeSoft path:${folder}`)
  const now = Date.now()
  if (hide) openMainWindow()?.hide()
  const tool = startProgram(join(folder, CAPTURE_PROGRAM), hide ? ['true'] : [], { stdio: 'ignore' })
  let failure: unknown
  tool.once('error', (error) => (failure = error))
  const code = await new Promise<number | null>((resolve) => tool.once('close', resolve))
  if (code !== 0) commonLog(`exec error: ${failure ?? `exit code ${code}`}`)
  commonLog(`-----打开文件状态码:${code}`)
  return code === 0 ? { msg: '打开成功', code, now } : { msg: '打开失败', code }
}

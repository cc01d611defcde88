/** The maker's tools program, as far as it can be played here: given one file, it opens it with the system's program. */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { isAbsolute } from 'node:path'

export const TOOLS_PROGRAM = 'brolane_'

const OPENERS: Partial<Record<string, string>> = { darwin: 'open', win32: 'explorer.exe' }

/** Gives the exit code. Its other jobs, and an opening with no display to show it on, it only reports as done. */
export function playTools([file = '', ...more]: string[]): number {
  if (more.length || !isAbsolute(file)) return 0
  if (!existsSync(file)) return 1
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return 0
  const { status } = spawnSync(OPENERS[process.platform] ?? 'xdg-open', [file], { stdio: 'ignore' })
  // Explorer ends with 1 whatever has happened.
  return process.platform === 'win32' ? 0 : (status ?? 1)
}

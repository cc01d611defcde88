/** The maker's tools that do one job and end, as far as they can be played here. */
import { spawnSync } from 'node:child_process'
import { existsSync, writeSync } from 'node:fs'
import { isAbsolute } from 'node:path'

const OPENERS: Partial<Record<string, string>> = { darwin: 'open', win32: 'explorer.exe' }

/** Opens one file with the system's program. Other jobs, and an opening without a display, it only reports as done. */
function playTools([file = '', ...more]: string[]): number {
  if (more.length || !isAbsolute(file)) return 0
  if (!existsSync(file)) return 1
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return 0
  const { status } = spawnSync(OPENERS[process.platform] ?? 'xdg-open', [file], { stdio: 'ignore' })
  // Explorer ends with 1 whatever has happened.
  return process.platform === 'win32' ? 0 : (status ?? 1)
}

function listLiveBroadcastSoftware(): number {
  writeSync(process.stdout.fd, JSON.stringify({ LiveBroadcastSoftwares: ['Stand-in Studio'] }))
  return 0
}

/** By file name, in lower case and without ".exe". Each returns its exit code. */
export const tools: Record<string, (args: string[]) => number> = {
  brolane_: playTools,
  quenwick: listLiveBroadcastSoftware,
}

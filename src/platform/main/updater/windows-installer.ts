/** Starts a downloaded installer on Windows. It waits until this program has ended before it replaces it. */
import { once } from 'node:events'
import { join } from 'node:path'
import { appPaths } from '../app-paths'
import { startProgram } from '../commands'

/** With `startsAgain` the installer opens the new program without asking. Rejects when nothing could be started. */
export async function startInstaller(installer: string, { startsAgain = false } = {}) {
  const elevate = join(appPaths.exeDir, 'resources', 'elevate.exe')
  const switches = ['--updated', ...(startsAgain ? ['--force-run'] : [])]
  const child = startProgram(elevate, [installer, ...switches], { detached: true, stdio: 'ignore', windowsHide: true })
  child.unref()
  await once(child, 'spawn')
}

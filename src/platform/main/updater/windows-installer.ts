/** Starts a downloaded installer on Windows. It waits until this program has ended before it replaces it. */
import { once } from 'node:events'
import { join } from 'node:path'
import { appPaths } from '../app-paths'
import { startProgram } from '../commands'

/**
 * With `startsAgain` the installer opens the new program without asking. Rejects when it isn't started, as when the user
 * refuses it an administrator's rights.
 */
export async function startInstaller(installer: string, { startsAgain = false } = {}) {
  const elevate = join(appPaths.exeDir, 'resources', 'elevate.exe')
  const switches = ['--updated', ...(startsAgain ? ['--force-run'] : [])]
  const child = startProgram(elevate, [installer, ...switches], { detached: true, stdio: 'ignore', windowsHide: true })
  const [code] = await once(child, 'exit')
  if (code !== 0) throw new Error(`The installer was not started: ${elevate} ended with ${code}`)
}

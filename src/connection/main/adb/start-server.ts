/** Starts an adb server: with the adb that is installed with the program, or else with the one on the PATH. */
import { join } from 'node:path'
import { appPaths } from '@/platform/main/app-paths'
import { runCommand } from '@/platform/main/commands'

/** Without the ending that Windows adds. */
export const ownAdb = () => join(appPaths.resources, 'adb', 'adb')

export async function startAdbServer(port: number) {
  const args = ['-P', String(port), 'start-server']
  try {
    await runCommand(ownAdb(), args)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    await runCommand('adb', args)
  }
}

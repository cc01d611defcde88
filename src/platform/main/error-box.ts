/**
 * Shows an error in a message box of the system's own, for when no browser can show a window. It stays open when this
 * program ends.
 */
import { once } from 'node:events'
import { join } from 'node:path'
import { appPaths } from './app-paths'
import { startProgram } from './commands'

const MAC_SCRIPT = ['on run {reason}', 'display alert "Tolvane" message reason as critical', 'end run']

const BOXES: Partial<Record<NodeJS.Platform, (message: string) => ReturnType<typeof startProgram>>> = {
  // The installed program brings it along. A clone is started in a console, which shows the error.
  win32: (message) =>
    startProgram(join(appPaths.exeDir, 'resources', 'message.exe'), [], {
      env: { ...process.env, TOLVANE_MESSAGE: message },
      detached: true,
      stdio: 'ignore',
    }),
  darwin: (message) =>
    startProgram('osascript', [...MAC_SCRIPT.flatMap((line) => ['-e', line]), '--', message], {
      detached: true,
      stdio: 'ignore',
    }),
}

export async function showErrorBox(message: string) {
  const box = BOXES[process.platform]?.(message)
  if (box) await once(box, 'spawn').catch(() => {})
}

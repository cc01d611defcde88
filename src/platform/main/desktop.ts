/** Hands addresses, files and folders to the system, which opens them with the user's own programs. */
import { dirname } from 'node:path'
import { startProgram } from './commands'
import { hasDisplay } from './facts'
import { shown } from './shown'

const OPENERS = { darwin: 'open', win32: 'explorer.exe' } as Record<string, string>

/** Opens a web address or a folder. */
export function openOutside(target: string) {
  shown.opened.push(target)
  // Without a display nothing can be shown.
  if (!hasDisplay()) return
  startProgram(OPENERS[process.platform] ?? 'xdg-open', [target], { detached: true, stdio: 'ignore' }).unref()
}

/** Explorer cuts its arguments at commas, and Node quotes only those with spaces. No Windows path holds a quote. */
export function openFolder(folder: string) {
  if (process.platform !== 'win32') return openOutside(folder)
  shown.opened.push(folder)
  const options = { detached: true, stdio: 'ignore', windowsVerbatimArguments: true } as const
  startProgram(OPENERS.win32!, [`"${explorerPath(folder)}"`], options).unref()
}

/** Explorer takes single backslashes only. The two that begin the path of a network share stay. */
export const explorerPath = (path: string) => path.replaceAll(/(?<!^)\\\\/g, '\\').replaceAll('/', '\\')

/** Shows a file in the system's file manager, selected where that is possible. */
export function showInFolder(file: string) {
  if (process.platform === 'linux') return openOutside(dirname(file))
  shown.opened.push(dirname(file))
  const args = process.platform === 'darwin' ? ['-R', file] : [`/select,${file}`]
  startProgram(OPENERS[process.platform]!, args, { detached: true, stdio: 'ignore' }).unref()
}

/** Plays the system's alert sound. A program started from the desktop has no terminal whose bell it could ring. */
export function beep() {
  shown.beeps++
  if (process.platform === 'win32') startProgram('rundll32.exe', ['user32.dll,MessageBeep'], { stdio: 'ignore' })
  else if (process.platform === 'darwin') startProgram('osascript', ['-e', 'beep'], { stdio: 'ignore' })
  else process.stdout.write('\u0007')
}

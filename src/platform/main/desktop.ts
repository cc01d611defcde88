/** Hands addresses, files and folders to the system, which opens them with the user's own programs. */
import { dirname } from 'node:path'
import { startProgram } from './commands'
import { hasDisplay } from './facts'
import { shown } from './shown'

const OPENERS = { darwin: 'open', win32: 'explorer.exe' } as Record<string, string>

/** Opens a web address. */
export function openAddress(address: string) {
  shown.opened.push(address)
  // The query may hold a token, and a failure is shown.
  open(address.split('?')[0]!, process.platform === 'win32' ? explorerAddress(address) : address)
}

export function openFolder(folder: string) {
  shown.opened.push(folder)
  open(folder, process.platform === 'win32' ? `"${explorerPath(folder)}"` : folder)
}

/** Shows a file in the system's file manager, selected where that is possible. */
export function showInFolder(file: string) {
  if (process.platform === 'linux') return openFolder(dirname(file))
  shown.opened.push(dirname(file))
  if (process.platform === 'win32') open(file, `/select,"${explorerPath(file)}"`)
  else open(file, '-R', file)
}

/** A failure after this time is that of the opened program, for which some openers wait. */
const OPENED_AFTER_MS = 10_000

let tellFailure = (_target: string) => {}

/** The listener gets each address, folder or file that the system has no program for. */
export function onOpenFailed(listener: typeof tellFailure) {
  tellFailure = listener
}

/**
 * A failure names the target. Explorer cuts its arguments at the commas outside quotes, so on Windows they come here
 * quoted.
 */
function open(target: string, ...args: string[]) {
  // Without a display nothing can be shown.
  if (!hasDisplay()) return
  const options = { detached: true, stdio: 'ignore', windowsVerbatimArguments: true } as const
  const opener = startProgram(OPENERS[process.platform] ?? 'xdg-open', args, options)
  opener.unref()
  opener.on('error', () => tellFailure(target))
  // Explorer's exit code is 1 whatever happened.
  if (process.platform === 'win32') return
  const startedAt = performance.now()
  opener.on('exit', (code) => {
    if (code && performance.now() - startedAt < OPENED_AFTER_MS) tellFailure(target)
  })
}

/** Explorer takes single backslashes only. The two that begin the path of a network share stay. No path holds a quote. */
export const explorerPath = (path: string) => path.replaceAll(/(?<!^)\\\\/g, '\\').replaceAll('/', '\\')

export const explorerAddress = (address: string) => `"${address.replaceAll('"', '%22')}"`

/** Plays the system's alert sound. A program started from the desktop has no terminal whose bell it could ring. */
export function beep() {
  shown.beeps++
  if (process.platform === 'win32') startProgram('rundll32.exe', ['user32.dll,MessageBeep'], { stdio: 'ignore' })
  else if (process.platform === 'darwin') startProgram('osascript', ['-e', 'beep'], { stdio: 'ignore' })
  else process.stdout.write('\u0007')
}

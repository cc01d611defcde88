/** Puts files on the system's clipboard, so that a file manager can paste them. A page's clipboard can't hold files. */
import { runCommand } from './commands'
import { explorerPath } from './desktop'
import { isWindows } from './facts'
import { shown } from './shown'

const MAC_SCRIPT = `ObjC.import('AppKit')
function run(paths) {
  const board = $.NSPasteboard.generalPasteboard
  board.clearContents
  if (!board.writeObjects($(paths.map((path) => $.NSURL.fileURLWithPath(path))))) throw new Error('refused')
}`

/** The paths stand in the script as base64, so no character of a name can become a command. No name holds a "|". */
function windowsScript(paths: string[]): string {
  const list = Buffer.from(paths.map(explorerPath).join('|')).toString('base64')
  return `Set-Clipboard -LiteralPath ([Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${list}')).Split('|'))`
}

/** Rejects when the system refuses. */
export async function putFilesOnClipboard(paths: string[]) {
  if (isWindows()) await runCommand('powershell', ['-NoProfile', '-STA', '-Command', windowsScript(paths)])
  else await runCommand('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, '--', ...paths])
  shown.clipboardFiles = paths
}

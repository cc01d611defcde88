/** Puts files on the system's clipboard, so that a file manager can paste them. A page's clipboard can't hold files. */
import { pathToFileURL } from 'node:url'
import { feedCommand, runCommand } from './commands'
import { explorerPath } from './desktop'

const MAC_SCRIPT = `ObjC.import('AppKit')
function run(paths) {
  const board = $.NSPasteboard.generalPasteboard
  board.clearContents
  if (!board.writeObjects($(paths.map((path) => $.NSURL.fileURLWithPath(path))))) throw new Error('refused')
}`

/** The list comes as input, since a command line is short, and as base64, since the console's code page may be any. */
const WINDOWS_SCRIPT = [
  '$list = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String([Console]::In.ReadToEnd()))',
  "Set-Clipboard -ErrorAction Stop -LiteralPath $list.Split('|')",
].join('; ')

const URI_LIST = 'text/uri-list'

function putOnWindows(paths: string[]) {
  // No Windows path holds a "|".
  const list = Buffer.from(paths.map(explorerPath).join('|')).toString('base64')
  return feedCommand('powershell', ['-NoProfile', '-STA', '-Command', WINDOWS_SCRIPT], list)
}

/** Needs `wl-copy` or `xclip`, which stay behind and hand the list to whoever pastes. */
async function putOnLinux(paths: string[]) {
  const list = paths.map((path) => `${pathToFileURL(path)}\r\n`).join('')
  const withXclip = () => feedCommand('xclip', ['-selection', 'clipboard', '-t', URI_LIST], list)
  if (process.env.WAYLAND_DISPLAY) await feedCommand('wl-copy', ['--type', URI_LIST], list).catch(withXclip)
  else await withXclip()
}

/** Rejects when the system refuses. It asks the real system: a recorded answer would claim a copy that never was. */
export async function putFilesOnClipboard(paths: string[]) {
  if (process.platform === 'win32') await putOnWindows(paths)
  else if (process.platform === 'linux') await putOnLinux(paths)
  else await runCommand('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, '--', ...paths])
}

/** Finds the installed browser that shows the windows: TOLVANE_BROWSER first, then the usual places. */
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const BROWSER_MISSING =
  'Tolvane shows its windows with Chromium, and none was found. Install Chromium, Chrome or Edge, or set TOLVANE_BROWSER to its program.'

/**
 * Earlier names win over earlier folders, because candidates pairs one name with each folder in
 * PATH before it takes the next name.
 */
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

const MAC_PROGRAMS = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
]

const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
]

export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  // A path that is set but doesn't exist gives undefined, without falling back to the usual
  // places. An empty value counts as unset.
  if (env.TOLVANE_BROWSER) return existsSync(env.TOLVANE_BROWSER) ? env.TOLVANE_BROWSER : undefined
  return candidates(env).find((path) => existsSync(path))
}

function candidates(env: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'darwin') return MAC_PROGRAMS
  if (process.platform === 'win32') {
    // Unset variables are dropped, as join throws on undefined.
    const roots = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter((root) => root !== undefined)
    return roots.flatMap((root) => WINDOWS_PROGRAMS.map((program) => join(root, program)))
  }
  // An empty PATH entry would turn into a bare name, looked up in the working directory.
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  // PATH "/a:/b" gives /a/chromium, /b/chromium, then /a/chromium-browser.
  return NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
}

/** Has the system start this program for links with a scheme of its own, such as "myapp://open" on a web page. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { appPaths } from './app-paths'
import { runCommand } from './commands'
import { desktopEntry } from './desktop-entry'
import { hasDisplay } from './facts'

/** macOS isn't told: it reads the schemes in the application's property list. */
export async function registerScheme(scheme: string) {
  if (process.platform === 'win32') await registerOnWindows(scheme)
  // Without a display nobody clicks on a link.
  if (process.platform === 'linux' && hasDisplay()) await registerOnLinux(scheme)
}

async function registerOnWindows(scheme: string) {
  const key = `HKCU\\Software\\Classes\\${scheme}`
  await runCommand('reg', ['add', key, '/ve', '/d', `URL:${scheme}`, '/f'])
  await runCommand('reg', ['add', key, '/v', 'URL Protocol', '/d', '', '/f'])
  await runCommand('reg', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', `"${appPaths.exePath}"`, '/f'])
}

async function registerOnLinux(scheme: string) {
  const folder = join(process.env.XDG_DATA_HOME || join(os.homedir(), '.local', 'share'), 'applications')
  const name = `tolvane-${scheme}.desktop`
  const file = join(folder, name)
  const type = `x-scheme-handler/${scheme}`
  const entry = desktopEntry('Tolvane', [appPaths.exePath], `MimeType=${type};`, 'NoDisplay=true')
  if (existsSync(file) && readFileSync(file, 'utf8') === entry) return
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, entry)
  await runCommand('xdg-mime', ['default', name, type])
}

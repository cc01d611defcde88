/** Programs that the system starts when the user logs in. */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { runCommand } from './commands'
import { desktopEntry } from './desktop-entry'

/**
 * Lies under the current user's hive, so entries concern this user alone.
 */
const RUN_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run'

export interface LoginItem {
  name: string
  program: string
  args?: string[]
}

/**
 * Switching on again replaces the earlier entry: `/f` overwrites the registry value without a
 * prompt, and elsewhere the file is rewritten.
 */
export async function setLoginItem({ name, program, args = [] }: LoginItem, isOn: boolean) {
  if (process.platform === 'win32') {
    const command = [`"${program}"`, ...args].join(' ')
    const change = isOn ? ['add', RUN_KEY, '/v', name, '/d', command, '/f'] : ['delete', RUN_KEY, '/v', name, '/f']
    await runCommand('reg', change)
    return
  }
  const file = itemFile(name)
  // `force` lets an item that was never on be switched off without an error.
  if (!isOn) return rmSync(file, { force: true })
  // `writeFileSync` creates no folders, and a new account may not have this one yet.
  mkdirSync(join(file, '..'), { recursive: true })
  const command = [program, ...args]
  const item = process.platform === 'darwin' ? launchAgent(name, command) : desktopEntry(name, command)
  // Whoever may write to it chooses what runs at the user's next login.
  writeFileSync(file, item, { mode: 0o644 })
}

/**
 * Looks only for an entry of that name, not at the program it starts. On Windows, any failure of
 * the query counts as no entry.
 */
export async function isLoginItem(name: string): Promise<boolean> {
  if (process.platform !== 'win32') return existsSync(itemFile(name))
  return runCommand('reg', ['query', RUN_KEY, '/v', name]).then(
    () => true,
    () => false,
  )
}

function itemFile(name: string): string {
  if (process.platform === 'darwin') return join(os.homedir(), 'Library', 'LaunchAgents', `com.quor.${name}.plist`)
  // `||` rather than `??`, so that a variable set to nothing also falls back to `.config`.
  const config = process.env.XDG_CONFIG_HOME || join(os.homedir(), '.config')
  return join(config, 'autostart', `${name}.desktop`)
}

function launchAgent(name: string, command: string[]): string {
  // `&` goes first: `a<b` becomes `a&lt;b`, while the other order would give `a&amp;lt;b`.
  const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
  const words = command.map((word) => `<string>${escaped(word)}</string>`).join('')
  return `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict><key>Label</key><string>com.quor.${escaped(name)}</string><key>ProgramArguments</key><array>${words}</array><key>RunAtLoad</key><true/></dict></plist>
`
}

/**
 * The icon in the system's tray. A small program from an optional package shows it, and talks in lines of JSON. Where
 * it can't start, the program goes on without an icon.
 */
import type { ChildProcess } from 'node:child_process'
import { chmod, readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { createInterface } from 'node:readline'
import { app } from './app'
import { startProgram } from './commands'
import { hasDisplay } from './facts'
import { shown, type Tray } from './shown'

const PROGRAMS: Partial<Record<NodeJS.Platform, string>> = {
  win32: 'tray_windows_release.exe',
  darwin: 'tray_darwin_release',
  linux: 'tray_linux_release',
}

let child: ChildProcess | undefined

/** Shows the icon, or replaces it: a running tray program takes no other tooltip on every system. */
export async function setTray(tray: Tray, findProgram = installedProgram) {
  removeTray()
  shown.tray = tray
  try {
    const [program, icon] = await Promise.all([findProgram(), readFile(tray.icon, 'base64')])
    if (shown.tray === tray && !app.isEnding) child = startTray(program, tray, icon)
  } catch (error) {
    logMissing(error)
  }
}

export function removeTray() {
  shown.tray = undefined
  child?.kill()
  child = undefined
}

async function installedProgram(): Promise<string> {
  if (!hasDisplay()) throw new Error('there is no display')
  const program = createRequire(import.meta.url).resolve(`systray2/traybin/${PROGRAMS[process.platform]}`)
  // The package comes without the right to run it. In a folder that can't be changed, the installer has given it.
  await chmod(program, 0o755).catch(() => {})
  return program
}

function startTray(program: string, { tooltip, menu }: Tray, icon: string): ChildProcess {
  const started = startProgram(program, [], { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true })
  const items = menu.map(({ label }, at) => ({ title: label, tooltip: label, enabled: true, __id: at + 1 }))
  const description = { icon, title: '', tooltip, items, isTemplateIcon: process.platform === 'darwin' }
  started.on('error', logMissing)
  started.on('exit', (code, signal) => started.killed || logMissing(`its program ended (${signal ?? code})`))
  // A broken pipe means that the program has ended, which is logged above.
  started.stdin?.on('error', () => {})
  createInterface({ input: started.stdout! }).on('line', (line) => {
    if (!line.startsWith('{')) return
    const { type, __id: id } = JSON.parse(line) as { type: 'ready' | 'clicked'; __id: number }
    if (type === 'ready') started.stdin?.write(`${JSON.stringify(description)}\n`)
    if (type === 'clicked') menu[id - 1]?.click?.()
  })
  return started
}

function logMissing(reason: unknown) {
  globalThis.__log?.info(`[tray] No icon is shown, hidden windows stay in the task bar: ${reason}`)
}

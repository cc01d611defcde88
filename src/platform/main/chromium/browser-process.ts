/** Starts the browser that shows the windows, with a pipe to it. It ends by itself when this process ends. */
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { readlinkSync, unlinkSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { endWithThisProgram } from '../commands'
import { dumpFolder } from '../crash-dumps'
import { hasDisplay } from '../facts'
import { UserError } from '../user-error'
import { DevtoolsPipe } from './devtools-pipe'
import { BROWSER_MISSING, findBrowser } from './find-browser'
import { keepSessionsOffDisk, setPreferences } from './preferences'

export interface BrowserOptions {
  profileFolder: string
  /** What the first window shows until a page is loaded into it. */
  firstPage: string
  width: number
  height: number
  /** Switches of this program's command line that are meant for the browser. */
  switches: string[]
  /** No window is ever shown, whether or not there is a display. */
  isHidden?: boolean
}

export interface Browser {
  child: ChildProcess
  pipe: DevtoolsPipe
  isHeadless: boolean
}

const DISABLED_FEATURES = [
  // Phones and local services are talked to by address.
  'LocalNetworkAccessChecks',
  // A process kept ready for the next site: it slows down the start, and our own pages all share one site.
  'SpareRendererForSitePerProcess',
  'Translate',
  'MediaRouter',
].join()

const FLAGS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-extensions',
  '--disable-quic',
  '--password-store=basic',
  // A page that goes on growing ends before it takes the whole computer's memory. In MB.
  '--js-flags=--max-old-space-size=2048',
  // Hidden windows keep phones connected: their timers must stay on time.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  `--disable-features=${DISABLED_FEATURES}`,
]

const END_LIMIT_MS = 2000

export function startBrowser(options: BrowserOptions): Browser {
  const { profileFolder, firstPage, width, height, switches, isHidden } = options
  const program = findBrowser()
  if (!program) throw new UserError(BROWSER_MISSING, 'browser-missing')
  removeStrangeLock(profileFolder)
  setPreferences(profileFolder)
  keepSessionsOffDisk(profileFolder)
  const isHeadless = isHidden || !hasDisplay()
  const flags = [...FLAGS, `--user-data-dir=${profileFolder}`, `--window-size=${width},${height}`, ...switches]
  if (isHeadless) flags.push('--headless=new', '--screen-info={1440x900}')
  // Chromium refuses its sandbox to the superuser only; the second flag keeps its warning out of the window.
  if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type')
  const child = spawn(program, [...flags, `--app=${firstPage}`], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env: { ...process.env, ...utf8Locale(), BREAKPAD_DUMP_LOCATION: dumpFolder() },
  })
  const pipe = new DevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const browser = { child, pipe, isHeadless }
  endWithThisProgram(child, { mark: profileFolder, end: () => endBrowser(browser) })
  return browser
}

/**
 * On Linux the browser hangs when its profile's path has letters that the locale lacks, or when the locale isn't
 * installed. This one always is. The language stays the user's own.
 */
function utf8Locale() {
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env
  return { LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG }
}

/** Lets the browser save its state and exit. A hung browser is killed. */
export async function endBrowser({ child, pipe }: Browser) {
  if (child.exitCode !== null || child.signalCode !== null) return
  const ended = once(child, 'exit').catch(() => {})
  pipe.browser.send('Browser.close').catch(() => {})
  const limit = setTimeout(() => child.kill('SIGKILL'), END_LIMIT_MS)
  await ended
  clearTimeout(limit)
}

/**
 * A browser that was killed leaves its lock, and the next one takes it over. But when the computer has got another name
 * since then, it believes that another computer uses the folder, and refuses to start for good.
 */
function removeStrangeLock(profileFolder: string) {
  const lock = join(profileFolder, 'SingletonLock')
  try {
    if (!readlinkSync(lock).startsWith(`${os.hostname()}-`)) unlinkSync(lock)
  } catch {
    // There is no such file.
  }
}

/** Starts a second browser in a temporary folder, which is removed when the browser ends. */
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { app } from '../app'
import { APP_NAME, appPaths } from '../app-paths'
import { temporaryPath } from '../temporary-paths'
import { endBrowser, startBrowser, type Browser, type BrowserOptions } from './browser-process'

/** A killed browser's child processes run on for a moment, and recreate its folder. */
const CHILDREN_MS = 1000

/** Where the browser keeps the caches of profiles in the user's settings folder. On Windows they lie in the profile. */
const systemCache = () =>
  process.platform === 'darwin'
    ? join(appPaths.home, 'Library', 'Caches')
    : process.env.XDG_CACHE_HOME || join(appPaths.home, '.cache')

export interface TemporaryBrowser {
  browser: Browser
  /** A folder for the files that the browser is to show. */
  folder: string
  close(): Promise<void>
}

export function startTemporaryBrowser(options: Omit<BrowserOptions, 'profileFolder' | 'switches'>): TemporaryBrowser {
  if (app.isEnding) throw new Error('The program ends')
  const { path: folder, remove: close } = temporaryPath(appPaths.userData, async () => {
    await endBrowser(browser)
    if (browser.child.signalCode) await wait(CHILDREN_MS)
    await rm(join(systemCache(), APP_NAME, basename(folder)), { recursive: true, force: true })
  })
  const browser = startBrowser({ ...options, profileFolder: join(folder, 'browser'), switches: [] })
  return { browser, folder, close }
}

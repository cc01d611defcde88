/** Starts a browser beside the one with the program's windows, in a folder that goes with it. */
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { app } from '../app'
import { appPaths } from '../app-paths'
import { temporaryPath } from '../temporary-paths'
import { endBrowser, startBrowser, type Browser, type BrowserOptions } from './browser-process'

/** The other processes of a browser that was killed go on for a moment, and make its folder anew. */
const CHILDREN_MS = 1000

export interface TemporaryBrowser {
  browser: Browser
  /** For what the browser is to show. */
  folder: string
  close(): Promise<void>
}

export function startTemporaryBrowser(options: Omit<BrowserOptions, 'profileFolder' | 'switches'>): TemporaryBrowser {
  if (app.isEnding) throw new Error('The program ends')
  const { path: folder, remove: close } = temporaryPath(appPaths.userData, async () => {
    await endBrowser(browser)
    if (browser.child.signalCode) await wait(CHILDREN_MS)
  })
  const browser = startBrowser({ ...options, profileFolder: join(folder, 'browser'), switches: [] })
  return { browser, folder, close }
}

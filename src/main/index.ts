/**
 * The main process's entry. It does first what takes longest, the start of the browser, and loads everything else
 * while that is under way: whatever this file imports delays every start.
 */
import { dirname, join } from 'node:path'
import { appPaths, installedIn } from '@/platform/main/app-paths'
import { startBrowser } from '@/platform/main/chromium/browser-process'
import { WARM_UP_ADDRESS } from '@/platform/main/chromium/warm-up'
import { prepareDataFolder } from '@/platform/main/data-folder'
import { hasDisplay } from '@/platform/main/facts'
import { becomeFirstInstance } from '@/platform/main/single-instance'
import { readSwitches } from './start/command-line'
import { CONTENT_SIZE } from './windows/sizes'

const args = process.argv.slice(2)

interface Program {
  /** False when the second start is to take this instance's place. */
  onSecondStart(given: string[]): Promise<boolean>
}

/** Second starts that arrive before this instance is ready wait for it. */
const program = Promise.withResolvers<Program>()
const onSecondStart = async (given: string[]) => (await program.promise).onSecondStart(given)

async function main() {
  installedIn(dirname(import.meta.dirname))
  for (const folder of [appPaths.userData, appPaths.sharedData]) prepareDataFolder(folder)
  const isFirst = await becomeFirstInstance(appPaths.userData, args, onSecondStart)
  const switches = readSwitches(args)
  const hasWork = isFirst && !switches.pendingintentid
  const browser = hasWork && startBrowserEarly()
  if (!isFirst) console.log('Tolvane is already running, and has been told of this start.')
  const { leave, run } = await import('./start/run')
  if (!browser) return leave(isFirst ? `call App pendingIntentId:${switches.pendingintentid}` : `App exist:${isFirst}`)
  program.resolve(await run(browser, switches))
}

function startBrowserEarly() {
  return startBrowser({
    // The window is white and has an address for its title at first. It gets its size when it has a page to show.
    ...(hasDisplay() ? { width: 1, height: 1 } : CONTENT_SIZE),
    profileFolder: join(appPaths.userData, 'browser'),
    firstPage: WARM_UP_ADDRESS,
    switches: args.filter((arg) => arg.startsWith('--remote-debugging-port=')),
  })
}

main().catch(async (error: Error) => {
  console.error(error.message)
  globalThis.__log?.error('start failed: ', error)
  const { app } = await import('@/platform/main/app')
  // Exiting this way also ends the helper programs that have been started.
  const end = () => app.exit(1)
  // The user may have removed the cause, and starts the program again while the message is still there.
  program.resolve({ onSecondStart: end })
  const { tellFailedStart } = await import('./start/failed-start')
  await tellFailedStart(error)
  await end()
})

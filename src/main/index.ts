/**
 * The main process's entry. It does first what takes longest, the start of the browser, and loads everything else
 * while that is under way.
 */
import { dirname, join } from 'node:path'
import { useStorageBackend } from '@/base/common/storage'
import { flushLogs, flushLogsSync, initMainLog } from '@/base/main/logger'
import { openStoreFile, shareStore } from '@/base/main/store-file'
import { app } from '@/platform/main/app'
import { appPaths, installedIn } from '@/platform/main/app-paths'
import { onListenerFailure } from '@/platform/main/channels'
import { startShell } from '@/platform/main/chromium/shell'
import { isMac } from '@/platform/main/facts'
import { becomeFirstInstance } from '@/platform/main/single-instance'
import { answerTests } from '@/platform/main/test-link'
import { ownSecrets } from '@/platform/main/user-key'
import loadingPage from '../../static/html/load.html?raw'
import { createGlobals } from './globals'
import { readSwitches, type StartSwitches } from './start/command-line'
import { CONTENT_SIZE } from './windows/constants'

const launchedAt = Date.now() - Math.round(process.uptime() * 1000)
const args = process.argv.slice(2)

/** Ends a start that has nothing more to do; its last log lines are written first. */
function leave(message: string, code = 0): never {
  __log.info(message)
  flushLogsSync()
  process.exit(code)
}

function openStore() {
  const store = openStoreFile(join(appPaths.userData, 'store.json'), { keys: ['userInfo'], ...ownSecrets })
  useStorageBackend(store)
  shareStore(store)
  app.beforeEnd(() => store.flush())
  process.on('exit', () => store.flushSync())
}

function logEverything() {
  createGlobals(launchedAt)
  globalThis.__log = initMainLog()
  globalThis.__encryptLog = initMainLog({ encrypt: true })
  __log.info(`exe目录: ${appPaths.exeDir}`)
  onListenerFailure((channel, error) => __log.error(`${channel}: `, error))
  process.on('uncaughtException', (error) => __log.error('[main-process]uncaughtException', error))
  process.on('unhandledRejection', (error) => __log.error('[main-process]unhandledRejection', error))
  app.beforeEnd(flushLogs)
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => app.stop())
}

/** Starts that come before this one is ready wait for it. */
let onSecondStart: (given: string[]) => void = (given) => earlyStarts.push(given)
const earlyStarts: string[][] = []

async function startWindows(switches: StartSwitches) {
  const starting = startShell({
    ...CONTENT_SIZE,
    profileFolder: join(appPaths.userData, 'browser'),
    pagesFolder: join(appPaths.exeDir, 'pages'),
    firstPage: `data:text/html;charset=utf-8,${encodeURIComponent(loadingPage)}`,
    switches: args.filter((arg) => arg.startsWith('--remote-debugging-port=')),
    onEnd(code) {
      if (code) {
        __log.error(`The browser has ended with code ${code}`)
        console.error('The browser that shows the windows of Tolvane has ended unexpectedly, and Tolvane ends with it.')
      }
      app.windowsAllClosed()
    },
  })
  const [shell, start] = await Promise.all([starting, import('./start/init')])
  app.useShellEnd(() => shell.end())
  if (shell.isHeadless) console.log('There is no display: Tolvane runs without visible windows.')
  start.init(switches)
  onSecondStart = start.onSecondStart
  for (const given of earlyStarts.splice(0)) onSecondStart(given)
  await start.onReady()
}

async function main() {
  if (isMac()) process.umask(0)
  installedIn(dirname(import.meta.dirname))
  const isFirst = await becomeFirstInstance(appPaths.userData, args, (given) => onSecondStart(given))
  logEverything()
  if (!isFirst) leave(`App exist:${isFirst}`)
  const switches = readSwitches(args)
  if (switches.pendingintentid) leave(`call App pendingIntentId:${switches.pendingintentid}`)
  openStore()
  answerTests()
  await startWindows(switches)
}

main().catch((error: NodeJS.ErrnoException) => {
  const isFolder = ['EACCES', 'EPERM', 'EROFS', 'ENOSPC', 'ENOTDIR', 'EEXIST'].includes(error.code ?? '')
  console.error(
    isFolder ? `Tolvane can't write to its data folder ${appPaths.userData} (${error.code}).` : error.message,
  )
  globalThis.__log?.error('start failed: ', error)
  flushLogsSync()
  process.exit(1)
})

/**
 * The program's file loggers. The main process writes its own and, for the pages, theirs: pages hand over their lines
 * through a channel. Each logger may have an encrypted twin that shares its files.
 */
import { join } from 'node:path'
import { appPaths } from '@/platform/main/app-paths'
import { on } from '@/platform/main/channels'
import { isWindows } from '@/platform/main/facts'
import { AES } from '../common/cipher'
import { messageText, type Logger, type PageLogLine } from '../common/log'
import { localTime, RotatingFile } from './rotating-file'

export interface LoggerOptions {
  /** Names the log folder, and labels each line. */
  name: string
  /** The base name of the files; `name` by default. */
  filename?: string
  logDir?: string
  encrypt?: boolean
}

declare global {
  /** The encrypted twin of the main process's logger. */
  var __encryptLog: Logger
}

export const logRoot = () => join(appPaths.userData, 'log')

// Loggers with one name share one file, so that their lines stay in order.
const files = new Map<string, RotatingFile>()

function fileOf(folder: string, stem: string): RotatingFile {
  const key = join(folder, stem)
  const file = files.get(key) ?? new RotatingFile({ folder, stem })
  files.set(key, file)
  return file
}

export function createLogger({ name, filename = name, logDir, encrypt = false }: LoggerOptions): Logger {
  const file = fileOf(join(logDir ?? join(logRoot(), 'framework_log'), name), filename)
  const write = (level: string, message: unknown, values: unknown[]) => {
    const text = messageText(message, values)
    // One entry is one line, whatever a command has printed or a phone calls itself.
    const label = encrypt ? `[T][${name}][${AES.Encrypt(text)}]` : `[${name}]${text.replace(/[\r\n]+/g, ' ')}`
    file.append(`${localTime(new Date())}:[${level}]${label}`)
  }
  return {
    info: (message, ...values) => write('INFO', message, values),
    error: (message, ...values) => write('ERROR', message, values),
  }
}

const folderOfThisSystem = () => (isWindows() ? undefined : logRoot())

export const initMainLog = ({ encrypt = false } = {}): Logger =>
  createLogger({ name: 'main', logDir: folderOfThisSystem(), encrypt })

/** Writes what the pages log. */
export function writePageLogs() {
  const loggers = new Map<string, Logger>()
  on('pageLog', (_sender, lines: PageLogLine[]) => {
    for (const { name, encrypt, level, message } of lines) {
      // The name becomes a folder, so only the two known page names are accepted.
      const known = name === 'welcome' ? 'welcome' : 'render'
      const key = `${known} ${encrypt}`
      const logger = loggers.get(key) ?? createLogger({ name: known, logDir: folderOfThisSystem(), encrypt })
      loggers.set(key, logger)
      // The message is already formatted: a "%" in it is no placeholder.
      logger[level === 'error' ? 'error' : 'info']('%s', message)
    }
  })
}

export async function flushLogs() {
  await Promise.all([...files.values()].map((file) => file.flush()))
}

export function flushLogsSync() {
  for (const file of files.values()) file.flushSync()
}

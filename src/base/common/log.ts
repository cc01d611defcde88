/** The log call of code that runs in either process. The main process logs through `__log`, a page through `_log`. */
export interface Logger {
  info(message: unknown, ...values: unknown[]): void
  error(message: unknown, ...values: unknown[]): void
}

declare global {
  /** The main process's logger. */
  var __log: Logger
  /** A window page's logger. */
  var _log: Logger
}

/** A log line that a page sends to the main process to be written. */
export interface PageLogLine {
  name: string
  encrypt: boolean
  level: 'info' | 'error'
  message: string
}

declare module '@/platform/common/channels' {
  interface ToMain {
    pageLog: (lines: PageLogLine[]) => void
  }
}

export function commonLog(message: unknown, level: 'info' | 'error' = 'info') {
  const logger = globalThis.__log ?? globalThis._log
  logger?.[level](message)
}

/** A logger that writes nothing, for the web build and for tests. */
export function fakeLogByWeb(): Logger & Record<'warn' | 'debug' | 'log', () => void> {
  const nothing = () => {}
  return { info: nothing, error: nothing, warn: nothing, debug: nothing, log: nothing }
}

/**
 * The text of one log line's message. Further values fill the message's `%s` places in order; of those left over only
 * errors are written.
 */
export function messageText(message: unknown, values: unknown[]): string {
  const rest = [...values]
  const text = plain(message).replace(/%[sdijoOf%]/g, (place) => {
    if (place === '%%') return '%'
    return rest.length ? plain(rest.shift()) : place
  })
  const errors = rest.filter((value) => value instanceof Error).map((error) => ` ${error.message}`)
  return text + errors.join('')
}

function plain(value: unknown): string {
  if (value instanceof Error) return value.message
  if (typeof value === 'object' && value !== null) return JSON.stringify(value)
  return String(value)
}

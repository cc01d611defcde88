/** Small tools of the notes code: names for attachments, conversions, downloads, and a console logger. */
import { randomUuid } from '@/base/common/random-words'
import { adownload } from '@/data/files/conversions'
import dayjs from 'dayjs'
import xss from 'xss'

/** `IMG_20240305_14070905_guid(…).png`; the milliseconds have two digits at least. */
export function generateFileName(prefix: string, guid: string, sourceName = ''): string {
  const now = dayjs()
  const time = now.format('YYYYMMDD_HHmmss') + String(now.millisecond()).padStart(2, '0')
  return `${prefix}_${time}_guid(${guid}).${sourceName.split('.').at(-1)}`
}

/** @public */
export const generateUuid = (): string => randomUuid()

/** @public */
export const ensureToString = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
/** @public */
export const ensureToParsed = (value: unknown): unknown => (typeof value === 'string' ? JSON.parse(value) : value)

/** A plain copy of a reactive value. @public */
export const deactive = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/** What isn't JSON gives the fallback, or without one the string itself. */
export function safeJsonParse(
  text: string,
  options: { errorFallback?: unknown; isErrorThrow?: boolean } = {},
): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    if (options.isErrorThrow) throw error
    return options.errorFallback === undefined ? text : options.errorFallback
  }
}

/** @public */
export const str2ArrayBuffer = (text: string) => new TextEncoder().encode(text)

/** A web address with its markup escaped; "" for anything else. */
export function xssFilter(text: string): string {
  const filtered = xss(text)
  return /^https?:\/\/\S[^\s.]*\.\S+$/.test(filtered) ? filtered : ''
}

/** @public */
export function fileDownload(url: string, fileName: string) {
  if (url) adownload(url, fileName)
}

/** @public */
export function getBrowserType(): string {
  const agent = navigator.userAgent.toLowerCase()
  if (agent.includes('msie')) return 'ie'
  return ['firefox', 'chrome', 'opera', 'safari'].find((name) => agent.includes(name)) ?? ''
}

declare global {
  /** Set it in the developer tools to see what the loggers of `configLog` print. */
  var info_module_is_dev: boolean | undefined
}

interface LogOptions {
  prefix?: string
  includeTime?: boolean
  logColor?: string
  infoColor?: string
}

export function configLog({ prefix = 'info', includeTime = false, logColor, infoColor }: LogOptions = {}) {
  globalThis.info_module_is_dev = false
  const isOn = (): boolean => Boolean(globalThis.info_module_is_dev && logger.debug)
  const label = (level: string, color?: string) => [
    `%c[${prefix}]${includeTime ? new Date().toISOString() : ''} ${level}:`,
    color ? `color: ${color}` : '',
  ]
  const { warn, error, group, groupCollapsed, groupEnd } = console
  const logger = {
    debug: true,
    warn,
    error,
    group,
    groupCollapsed,
    groupEnd,
    log(...values: unknown[]) {
      if (isOn()) console.log(...label('LOG', logColor), ...values)
    },
    info(...values: unknown[]) {
      if (isOn()) console.info(...label('INFO', infoColor), ...values)
    },
    groupLog(heading: unknown, ...values: unknown[]) {
      if (!isOn()) return
      groupCollapsed(heading)
      console.log(...values)
      groupEnd()
    },
  }
  return logger
}

/** Log lines of the connection code, each marked with where it comes from. */
import { commonLog } from '@/base/common/log'
import { withoutKeys } from '@/base/common/without-keys'

/** Longer messages are cut off: a phone may send frames of several megabytes. */
const LONGEST = 2000

/** `logFrom('MobileDevice', 'sendMessage')` writes lines that begin with "[ConnectionModule][MobileDevice][sendMessage] ". */
export function logFrom(...tags: string[]) {
  const prefix = `${['ConnectionModule', ...tags].map((tag) => `[${tag}]`).join('')} `
  return (message: string) => {
    const isLong = message.length > LONGEST
    const text = isLong ? `${message.slice(0, LONGEST)}... (${message.length})` : message
    commonLog(prefix + withoutKeys(text))
  }
}

/** One line of figures, in the form that log readers look for. */
export function statisticalLog(first: unknown, second: unknown, third: unknown) {
  commonLog(`$$[Statistical][${first}][${second}][${third}]$$`)
}

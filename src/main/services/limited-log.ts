/**
 * Log lines about what other programs do. They can come in floods, and would soon push all older lines out of the
 * rotating log: after the first megabytes of a flood, only as much is written as leaves the log its last days.
 */
import { commonLog } from '@/base/common/log'

/** In characters, as all limits here: what may be written at once, and what comes back to that with every second. */
const RESERVE = 5_000_000
const PER_SECOND = 500
const MAX_LINE = 10_000

export function limitedLog(reserve = RESERVE) {
  let left = reserve
  let lastLine = Date.now()
  let leftOut = 0
  return (text: string) => {
    const now = Date.now()
    left = Math.min(reserve, left + ((now - lastLine) / 1000) * PER_SECOND)
    lastLine = now
    const line = text.slice(0, MAX_LINE)
    if (line.length > left) return void leftOut++
    left -= line.length
    if (leftOut) commonLog(`${leftOut} lines are left out here: too many came`)
    leftOut = 0
    commonLog(line)
  }
}

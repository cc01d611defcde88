/**
 * Log lines about what other programs do. They can come in floods, and would soon push all older lines out of the
 * rotating log: after the first megabytes of a flood, only as much is written as leaves the log its last days.
 */
import { commonLog } from '../common/log'
import { allowance } from './allowance'

/** In characters. */
const AT_ONCE = 5_000_000
const PER_SECOND = 500
const MAX_LINE = 10_000

export function limitedLog(atOnce = AT_ONCE) {
  const isAllowed = allowance(atOnce, PER_SECOND)
  let leftOut = 0
  return (text: string) => {
    const line = text.slice(0, MAX_LINE)
    if (!isAllowed(line.length)) return void leftOut++
    if (leftOut) commonLog(`${leftOut} lines are left out here: too many came`)
    leftOut = 0
    commonLog(line)
  }
}

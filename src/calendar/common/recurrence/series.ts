/** What the four kinds of repetition share: the series to expand, and where it stops. */
import type { Rule } from './rule.ts'

/** 2100-01-01 00:00 at UTC+8. No series runs past it, whatever its rule asks for. */
export const HORIZON = 4_102_416_000_000
/** Every day of two centuries. Only a start far in the past gets this far before the horizon. */
const MAX_OCCURRENCES = 73_050

export interface Series {
  start: number
  rule: Rule
  /** The earlier of the rule's `UNTIL` and the caller's upper bound. Undefined when the rule has a `COUNT`. */
  end?: number
  /** The caller's lower bound. It counts only together with `end`. */
  from?: number
}

/** Takes from ascending starts, which may be endless, until the count, the end or the horizon is reached. */
export function collect(series: Series, starts: Iterable<number>, { count = Infinity, end = Infinity } = {}): number[] {
  const limit = Math.min(series.rule.COUNT ?? (series.end === undefined ? count : Infinity), MAX_OCCURRENCES)
  const ownEnd = series.end ?? (series.rule.COUNT ? Infinity : end)
  const last = Math.min(ownEnd, Math.max(HORIZON - 1, series.start))
  const taken: number[] = []
  for (const start of starts) {
    // Written so that a date too large for `Date`, which is NaN, ends the series too.
    if (!(start <= last) || taken.push(start) >= limit) break
  }
  return taken
}

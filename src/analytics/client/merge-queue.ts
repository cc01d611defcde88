/** `MergeQueue`: sends waiting records in few requests, and tells the client's owner what became of them. */
import { INTERNAL_KEYS, MAX_EVENT_BYTES, ORDINARY_EVENT } from '../common/service-contract'
import { log } from './log'
import { estimateSize, splitMergeable } from './merging'
import { FROM_BATCH, type Fields, type MergedReport, type ReportRecord } from './records'
import { isConsentWithdrawn, state } from './state'
import { hasSendBeacon, request } from './transport/request'

export const REAL_TIME = '0'
const DELAYED = '1'

const DEFAULT_THROTTLE_MS = 250
/** A shorter delay isn't worth a timer. */
const THROTTLED_ABOVE_MS = 120
const RETRY_STEP_MS = 500
const LONGEST_RETRY_MS = 10_000

class MergeQueue {
  private readonly kind: string
  private pending: ReportRecord[] = []
  private inFlight = 0
  /** Send cycles that failed in a row. */
  private failures = 0
  private retryTimer?: ReturnType<typeof setTimeout>
  private throttleTimer?: ReturnType<typeof setTimeout>
  private lastFlushTime = -Infinity
  private address?: string

  constructor(kind: string) {
    this.kind = kind
  }

  send(records: ReportRecord | ReportRecord[]) {
    this.pending = this.pending.concat(records)
    this.run()
  }

  run() {
    if (!this.pending.length) return
    if (state.isSendImmediately) return void this.sendCycle()
    const useThrottle = Number(state.throttleDelay) > THROTTLED_ABOVE_MS || hasSendBeacon
    if (useThrottle && (this.failures > 0 || estimateSize(this.pending) < MAX_EVENT_BYTES)) this.throttledFlush()
    else this.flush()
  }

  private throttledFlush() {
    const delay = state.throttleDelay ?? DEFAULT_THROTTLE_MS
    const calledAt = Date.now()
    const flush = () => {
      this.lastFlushTime = calledAt
      this.flush()
    }
    clearTimeout(this.throttleTimer)
    if (calledAt - this.lastFlushTime >= delay) flush()
    else this.throttleTimer = setTimeout(flush, delay)
  }

  /** One request at a time: the end of an open one runs the queue again. */
  private flush() {
    if (!this.inFlight) void this.sendCycle()
  }

  private async sendCycle() {
    if (isConsentWithdrawn()) this.pending = this.pending.filter((record) => record[FROM_BATCH])
    const { merged, rest } = splitMergeable(this.pending)
    const [base] = merged
    if (!base) return
    this.pending = rest
    const report = { ...base, tr: String(Date.now()), evts: merged.map(({ evts }) => evts) }

    this.inFlight++
    const outcome = await request.report((this.address ??= this.makeAddress()), 'post', report)
    this.inFlight--

    // The transport dropped a report that it couldn't encrypt.
    if (!outcome) return this.run()
    const isOrdinary = base.evts.type === ORDINARY_EVENT
    this.failures = outcome.isOk ? 0 : this.failures + 1
    if (outcome.isOk) {
      this.run()
      if (isOrdinary) tellOwner(() => state.onReportSuccess?.(cleanCopy(report)))
    } else if (isOrdinary && state.onReportError) {
      tellOwner(() => state.onReportError?.(cleanCopy(report), outcome.reason))
      this.run()
    } else this.retryLater(merged)
  }

  private retryLater(records: ReportRecord[]) {
    this.pending.push(...records)
    clearTimeout(this.retryTimer)
    this.retryTimer = setTimeout(() => this.run(), Math.min(RETRY_STEP_MS * this.failures, LONGEST_RETRY_MS))
  }

  private makeAddress() {
    const { paths, mid } = state.cfg.remote
    return `${this.kind === REAL_TIME ? state.origins.realUrl : state.origins.delayUrl}${paths.reportPath}?mid=${mid}`
  }
}

/** A callback that throws doesn't stop the queue. */
function tellOwner(call: () => void) {
  try {
    call()
  } catch (error) {
    log.error(error)
  }
}

function cleanCopy(report: MergedReport): MergedReport {
  const isShown = ([name, value]: [string, unknown]) => !INTERNAL_KEYS.includes(name) && value !== undefined
  const clean = (fields: Fields) => Object.fromEntries(Object.entries(fields).filter(isShown))
  return { ...clean(report), evts: report.evts.map(clean) } as MergedReport
}

export const realtimeQueue = new MergeQueue(REAL_TIME)
export const delayedQueue = new MergeQueue(DELAYED)

/** Counts the parameters that were dropped because the configuration doesn't list them, and reports the counts. */
import {
  MAX_EVENT_BYTES,
  PT_SINGLE,
  UNCONFIGURED_PARAMS_CODE,
  UNCONFIGURED_PARAMS_EVENT,
} from '../common/service-contract'
import type { EventRequest } from './records'
import { state } from './state'
import { byteSize } from './transport/bytes'

const REPORT_EVERY_MS = 43_200_000

interface DroppedParam {
  eventId: string
  param: string
}

const keyOf = ({ eventId, param }: DroppedParam) => `${eventId}&${param}`
const firstCount = ({ eventId, param }: DroppedParam) => ({ c: 1, p: param, ei: eventId, v: state.cfg.remote.mvc })

export class UnconfiguredParams {
  private readonly counts = new Map<string, ReturnType<typeof firstCount>>()
  private readonly enter: (event: EventRequest) => void

  constructor(enter: (event: EventRequest) => void) {
    this.enter = enter
    setInterval(() => this.send(), REPORT_EVERY_MS)
  }

  addUndefinedParams(dropped: DroppedParam[]) {
    const growthBy = (each: DroppedParam) =>
      this.counts.has(keyOf(each)) ? 1 : byteSize(JSON.stringify(firstCount(each))) - 1
    const growth = dropped.reduce((sum, each) => sum + growthBy(each), 0)
    if (byteSize(this.params()) + growth > MAX_EVENT_BYTES) this.send()
    for (const each of dropped) {
      const known = this.counts.get(keyOf(each))
      if (known) known.c++
      else this.counts.set(keyOf(each), firstCount(each))
    }
  }

  send() {
    if (!this.counts.size) return
    const params = this.params()
    this.counts.clear()
    const eventId = `${state.cfg.remote.mid}|${UNCONFIGURED_PARAMS_CODE}`
    this.enter({ eventId, params, pt: PT_SINGLE, type: UNCONFIGURED_PARAMS_EVENT })
  }

  private params() {
    return { lsp: JSON.stringify([...this.counts.values()]), d: JSON.stringify({ t: Date.now() }) }
  }
}

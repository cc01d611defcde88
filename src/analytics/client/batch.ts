/** `batchReport`: events that were stored earlier, each with its own time and the module fields of its item. */
import {
  BATCH_EVENT_REQUIRED,
  BATCH_ITEM_REQUIRED,
  ORDINARY_EVENT,
  PT_SINGLE,
  PT_TRACE,
} from '../common/service-contract'
import { checksOf } from './argument-checks'
import { commonSend } from './entry'
import { log } from './log'
import type { BatchEvent, BatchItem } from './records'

const MAX_ITEMS = 200

export function batchReport(items: BatchItem[]) {
  if (!Array.isArray(items)) return log.warn('batchReport调用错误')
  // Nothing of an oversized call is taken, whereas a bad item or event further down is skipped
  // alone.
  if (items.length > MAX_ITEMS) return log.warn(`batchReport调用超过${MAX_ITEMS}`)
  for (const [itemAt, item] of items.entries()) {
    // Positions in the log count from 1: "batchReport|2-3" is the third event of the second item.
    const scope = `batchReport|${itemAt + 1}`
    const check = checksOf(scope, item)
    if (!check.required(...BATCH_ITEM_REQUIRED) || !check.typed('evts', 'array')) continue
    for (const [eventAt, event] of item.evts.entries()) {
      if (!isSound(`${scope}-${eventAt + 1}`, event)) continue
      const { eid: eventId, prm, pt, alwaysReport } = event
      // The item's list gives way to this one event. The field also marks the event as a stored
      // one: it skips the consent check, gets no common parameters, and must match the client's cm
      // and mid.
      const _reportInfo = { ...item, evts: event }
      commonSend({ eventId, params: JSON.parse(prm), pt, alwaysReport, type: ORDINARY_EVENT, _reportInfo })
    }
  }
}

function isSound(scope: string, event: BatchEvent): boolean {
  // The checks stop at the first that fails. prm has to parse here because the caller parses it
  // again without a catch.
  const { required, typed } = checksOf(scope, event)
  return (
    required(...BATCH_EVENT_REQUIRED) &&
    typed('pt', 'string', (pt: string) => [PT_SINGLE, PT_TRACE].includes(pt)) &&
    typed('prm', 'string', parses) &&
    typed('alwaysReport', 'boolean')
  )
}

function parses(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch (error) {
    log.error(error)
    return false
  }
}

/** Which records can share one request. */
import { MAX_EVENT_BYTES } from '../common/service-contract'
import type { ReportRecord } from './records'
import { eventConfigOf } from './state'
import { byteSize } from './transport/bytes'
import { hasPulsa } from './transport/host-packer'

/** The first record always goes, and with it those that match it and still fit. Both lists keep their order. */
export function splitMergeable([base, ...later]: ReportRecord[]): { merged: ReportRecord[]; rest: ReportRecord[] } {
  if (!base) return { merged: [], rest: [] }
  const merged = [base]
  const rest: ReportRecord[] = []
  let size = byteSize(base)
  for (const record of later) {
    const sizeWithComma = byteSize(record.evts) + 1
    if (size + sizeWithComma <= MAX_EVENT_BYTES && matches(record, base)) {
      merged.push(record)
      size += sizeWithComma
    } else rest.push(record)
  }
  return { merged, rest }
}

/** The size of all records in one request, which carries their common fields once. */
export function estimateSize(records: ReportRecord[]): number {
  return byteSize(records) - (records.length - 1) * byteSize({ ...records[0], evts: undefined })
}

function matches(record: ReportRecord, base: ReportRecord): boolean {
  if (hasPulsa && packerArguments(record) !== packerArguments(base)) return false
  const names = Object.keys(record)
  return (
    record.evts.type === base.evts.type &&
    names.length === Object.keys(base).length &&
    names.every((name) => name === 'evts' || record[name] === base[name])
  )
}

const packerArguments = ({ evts }: ReportRecord) => JSON.stringify(eventConfigOf(evts.eid)?.eventArgs)

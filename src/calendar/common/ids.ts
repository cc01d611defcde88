/** The ids that tie a `Sync` row to its calendar or event, and that name a record before the cloud does. */
import type { RecordId, RecordKind } from './records.ts'

let lastTime = 0

/** "1700000000000_pc_event". Replies are matched by this id, so two made in one millisecond get different times. */
export function localIdFormat(source: 'pc' | 'web', kind: RecordKind): string {
  lastTime = Math.max(Date.now(), lastTime + 1)
  return `${lastTime}_${source}_${kind}`
}

/** The record has only the id of `localIdFormat`: the database or the cloud hasn't stored it yet. */
export const isLocalId = (id: RecordId | undefined) => /web|pc/.test(String(id))

/** "12_event" */
export const tableIdFormat = (id: RecordId, kind: RecordKind) => `${id}_${kind}`

/** The row id in a table id. */
export const tableIdTransfer = (tableId?: string) => (tableId ? parseInt(tableId, 10) : undefined)

/** The rows of the transfer records' list, and which of them are drawn at a scroll position. */
import type { FileTransferRecord } from '@/state/common-state'

/** The height of one row, and that of the list's visible part, in px. */
export const itemSize = 60
export const containerHeight = 374
/** Records this close to a header's time stand under that header. */
const GROUP_MS = 300_000
const COMPUTER = 'pc'

export enum TransferStatus {
  DONE = 0,
  FAILED = 1,
  MISSING = 2,
}

export type Tab = 'receive' | 'send'
export type Row = { isShowTime: true; isFirst: boolean; ts: number } | { isShowTime: false; record: FileTransferRecord }

/** Newest first, with a time header before each group. */
export function rowsOf(records: readonly FileTransferRecord[], tab: Tab): Row[] {
  const listed = records.filter(({ from, to }) => (tab === 'receive' ? to : from) === COMPUTER)
  const rows: Row[] = []
  let anchor = Infinity
  for (const record of listed.sort((a, b) => b.ts - a.ts)) {
    if (anchor - record.ts > GROUP_MS) {
      anchor = record.ts
      rows.push({ isShowTime: true, isFirst: !rows.length, ts: anchor })
    }
    rows.push({ isShowTime: false, record })
  }
  return rows
}

/** The list may have shrunk since it was scrolled. */
export function drawnRange(scrollTop: number, rowCount: number) {
  const top = Math.max(Math.min(scrollTop, rowCount * itemSize - containerHeight), 0)
  const start = Math.floor(top / itemSize)
  return { start, end: Math.ceil((top + containerHeight) / itemSize), startOffset: start * itemSize }
}

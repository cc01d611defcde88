/** `docHistory`: what Ctrl+Z and Ctrl+Y can replay. An entry is the request that reverses an operation. */
import type { DeleteRequest, RecoverRequest, RenameRequest, Replay } from './events'

const MAX_ENTRIES = 10

export type HistoryEntry =
  | { action: 'rename_confirm'; data: RenameRequest }
  | { action: 'recover'; data: RecoverRequest }
  | { action: 'delete_confirm'; data: DeleteRequest }

function historyStack() {
  let entries: HistoryEntry[] = []
  return {
    // The entry is copied one level deep, and only the last ten stay: an eleventh push drops the
    // oldest.
    push: (entry: HistoryEntry) => void (entries = [...entries, { ...entry }].slice(-MAX_ENTRIES)),
    pop: () => entries.pop(),
    length: () => entries.length,
    clear: () => void (entries = []),
  }
}

export const docHistory = {
  undo: historyStack(),
  redo: historyStack(),
  clear() {
    docHistory.undo.clear()
    docHistory.redo.clear()
  },
}

/**
 * An undo files its inverse under redo. A redo, or an operation that is no replay and so has no
 * `from`, files it under undo, which lets the two keys alternate.
 */
export const pushInverse = (from: Replay | undefined, entry: HistoryEntry) =>
  docHistory[from === 'undo' ? 'redo' : 'undo'].push(entry)

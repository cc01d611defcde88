/** Notes in the browser's storage the uploads that were begun at the service and are neither complete nor aborted. */
import { commonLog } from '@/base/common/log'

export const ABORT_LIST_KEY = 'note-file-uploading-abort-metaid-str'
const MOST_KEPT = 20

export function addAbortMetaId(id: string) {
  if (id) write([...new Set(read()).add(id)])
}

export function removeAbortMetaId(id: string) {
  write(
    read()
      .filter((other) => other !== id)
      .slice(-MOST_KEPT),
  )
}

function read(): string[] {
  try {
    const list: unknown = JSON.parse(localStorage.getItem(ABORT_LIST_KEY) ?? '[]')
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

function write(ids: string[]) {
  try {
    localStorage.setItem(ABORT_LIST_KEY, JSON.stringify(ids))
  } catch (error) {
    // A full storage is no reason for an upload to fail.
    commonLog(`The list of open uploads was not stored: ${error}`, 'error')
  }
}

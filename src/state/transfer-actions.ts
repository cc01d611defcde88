/** The store `common`'s list of files that were sent and received while the page runs. */
import { deepCopy } from '@/base/deep-copy'
import type { CommonState, FileTransferRecord } from './common-state'

/** As a helper program reports it: the store gives it its id. */
export type ReportedTransfer = Omit<FileTransferRecord, 'id'>

export function transferActions(state: CommonState) {
  function PUSH_FILE_TRANSFER_RECORDS(reported: ReportedTransfer | readonly ReportedTransfer[]) {
    const records = [reported].flat()
    if (records.some((record) => typeof record?.fileName !== 'string')) throw new Error('A transfer has no file name')
    const taken = new Set(state.transferRecords.map(({ id }) => id))
    const added = records.map((record) => ({ ...deepCopy(record), id: freeId(record.fileName, taken) }))
    state.transferRecords = [...state.transferRecords, ...added]
  }

  function UPDATE_TRANSFER_RECORD(record: FileTransferRecord) {
    state.transferRecords = state.transferRecords.map((one) => (one.id === record.id ? deepCopy(record) : one))
  }

  /** Forgets what was sent to or received from this endpoint, a device's name. */
  function REMOVE_TRANSFER_RECORD(name: string) {
    state.transferRecords = state.transferRecords.filter(({ from, to }) => from !== name && to !== name)
  }

  return {
    PUSH_FILE_TRANSFER_RECORDS,
    BATCH_PUSH_FILE_TRANSFER_RECORDS: PUSH_FILE_TRANSFER_RECORDS,
    UPDATE_TRANSFER_RECORD,
    REMOVE_TRANSFER_RECORD,
  }
}

/** The file's name plus the time in ms. If that id is taken, the next free millisecond is used. */
function freeId(fileName: string, taken: Set<string>): string {
  let time = Date.now()
  while (taken.has(fileName + time)) time++
  taken.add(fileName + time)
  return fileName + time
}

/** The two queues behind the note reminders and the reconciliation. */
import { commonLog } from '@/base/common/log'
import { TaskQueue } from '@/data/main/task-queue'
import type { InstanceRow } from './instances'

const COMMIT_AT_ROWS = 4000

const tasks = new TaskQueue()

/** Runs one task at a time, in the order asked. A task that fails resolves with an empty list. */
export const queueSingleInstance = {
  run: <T>(task: () => Promise<T>): Promise<T | []> =>
    tasks.add(task).catch(() => {
      commonLog('[Calendar][asyncExecQueue] analysisLocalFile error.', 'error')
      return []
    }),
}

type StoreStep = (rows: InstanceRow[]) => Promise<void>

let pending: InstanceRow[] = []

/** Gathers occurrence rows, so that they are stored in large batches. */
export const queueInsertInstance = {
  async pushInstances(rows: Iterable<InstanceRow>, store: StoreStep) {
    for (const row of rows) pending.push(row)
    if (pending.length >= COMMIT_AT_ROWS) await queueInsertInstance.commitQueue(store)
  },

  /** Rows that couldn't be stored wait for the next commit. */
  commitQueue: (store: StoreStep) =>
    store(pending).then(
      () => void (pending = []),
      () => {},
    ),
}

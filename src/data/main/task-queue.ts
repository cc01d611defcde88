/**
 * Runs jobs that must not overlap strictly one after another, in the order in which they come in: the statements of one
 * database file, or the notes' updates of one kind. Whoever has such jobs keeps a queue of its own; the jobs of
 * different queues run side by side.
 */
import { AsyncLocalStorage } from 'node:async_hooks'

interface Task {
  func(): Promise<unknown>
  callback?(result?: unknown, error?: unknown): void
}

export class TaskQueue {
  private readonly queueArr: Task[] = []
  private running = false

  /**
   * The callback gets the job's result or, when the job has failed, undefined and the error. The call that starts an idle
   * queue settles when the queue is empty again, every other call at once.
   */
  async run<T>(func: () => Promise<T>, callback?: (result?: T, error?: unknown) => void) {
    // Bind the job to its own caller's transaction, not to that of whichever caller runs the loop below.
    this.queueArr.push({ func: AsyncLocalStorage.bind(func), callback: callback as Task['callback'] })
    if (this.running) return
    this.running = true
    // This loop also reaches the jobs that come in while it runs.
    for (let task = this.queueArr.shift(); task; task = this.queueArr.shift()) await work(task)
    this.running = false
  }

  /** For a caller that waits: settles as its job does. */
  add<T>(func: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      void this.run(async () => {
        try {
          resolve(await func())
        } catch (error) {
          reject(error)
        }
      })
    })
  }
}

/** Never rejects, so that the next job always runs. */
async function work({ func, callback }: Task) {
  let outcome: [result?: unknown, error?: unknown]
  try {
    outcome = [await func()]
  } catch (error) {
    globalThis.__log?.error('[TaskQueue] job failed: ', error)
    outcome = [undefined, error]
  }
  try {
    callback?.(...outcome)
  } catch (error) {
    globalThis.__log?.error('[TaskQueue] callback failed: ', error)
  }
}

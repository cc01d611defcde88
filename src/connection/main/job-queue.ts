/** The device manager's jobs: one at a time, in the order in which they came. */

interface Job {
  run(): Promise<void>
  dropped(): void
}

export class JobQueue {
  private readonly waiting: Job[] = []
  private consuming = false

  /** Settles as the job does. A job that is dropped while it waits fails with that reason. */
  add(run: () => Promise<void>): Promise<void> {
    return new Promise((resolve, reject) => {
      this.waiting.push({
        run: () => run().then(resolve, reject),
        dropped: () => reject(new Error('adb restarted')),
      })
      void this.runAll()
    })
  }

  /** Drops every waiting job. The one that runs goes on to its end. */
  clear() {
    for (const job of this.waiting.splice(0)) job.dropped()
  }

  private async runAll() {
    if (this.consuming) return
    this.consuming = true
    for (let job = this.waiting.shift(); job; job = this.waiting.shift()) await job.run()
    this.consuming = false
  }
}

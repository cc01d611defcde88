/** Runs jobs strictly one after another, in the order they come in. A job's failure reaches only who gave it. */
export type JobQueue = <T>(job: () => Promise<T>) => Promise<T>

export function jobQueue(): JobQueue {
  let last: Promise<unknown> = Promise.resolve()
  return (job) => {
    const done = last.then(job)
    last = done.catch(() => {})
    return done
  }
}

/** The three callbacks by which every file queue reports the course of each file. */

export const noop = () => {}

export interface Callbacks<Record> {
  onStart?: (record: Record) => void
  onProgress?: (record: Record) => void
  onFinish?: (record: Record) => void
}

/** A callback that throws is the caller's own failure: it must not end the file's task, or the others. */
export function guarded<Args extends unknown[]>(callback?: (...args: Args) => void): (...args: Args) => void {
  if (typeof callback !== 'function') return noop
  return (...args) => {
    try {
      callback(...args)
    } catch (error) {
      reportError(error)
    }
  }
}

export class ReportingQueue<Record> {
  onStart: (record: Record) => void
  onProgress: (record: Record) => void
  onFinish: (record: Record) => void

  constructor({ onStart, onProgress, onFinish }: Callbacks<Record>) {
    this.onStart = guarded(onStart)
    this.onProgress = guarded(onProgress)
    this.onFinish = guarded(onFinish)
  }
}

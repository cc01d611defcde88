/** Runs the last of several quick changes once they have stopped. What is pending still runs after its page has gone. */
export function delayed(waitMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let pending: (() => unknown) | undefined

  /** Runs what is pending now. */
  function flush() {
    clearTimeout(timer)
    const action = pending
    pending = undefined
    action?.()
  }

  /** Takes the place of what is pending. */
  function run(action: () => unknown) {
    clearTimeout(timer)
    pending = action
    timer = setTimeout(flush, waitMs)
  }

  return { run, flush }
}

/** How long a switch or a select must rest before its change is stored and sent. */
export const SETTLE_MS = 300

/** Throttle and debounce. */
type Operation<Args extends unknown[], Result> = (...args: Args) => Result

/** Lets a call through when the last one that was let through is long enough ago; the others are dropped. */
export function throttleFun<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  { wait }: { wait?: number } = {},
): Operation<Args, Result | null> {
  const pause = typeof wait === 'number' ? wait : 2000
  let last = -Infinity
  return (...args) => {
    const now = performance.now()
    if (now - last < pause) return null
    last = now
    return operation(...args)
  }
}

/** Runs the operation once the calls have stopped for long enough. */
export function debounceFun(operation: () => void, { wait }: { wait?: number } = {}): () => void {
  const pause = typeof wait === 'number' ? wait : 500
  let timer: ReturnType<typeof setTimeout> | undefined
  return () => {
    clearTimeout(timer)
    timer = setTimeout(operation, pause)
  }
}

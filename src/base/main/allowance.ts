/** A rate limiter: allows a burst of `atOnce`, and `perSecond` more with every second. */
export function allowance(atOnce: number, perSecond: number): (amount: number) => boolean {
  let left = atOnce
  let last = performance.now()
  return (amount) => {
    const now = performance.now()
    left = Math.min(atOnce, left + ((now - last) / 1000) * perSecond)
    last = now
    if (amount > left) return false
    left -= amount
    return true
  }
}

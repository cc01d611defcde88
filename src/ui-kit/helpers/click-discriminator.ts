/** Tells a single click from a double click. One object for each place that is clicked. */
export class ClickDiscriminator {
  /** Clicks since the delay began; 0 while none runs. */
  private count = 0

  /** The first click starts the delay; what is called at its end depends on the clicks until then. */
  click(delay = 200, onSingle?: () => void, onDouble?: () => void, onEnd?: (isSingle: boolean) => void) {
    if (++this.count > 1) return
    setTimeout(() => {
      const isSingle = this.count === 1
      this.count = 0
      if (isSingle) onSingle?.()
      else onDouble?.()
      onEnd?.(isSingle)
    }, delay)
  }
}

/** Telling what a stream of wheel events means. */

/** Chromium's own measures: 120 for a notch, positive away from the user. */
export interface WheelDeltas {
  wheelDelta?: number
  wheelDeltaX?: number
  wheelDeltaY?: number
}

/** After this long without an event, the next one is a new movement. */
const MOVEMENT_GAP_MS = 150
const NOTCH = 120

/** A touchpad goes on sending after the fingers have left it, each time a little less. */
export function createInertiaDetector() {
  let last = { size: 0, time: -Infinity, isFading: false }
  return ({ deltaY, timeStamp }: Pick<WheelEvent, 'deltaY' | 'timeStamp'>): boolean => {
    const size = Math.abs(deltaY)
    const isFading =
      timeStamp - last.time < MOVEMENT_GAP_MS && (size < last.size || (size === last.size && last.isFading))
    last = { size, time: timeStamp, isFading }
    return isFading
  }
}

/** Some touchpads report a pinch as whole notches along both axes at once. */
export class WheelGestureDetector {
  private xPoints: number[] = []
  private yPoints: number[] = []
  private timeLock = false
  private readonly captureTime = 300

  constructor(private readonly onGesture: (gesture?: 'zoom' | 'mini') => void) {}

  record({ wheelDeltaX, wheelDeltaY }: WheelEvent & WheelDeltas) {
    if (!wheelDeltaX || !wheelDeltaY) return
    this.xPoints.push(wheelDeltaX)
    this.yPoints.push(wheelDeltaY)
    if (!this.timeLock) setTimeout(() => this.report(), this.captureTime)
    this.timeLock = true
  }

  private report() {
    const total = [...this.xPoints, ...this.yPoints].reduce((sum, delta) => sum + delta, 0)
    this.xPoints = []
    this.yPoints = []
    this.timeLock = false
    this.onGesture(total && total % NOTCH === 0 ? (total > 0 ? 'zoom' : 'mini') : undefined)
  }
}

/** Makes single steps of a mouse wheel's turns: the first turn steps at once, a fast run only now and then. */

/** Turns that follow each other within this time are one run. */
const RUN_MS = 50
/** How far a run has to turn for its next step. */
const STEP_DISTANCE = 480
/** A run starts this far below zero, so that one push of a smooth wheel makes one step. */
const RUN_START = -960

type Turn = Pick<WheelEvent, 'deltaY' | 'timeStamp'> & { wheelDelta?: number }

/** The returned function says whether a turn makes a step. */
export function createWheelSteps() {
  let lastTurn = -Infinity
  let turned = 0
  return ({ deltaY, wheelDelta, timeStamp }: Turn): boolean => {
    const distance = Math.abs(wheelDelta || deltaY)
    const isNewRun = timeStamp - lastTurn >= RUN_MS
    lastTurn = timeStamp
    turned = isNewRun ? distance + RUN_START : turned + distance
    if (isNewRun) return true
    if (turned < STEP_DISTANCE) return false
    turned = 0
    return true
  }
}

/** Recognises four clicks in quick succession: the hidden gesture that copies the computer's id for the support. */

const QUICK_MS = 500
const CLICKS_AFTER_FIRST = 3

/** Returns the click handler. */
export function onQuickClicks(action: () => void) {
  let count = 0
  let lastClickTime = 0
  /** When the first of the counted clicks came: all of them must follow within `QUICK_MS`. */
  let countedSince = 0

  return () => {
    const now = Date.now()
    const isQuick = now - lastClickTime <= QUICK_MS
    lastClickTime = now
    if (!isQuick || now - countedSince > QUICK_MS) count = 0
    if (!isQuick) return
    if (count === 0) countedSince = now
    if (++count === CLICKS_AFTER_FIRST) action()
  }
}

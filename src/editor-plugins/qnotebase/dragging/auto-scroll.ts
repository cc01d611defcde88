/** Scrolls the page while a dragging pointer is near its top or bottom: the nearer, the faster. */
import type { Editor } from 'hugerte'
import { fire } from '../../shared/events'

const BAND = 70
/** At this depth in the band the page moves by STEP pixels a frame. */
const DEPTH = 50
const STEP = 30

/** @public */
export const autoScrollStep = (depth: number) => (STEP * Math.atan(depth / DEPTH)) / (Math.PI / 4)

export function createAutoScroll(editor: Editor) {
  let frame = 0
  let step = 0

  function stop() {
    cancelAnimationFrame(frame)
  }

  function run() {
    if (editor.removed) return
    editor.getWin().scrollBy(0, step)
    if (editor.qnoteSelctionChanging) fire(editor, 'qnotePageScroll')
    frame = requestAnimationFrame(run)
  }

  /** Returns whether the page scrolls with the pointer at this height. */
  function follow(y: number): boolean {
    const { innerHeight, scrollY } = editor.getWin()
    const isAtEnd = scrollY + innerHeight >= editor.getDoc().documentElement.scrollHeight - 1
    stop()
    if (y < BAND && scrollY > 0) step = -autoScrollStep(BAND - y)
    else if (y > innerHeight - BAND && !isAtEnd) step = autoScrollStep(y - innerHeight + BAND)
    else return false
    frame = requestAnimationFrame(run)
    return true
  }

  return { follow, stop }
}

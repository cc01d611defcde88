/** Rate limits for handlers of pointer, scroll and selection events. */
import type { Editor } from 'hugerte'
import { later } from './events'

/** The first call of a burst runs at once, the last one at the end of its interval. */
export function throttle<Args extends unknown[]>(editor: Editor, ms: number, action: (...args: Args) => void) {
  let timer: number | undefined
  let waiting: Args | undefined

  function run(...args: Args) {
    if (timer !== undefined) return void (waiting = args)
    waiting = undefined
    timer = later(editor, ms, () => {
      timer = undefined
      if (waiting) run(...waiting)
    })
    action(...args)
  }
  return Object.assign(run, { cancel: () => void (waiting = undefined) })
}

/** However often it is asked for, the action runs once, before the next frame is painted. */
export function oncePerFrame(editor: Editor, action: () => void): () => void {
  let isAsked = false
  return () => {
    if (isAsked) return
    isAsked = true
    requestAnimationFrame(() => {
      isAsked = false
      if (!editor.removed) action()
    })
  }
}

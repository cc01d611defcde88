/**
 * `v-focus`, for text inputs whose value is also set by code: after an "input" event that no typing raised, the input
 * gives up the focus for a moment, so that an input method that was composing a text starts afresh.
 */
import type { Directive } from 'vue'

const REFOCUS_MS = 10

/** The inputs in which a word of an input method has just ended. `v-model` reports that with an event of its own. */
const composed = new WeakSet<EventTarget>()
const noteWord = ({ target }: Event) => void composed.add(target!)

function refocus(event: Event) {
  const input = event.target as HTMLElement
  if ((event as InputEvent).data !== undefined || composed.delete(input)) return
  input.blur()
  setTimeout(() => input.focus(), REFOCUS_MS)
}

export const vFocus: Directive<HTMLElement> = {
  mounted(element) {
    element.addEventListener('input', refocus)
    // Before the listener of `v-model`.
    element.addEventListener('compositionend', noteWord, true)
  },
  unmounted(element) {
    element.removeEventListener('input', refocus)
    element.removeEventListener('compositionend', noteWord, true)
  },
}

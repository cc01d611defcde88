/**
 * `v-focus`, for text inputs whose value is also set by code: after an "input" event that no typing raised, the input
 * gives up the focus for a moment, so that an input method that was composing a text starts afresh.
 */
import type { Directive } from 'vue'

const REFOCUS_MS = 10

function refocus(event: Event) {
  if ((event as InputEvent).data !== undefined) return
  const input = event.target as HTMLElement
  input.blur()
  setTimeout(() => input.focus(), REFOCUS_MS)
}

export const vFocus: Directive<HTMLElement> = {
  mounted: (element) => element.addEventListener('input', refocus),
  unmounted: (element) => element.removeEventListener('input', refocus),
}

/**
 * `v-autoscrollbar`, for elements that scroll: marks the element while the user scrolls it. On Windows the styles show
 * its scroll bar only then.
 */
import { useThrottleFn } from '@vueuse/core'
import type { Directive } from 'vue'

const MARK = 'v-autoscrollbar'
const MARKED_AGAIN_MS = 400
const STAYS_MS = 1200

type Scrolling = HTMLElement & { ScrollScope?: { el: HTMLElement; handler: () => void } }

function createHandler(element: HTMLElement) {
  let timer: ReturnType<typeof setTimeout> | undefined
  return useThrottleFn(
    () => {
      element.setAttribute(MARK, '1')
      clearTimeout(timer)
      timer = setTimeout(() => element.setAttribute(MARK, '0'), STAYS_MS)
    },
    MARKED_AGAIN_MS,
    true,
  )
}

export const autoscrollbar: Directive<Scrolling> = {
  beforeMount(element) {
    const handler = createHandler(element)
    element.ScrollScope = { el: element, handler }
    element.addEventListener('scroll', handler)
  },
  mounted: (element) => element.setAttribute(MARK, '0'),
  unmounted(element) {
    if (element.ScrollScope) element.removeEventListener('scroll', element.ScrollScope.handler)
  },
}

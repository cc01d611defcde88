/** Whether the window waits for the code of a screen, which comes on first use. */
import { useTimeoutFn } from '@vueuse/core'
import { ref } from 'vue'
import { useRouter } from 'vue-router'

/** Most screens are there sooner. */
const SHOWN_AFTER_MS = 150

export function useScreenLoading() {
  const isLoading = ref(false)
  // It runs from now on, since the first navigation is already under way.
  const { start, stop } = useTimeoutFn(() => (isLoading.value = true), SHOWN_AFTER_MS)
  const end = () => {
    stop()
    isLoading.value = false
  }

  const router = useRouter()
  // The code is loaded between these two. A navigation that fails or is refused ends with one of the others.
  router.beforeEach(() => start())
  router.beforeResolve(end)
  router.afterEach(end)
  router.onError(end)
  return isLoading
}

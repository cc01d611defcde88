/** The state of the overlay that is shown while the sync service works. It gives up when no answer comes. */
import { useTimeoutFn } from '@vueuse/core'
import { ref } from 'vue'
import { t } from '@/base/texts'
import { $message } from '@/ui-kit/feedback/message'
import type { LoadText } from '../vocabulary'

export function useWaitOverlay(limitMs: number) {
  /** Undefined while the overlay is hidden. */
  const loadText = ref<LoadText>()
  const countdown = useTimeoutFn(giveUp, limitMs, { immediate: false })

  /** Starts the countdown anew. */
  function showDelayLoading(text: LoadText) {
    loadText.value = text
    countdown.start()
  }

  function hideLoading() {
    loadText.value = undefined
    countdown.stop()
  }

  function giveUp() {
    hideLoading()
    $message.error(t('home.service-exception'))
  }

  return { loadText, showDelayLoading, hideLoading }
}

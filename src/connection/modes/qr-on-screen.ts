/**
 * Tells the local server when one of our QR codes can be seen. A phone's call proves nothing by itself, so the server
 * follows it only then, and shortly after.
 */
import { watch, type Ref } from 'vue'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { send } from '@/platform/channels'
import '@/protocol/common/qr-code-channel'

/** A phone may need this long from its scan to its call. */
const AFTER_CODE_MS = 30_000
/** A code hidden this soon after a connection was hidden by it. */
const FADE_MS = 1000

let shownCodes = 0
let connectedAt = -Infinity

eventBus.on(EVENT_BUS_ENUM.DEVICE_CONNECT, () => {
  connectedAt = performance.now()
  if (!shownCodes) send('qrCode/scannable', 0)
})

/** For one view's code, as long as the view lives. */
export function useCodeOnScreen(isOnScreen: Ref<boolean>) {
  watch(
    isOnScreen,
    (isShown, _before, onGone) => {
      if (!isShown) return
      shownCodes++
      send('qrCode/scannable', 'shown')
      onGone(() => {
        if (--shownCodes) return
        send('qrCode/scannable', performance.now() - connectedAt < FADE_MS ? 0 : AFTER_CODE_MS)
      })
    },
    { immediate: true },
  )
}

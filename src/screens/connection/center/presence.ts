/** While a device center is shown, the connect service looks for far devices, too, and attempts are counted to it. */
import { watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { ConnectBuryingPoint } from '@/connection/attempt/attempt-record'
import { farawayDeviceUpdateEventStrategy } from '@/connection/modes/faraway-devices'
import { autoEnableBleAndWifi } from './adapters'
import { reportShown } from './reports'
import { useShownTime } from './shown-time'

/** The screens from which the user connects, as the reports call them. */
export enum PageType {
  ELSEWHERE = '0',
  LOGGED_OUT = '1',
  LOGGED_IN = '2',
  /** Another screen sent the user here to connect a certain device. */
  SENT = '3',
}

/** A counter, because when switching between the two centers the new one may mount before the old one leaves. */
let centersShown = 0

export function usePresence(isLoggedIn: Ref<boolean>) {
  const attempts = ConnectBuryingPoint.getInstance()
  const route = useRoute()

  function updatePageType() {
    if (attempts.getPageType() === PageType.SENT) return
    attempts.setPageType(isLoggedIn.value ? PageType.LOGGED_IN : PageType.LOGGED_OUT)
  }

  useShownTime({
    onShown() {
      centersShown++
      void autoEnableBleAndWifi()
      farawayDeviceUpdateEventStrategy.startTask()
      updatePageType()
      reportShown()
    },
    onLeft() {
      if (--centersShown) return
      farawayDeviceUpdateEventStrategy.pauseTask()
      attempts.setPageType(PageType.ELSEWHERE)
    },
  })
  watch(isLoggedIn, (isNow) => {
    if (isNow && route.path.startsWith('/connection')) updatePageType()
  })
}

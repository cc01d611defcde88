/** Looks for the account's devices anew: when the user asks for it, and after each login. */
import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { ConnectionStore } from '@/connection/connection-store'
import { logFrom } from '@/connection/log'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'
import { analysisPreConnectDeviceListFailResason } from '@/connection/modes/fail-reasons'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { useCommonStore } from '@/state/common-store'

/** The spinner stays this long after the scan, so that the user sees that something happened. */
const SPINNER_STAYS_MS = 500
/** After a start the connect service sends its list unasked. If it doesn't, the user is shown other ways to connect. */
const FIRST_LIST_MS = 5000

/** To the web build no service sends a list. */
const isListKnown = ref(isWeb)

export function useAccountScan() {
  /** True from a login until its scan has ended. */
  const isLoginedProcess = ref(false)
  const isShowScanloading = ref(false)
  /** Nobody knows yet whether the account has devices. */
  const isFirstSearch = computed(() => isLoginedProcess.value || !isListKnown.value)

  watch(
    () => useCommonStore().preConnectDevices,
    () => (isListKnown.value = true),
    { once: true },
  )
  useTimeoutFn(() => (isListKnown.value = true), FIRST_LIST_MS)

  async function onRescan() {
    if (!isLoginedProcess.value) isShowScanloading.value = true
    try {
      await ConnectionStrategy.getInstance().checkBleWlanModule()
      const answer = await PreConnectMode.getInstance().rescanDeviceList()
      // A scan that failed says nothing about the devices that are listed.
      if (answer) ConnectionStore.setPreConnectDevicesList(analysisPreConnectDeviceListFailResason(answer.data))
    } catch (error) {
      logFrom('ConnectCenter', 'onRescan')(errorText(error))
    }
    setTimeout(() => {
      isShowScanloading.value = false
      isLoginedProcess.value = false
    }, SPINNER_STAYS_MS)
  }

  function scanAfterLogin() {
    isLoginedProcess.value = true
    void onRescan()
  }

  return { isLoginedProcess, isShowScanloading, isFirstSearch, onRescan, scanAfterLogin }
}

/**
 * Connects devices of the same account as soon as the local connect service reports that it can reach them: at the
 * program's start, and whenever one comes near later on.
 */
import { sleep } from '@/base/common/sleep'
import { useBusEvent } from '@/base/listeners'
import { errorText } from '@/base/common/error-text'
import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { isLogin } from '@/base/common/user'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { ConnectionStore } from '@/connection/connection-store'
import { logFrom } from '@/connection/log'
import { AutoConnectManager } from '@/connection/modes/auto-connect-manager'
import { analysisPreConnectDeviceListFailResason, type PreConnectEntry } from '@/connection/modes/fail-reasons'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { useCommonStore } from '@/state/common-store'

/** In ms. */
const FIRST_LOOK = 2000
/** The stored account is read at the start, and may not be there yet. */
const LOGIN_WAIT = 2000

export function useAccountDevices() {
  const store = useCommonStore()
  const manager = AutoConnectManager.getInstance()
  const connect = (entries: PreConnectEntry[]) => {
    if (entries.length) void manager.startAutoConnectFlowOnBoot(manager.sortDeviceTypes(entries))
  }

  useTimeoutFn(getPreDevices, FIRST_LOOK)
  watch(
    () => store.preConnectDevices,
    (list, before) => connect(manager.checkPreConnectedDevices(list, before)),
  )
  useBusEvent(EVENT_BUS_ENUM.START_AUTO_CONNECT, () =>
    connect(manager.filterPreConnectedDevice(store.preConnectDevices)),
  )
}

/** Without a login nothing is stored. */
async function getPreDevices() {
  try {
    const list = (await PreConnectMode.getInstance().rescanDeviceList())?.data ?? []
    if (!list.length || !(await isLoggedInSoon())) return
    ConnectionStore.setPreConnectDevicesList(analysisPreConnectDeviceListFailResason(list))
  } catch (error) {
    logFrom('connection-dialog', 'getPreDevices')(errorText(error))
  }
}

/** Gives a login that is missing a moment to come. */
export async function isLoggedInSoon(): Promise<boolean> {
  if (!isLogin()) await sleep(LOGIN_WAIT)
  return isLogin()
}

/** The apps that run on the shown device, which of them the user has locked, and the closing of the others. */
import { reactive, ref, shallowRef } from 'vue'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { settleAcceleration } from '@/data/common/stored-switches'
import { getAppTaskList, sendClearApp, type BackgroundApp } from '../cast/phone-calls'
import { useShownDevice } from '../devices/shown-device'

/** The phone's side of this program. */
const COMPANION_APP = 'com.quor.tessfin'
/** A phone answers at once: the loading picture stays so that it can be seen. */
const LOADING_STAYS_MS = 1000

export const isAlwaysLocked = (app: BackgroundApp) => app.foreground === true || app.package === COMPANION_APP

export function useBackgroundApps() {
  const appList = shallowRef<BackgroundApp[]>([])
  const lockedPackages = reactive(new Set<string>())
  const showLoading = ref(false)

  // Before the choice of the device listens: when the shown device has gone, the next one's apps are loaded.
  useBusEvent(EVENT_BUS_ENUM.DEVICE_DISCONNECT, () => (appList.value = []))
  const { askCurrent, ...devices } = useShownDevice({ show: getAppList })

  useBusEvent(EVENT_BUS_ENUM.DEVICE_CONNECT, getAppList)
  useBusEvent(EVENT_BUS_ENUM.UPDATE_CURRENT_DEVICE, updateCurrentDevice)
  settleAcceleration()
  void getAppList()

  function updateCurrentDevice(mobileDeviceId?: string) {
    const device = MobileDeviceManager.getMobileDevice({ mobileDeviceId })
    if (device) devices.selectDevice(device)
  }

  async function getAppList() {
    if (!devices.currentDevice.value) return
    const apps = await askCurrent(async () => (await getAppTaskList()) ?? [])
    if (!apps) return
    appList.value = apps
    lockedPackages.clear()
  }

  const isLocked = (app: BackgroundApp) => isAlwaysLocked(app) || lockedPackages.has(app.package)

  function appItemClick(app: BackgroundApp) {
    if (!isAlwaysLocked(app) && !lockedPackages.delete(app.package)) lockedPackages.add(app.package)
  }

  async function clearApp() {
    showLoading.value = true
    const kept = appList.value.filter(isLocked)
    const left = await askCurrent(() => sendClearApp(kept))
    if (left) {
      appList.value = left
      // The app that was in front stays locked when another one is in front now.
      for (const app of kept) lockedPackages.add(app.package)
    }
    setTimeout(() => (showLoading.value = false), LOADING_STAYS_MS)
  }

  return { ...devices, appList, showLoading, isLocked, appItemClick, clearApp }
}

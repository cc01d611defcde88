/** For the pages that show one device at a time: which one it is, and the tabs to choose another. */
import { shallowRef } from 'vue'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { WebsocketManager } from '@/connection/attempt/websocket-manager'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { useCommonStore } from '@/state/common-store'

interface Options {
  /** Runs while `currentDevice` is still the old one: changes that wait belong to that. */
  beforeChange?(): void
  /** The user has chosen a device, the shown one has gone, or the first one has come. */
  show(): void
  /** A device that has gone keeps its tab. */
  keepsTabs?: boolean
}

const idOf = ({ device }: MobileDevice) => device.device_id

export function useShownDevice({ beforeChange, show, keepsTabs }: Options) {
  const store = useCommonStore()
  const connectDeviceList = shallowRef(MobileDeviceManager.getConnectDeviceList())
  const currentDevice = shallowRef<MobileDevice>()
  /** Enables what needs a device's answer. */
  const mobileDevice = shallowRef(MobileDeviceManager.getConnectMobileDevice())

  /** The device that was chosen last on any page, if it is connected, else the first. */
  function findCurrent() {
    const connected = MobileDeviceManager.getConnectDeviceList()
    const chosenId = store.currentSelectDevice?.device_id
    return connected.find((each) => chosenId && idOf(each) === chosenId) ?? connected[0]
  }

  function selectDevice(device: MobileDevice | undefined) {
    beforeChange?.()
    store.SET_SELECT_DEVICE(device?.device ?? null)
    currentDevice.value = findCurrent()
    addressCurrent()
    show()
  }

  /** Each device that connects takes over the address of the phone calls, so this comes before every call. */
  function addressCurrent() {
    const { ip, port } = currentDevice.value?.device ?? {}
    // Devices at the cable share one address, and differ only in their port.
    if (ip) WebsocketManager.getInstance().setMobileServerIP(ip, port)
  }

  /** Resolves with nothing when another device is shown by the time of the answer. */
  async function askCurrent<T>(call: () => Promise<T>): Promise<T | undefined> {
    const asked = currentDevice.value
    addressCurrent()
    const answer = await call()
    return asked === currentDevice.value ? answer : undefined
  }

  useBusEvent([EVENT_BUS_ENUM.DEVICE_CONNECT, EVENT_BUS_ENUM.DEVICE_DISCONNECT], () => {
    const connected = MobileDeviceManager.getConnectDeviceList()
    // By id: a device that comes back takes its old tab.
    const tabs = [...(keepsTabs ? connectDeviceList.value : []), ...connected]
    connectDeviceList.value = [...new Map(tabs.map((tab) => [idOf(tab), tab])).values()]
    mobileDevice.value = MobileDeviceManager.getConnectMobileDevice()
    if (!connected.includes(currentDevice.value!)) selectDevice(findCurrent())
  })

  currentDevice.value = findCurrent()
  if (currentDevice.value) store.SET_SELECT_DEVICE(currentDevice.value.device)

  return { connectDeviceList, currentDevice, mobileDevice, selectDevice, askCurrent }
}

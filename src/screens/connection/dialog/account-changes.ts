/**
 * Tells the connect service and the connected devices whose account the computer uses, and marks those that use the
 * same one.
 */
import { useBusEvent } from '@/base/listeners'
import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { isLogin } from '@/base/common/user'
import { deepCopy } from '@/base/deep-copy'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { accountFacts } from '@/connection/services/account'
import { ConnectionStore } from '@/connection/connection-store'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { MODAL_PAGE } from '@/connection/dialog/modal-pages'
import { isAttemptRunning } from '@/connection/modes/attempt'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'
import { logoutDisconnectNotify } from '@/connection/receivers/logout-disconnect'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { isLoggedInSoon } from './account-devices'
import { stopAttempt } from './attempt/cancel-attempt'

/** In ms. */
export const ACCOUNT_TIMES = {
  firstNotice: 2000,
  /** The service looks at the devices anew after a login; its lists tell which of them use the account. */
  refreshing: 30_000,
  logoutNotice: 200,
  /** A logout followed by a login within this time counts as no change. */
  forgetting: 1500,
}

export function useAccountChanges() {
  const store = useCommonStore()
  const refreshing = useTimeoutFn(() => {}, ACCOUNT_TIMES.refreshing, { immediate: false })
  const logoutNotice = useTimeoutFn(noticeAccountChange, ACCOUNT_TIMES.logoutNotice, { immediate: false })
  const forgetting = useTimeoutFn(forgetAccount, ACCOUNT_TIMES.forgetting, { immediate: false })

  useTimeoutFn(async () => {
    await isLoggedInSoon()
    noticeAccountChange()
  }, ACCOUNT_TIMES.firstNotice)

  useBusEvent(EVENT_BUS_ENUM.LOGIN, () => {
    noticeAccountChange()
    refreshing.start()
  })
  useBusEvent(EVENT_BUS_ENUM.LOGOUT, () => {
    logoutDisconnect()
    logoutNotice.start()
    forgetting.start()
  })
  watch([() => store.bleDevices, () => store.localNetworkDevices], () => {
    if (refreshing.isPending.value && isLogin()) loginHandler()
  })
  /** After an expired login, another account can sign in without a logout before it. */
  let { openId: lastAccount } = store.userInfo
  watch(
    () => store.userInfo.openId,
    (openId) => {
      userInfoChange()
      if (!openId) return
      if (lastAccount && openId !== lastAccount) logoutDisconnect()
      lastAccount = openId
      // On a busy computer the database tells who is signed in only after the first notice.
      noticeAccountChange()
    },
  )
}

function noticeAccountChange() {
  const { userInfo, appInfo } = useCommonStore()
  const { openId = '', token = '', phone = '' } = userInfo
  const { storageDir = '' } = appInfo
  void ConnectionStrategy.getInstance().sendUserInfoToConnectServer({ openId, token, phone, storageDir })
}

/** Sends the connected devices the current account. Those connected by account are left to the service. */
function userInfoChange() {
  const text = JSON.stringify(accountFacts())
  for (const mobileDevice of MobileDeviceManager.getAllDevices()) {
    if (!mobileDevice.device.isPreConnect) mobileDevice.sendAccountInfo(text)
  }
}

/** Disconnects the devices that were connected by account, and stops the one that is on its way. */
function logoutDisconnect() {
  // Devices that wait for their turn are connected only while they are in this list.
  ConnectionStore.setPreConnectDevicesList([])
  const coming = ConnectionStore.get_phoneReadytoConnect()
  if (coming?.isPreConnect && isAttemptRunning()) stopAttempt(coming, closeConnectingPage)
  for (const mobileDevice of MobileDeviceManager.getAllDevices()) {
    const { device } = mobileDevice
    if (device.isPreConnect) logoutDisconnectNotify.addConnectedDevice(mobileDevice)
    // One that has moved to its cable stays there, but doesn't return to the network.
    if (device.scanDeviceInfo?.isPreConnect) {
      Object.assign(device, { scanDeviceInfo: undefined, currentUsbIsSwitchByScanFlag: false })
    }
  }
  logoutDisconnectNotify.executeDisconnect()
}

function closeConnectingPage() {
  if (ConnectionStore.getconnectionModal().pageName === MODAL_PAGE.CONNECTING.name) ConnectionModal.close()
}

/** Updates the connected devices from their current entries in the scan lists. */
function loginHandler() {
  const { bleDevices, localNetworkDevices } = useCommonStore()
  for (const { device } of MobileDeviceManager.getAllDevices()) {
    const { ble, wlan } = device
    const entry = ble
      ? bleDevices.find(({ id }) => id === ble.id)
      : wlan && localNetworkDevices.find(({ deviceId }) => deviceId === wlan.deviceId)
    if (!entry) continue
    device[ble ? 'ble' : 'wlan'] = deepCopy(entry)
    device.isOpenIdSame = entry.isOpenIdSame
    ConnectionStore.updateDevice(device)
  }
}

function forgetAccount() {
  if (isLogin()) return
  for (const { device } of MobileDeviceManager.getAllDevices()) {
    const { connectFlag, ble, wlan } = device
    if (connectFlag !== CONNECT_MODE.BLE && connectFlag !== CONNECT_MODE.WLAN) continue
    for (const each of [device, ble, wlan]) if (each) each.isOpenIdSame = false
    ConnectionStore.updateDevice(device)
  }
}

/**
 * `ConnectionModal`: the only way to open, change and close the connection dialog. It writes the page that is to be
 * shown into the store, from which the dialog draws it, and keeps the history that "back" goes through.
 */
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { sleep } from '@/base/common/sleep'
import { ErrorX } from '@/protocol/common/connection-error'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, type DeviceType } from '@/protocol/common/vocabulary'
import type { ConnectionPage } from '@/state/common-state'
import { useCommonStore } from '@/state/common-store'
import { getPromptTextByCode } from './failure-prompts'
import { logFrom } from '../log'
import { MODAL_PAGE, type PageName } from './modal-pages'

/** The data that nearly every page gets: the type of device that it is about. */
export interface CommonInfo {
  deviceType?: DeviceType | string
  /** The dialog shows its back arrow on this page. */
  needBackButton?: boolean
  /** Coordination is opened once the device is connected. */
  isNeedAutoKMCS?: boolean
  /** The Bluetooth identity of the device that is looked for. */
  missing?: string
}

type Device = DeviceRecord | AdbDeviceEntry

/** Callers that await these pages continue only after the user has had time to see them. */
const SEEN_AFTER_MS = 1000
const untilSeen = () => sleep(SEEN_AFTER_MS)

export const ConnectionModal = {
  /** A silent attempt shows its pages only when the device is connected over USB. */
  showConnectionGeneralModal(pageName: PageName, data: Record<string, unknown>, isSilenceConnect = false) {
    logFrom('connection-modal')(`${pageName} ${JSON.stringify(data)} silent: ${isSilenceConnect}`)
    const device = (data.device ?? data.phone) as DeviceRecord | undefined
    if (isSilenceConnect && device?.connectFlag !== CONNECT_MODE.USB) return
    const pageInfo: ConnectionPage = { show: true, pageName, data }
    change('showConnectionGeneralModal', (store) => {
      store.SET_CONNECT_PAGE_HISTORY({ action: 'go', pageInfo })
      store.SET_CONNECTION_MODAL(pageInfo)
    })
  },

  backConnectionModal() {
    change('backConnectionModal', (store) => store.SET_CONNECT_PAGE_HISTORY({ action: 'back' }))
  },

  isOpened: () => useCommonStore().connectionModal.show,

  close() {
    change('close', (store) => {
      store.SET_CONNECTION_MODAL_CLOSE()
      if (!isWeb) store.SET_CONNECT_PAGE_HISTORY({ action: 'clear' })
    })
  },

  // The pages of an attempt.

  async show_connecting_modal(commonInfo: CommonInfo, device: DeviceRecord, isSilence?: boolean) {
    show('CONNECTING', { device, commonInfo }, isSilence)
    await untilSeen()
  },

  async show_phone_connect_success(commonInfo: CommonInfo, device: DeviceRecord, isSilence?: boolean) {
    show('CONNECT_SUCCESS', { device, commonInfo }, isSilence)
  },

  /** The reason is an error whose code has a text, or the text itself. */
  async show_phone_conncect_failed(
    commonInfo: CommonInfo,
    phone?: DeviceRecord | null,
    reason: unknown = '',
    isSilence?: boolean,
  ) {
    show('CONNECT_FAILED', { phone: phone ?? undefined, ...explain(reason, phone), commonInfo }, isSilence)
  },

  async show_connect_refused_modal(commonInfo: CommonInfo, phone?: DeviceRecord, isSilence?: boolean) {
    show('CONNECT_REFUSED', { phone, commonInfo }, isSilence)
    await untilSeen()
  },

  async show_phone_busy_modal(commonInfo: CommonInfo, phone?: DeviceRecord, isSilence?: boolean) {
    show('PHONE_BUSY', { phone, commonInfo }, isSilence)
  },

  async show_phone_lock_modal(commonInfo: CommonInfo, device: Device, isSilence?: boolean) {
    show('NEED_UNLOCK_SCREEN', { device, commonInfo }, isSilence)
  },

  /** There is no page for a phone that is offline. */
  async show_phone_offline(_commonInfo: CommonInfo, _phone?: DeviceRecord, _isSilence?: boolean) {},

  // Guides and choices, which the user asked for.

  adb_no_brolane_need_install: opens('ADB_NO_BROLANE_NEED_INSTALL'),
  show_firstTimeConnect_modal: opens('FIRST_CONNECT'),
  show_open_usb_guide: opens('OPEN_USB_GUIDE'),
  show_connect_service_disable: opens('CONNECT_SERVICE_DISABLE'),
  show_phone_open_suite_guide: opens('PHONE_OPEN_SUITE_GUIDE'),
  show_coordination_set: opens('SET_COORDINATION'),
  showCoordinationHelp: opens('COORDINATION_HELP'),
  showBleScanModal: opens('BLE_SCAN'),
  showWlanScanModal: opens('WLAN_SCAN'),
  showOpenBlueToothGuide: opens('BLE_OPEN_GUIDE'),
  show_open_wlan_guide: opens('OPEN_WIFI_GUIDE'),
  show_wired_net_guide: opens('WIRED_NET_GUIDE'),
  showTestModePage: opens('TEST_MODE'),

  async show_usb_lock_screen_guide_modal(commonInfo: CommonInfo, device: Device) {
    show('CONNECT_USB_LOCK_SCREEN_GUIDE', { commonInfo, device })
  },

  async show_usb_guide_modal(commonInfo: CommonInfo, guideInfo?: unknown) {
    show('CONNECT_USB_GUIDE', { guideInfo, commonInfo })
  },

  async show_switch_devices_modal(commonInfo: CommonInfo, devices: AdbDeviceEntry[]) {
    show('SHOW_SWITCH_DEVICES_MODAL', { devices, commonInfo })
  },

  async show_new_user_connect(commonInfo: CommonInfo, phone?: DeviceRecord) {
    show('NEW_USER_CONNECT', { phone, commonInfo })
  },

  async showConnectLogin() {
    show('CONNECT_LOGIN', {})
  },

  // The page with a tab for each way to connect.

  async showMultiConnectModal(data: Record<string, unknown>) {
    show('MULTI_CONNECT', data)
  },

  async showQRcodeScanModal(commonInfo: CommonInfo, title?: string, isDynamicTitle = false) {
    show('MULTI_CONNECT', { type: 'qrcode', title, isDynamicTitle, commonInfo })
  },

  async showPhoneScanModal(commonInfo: CommonInfo, mode?: CONNECT_MODE[], dynamicTitle = '') {
    show('MULTI_CONNECT', { type: 'deviceScan', commonInfo, mode, dynamicTitle })
  },
}

function show(page: keyof typeof MODAL_PAGE, data: Record<string, unknown>, isSilence?: boolean) {
  ConnectionModal.showConnectionGeneralModal(MODAL_PAGE[page].name, data, isSilence)
}

function opens(page: keyof typeof MODAL_PAGE) {
  return async (commonInfo: CommonInfo) => show(page, { commonInfo })
}

function explain(reason: unknown, phone?: DeviceRecord | null) {
  if (reason instanceof ErrorX) {
    const failedReason = getPromptTextByCode(reason.code, phone?.deviceType, phone?.connectFlag)
    return { failedReason, failedCode: reason.code }
  }
  return { failedReason: typeof reason === 'string' ? reason : '', failedCode: '' }
}

function change(operation: string, write: (store: ReturnType<typeof useCommonStore>) => void) {
  try {
    write(useCommonStore())
  } catch (error) {
    logFrom('connection-modal', operation)(errorText(error))
  }
}

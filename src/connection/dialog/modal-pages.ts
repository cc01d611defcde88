/**
 * The pages of the connection dialog, by the names under which the dialog registers their screens. Two keys share the
 * name "connectSuccess": it shows the screen of the later one.
 */
export const MODAL_PAGE = {
  SHOW_SWITCH_DEVICES_MODAL: { name: 'switchDevice' },
  PHONE_NEED_TO_AUTHORIZE: { name: 'phoneNeedToAuthorize' },
  NEED_UNLOCK_SCREEN: { name: 'needUnlockScreen' },
  ADB_NO_BROLANE_NEED_INSTALL: { name: 'updateNotice' },
  FIRST_CONNECT: { name: 'firstConnect' },
  ADB_APP_INSTALL_SUCCESS: { name: 'updateSuccess' },
  ADB_APP_INSTALL_FAILED: { name: 'updateFailed' },
  QRCODE_SCAN: { name: 'qrcodeScan' },
  QRCODE_SUCCESS: { name: 'connectSuccess' },
  PHONE_SCAN: { name: 'deviceScan' },
  BLE_SCAN: { name: 'phoneScanBle' },
  BLE_OPEN_GUIDE: { name: 'bleOpenGuide' },
  WLAN_SCAN: { name: 'phoneScanWlan' },
  WIRED_NET_GUIDE: { name: 'wiredNetGuide' },
  NEW_USER_CONNECT: { name: 'newUserConnect' },
  OPEN_WIFI_GUIDE: { name: 'openWifiGuide' },
  CONNECT_REQUEST: { name: 'connectRequest' },
  CONNECT_REFUSED: { name: 'connectRefused' },
  CONNECTING: { name: 'connecting' },
  CONNECT_SUCCESS: { name: 'connectSuccess' },
  CONNECT_FAILED: { name: 'connectFailed' },
  CONNECT_SERVICE_DISABLE: { name: 'connect-service-disable' },
  CONNECT_USB_GUIDE: { name: 'usbGuide' },
  PHONE_BUSY: { name: 'phoneBusy' },
  PHONE_OPEN_SUITE_GUIDE: { name: 'phoneOpenSuiteGuide' },
  MULTI_CONNECT: { name: 'MULTI_CONNECT' },
  TEST_MODE: { name: 'testPage' },
  SET_COORDINATION: { name: 'coordination' },
  COORDINATION_HELP: { name: 'coordinationHelp' },
  CONNECT_LOGIN: { name: 'connectLogin' },
  CONNECT_USB_LOCK_SCREEN_GUIDE: { name: 'usbLockScreenGuide' },
  OPEN_USB_GUIDE: { name: 'openUSBGuide' },
} as const

/** The name under which the dialog registers a page. */
export type PageName = (typeof MODAL_PAGE)[keyof typeof MODAL_PAGE]['name']

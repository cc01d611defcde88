/** The screens of the connection dialog's pages, by the pages' names. Each is fetched when it is first shown. */
import { defineAsyncComponent, type Component } from 'vue'
import type { PageName } from '@/connection/dialog/modal-pages'

/**
 * Takes a function and not a promise, because calling import() right here would fetch the screen
 * at once. The result is widened to Component, which lets all entries share one type.
 */
const later = (load: Parameters<typeof defineAsyncComponent>[0]): Component => defineAsyncComponent(load)

/**
 * A screen that serves several names is wrapped once. Two calls of later() would make two
 * components even for the same file, and Vue would remount the screen on a change from
 * connectRefused to connectFailed. With one component it may keep the mounted screen, so such a
 * screen has to follow changes of its data.
 */
const attemptFailed = later(() => import('./attempt/ConnectFailed.vue'))
const bluetoothGuide = later(() => import('./network/BleOpenGuide.vue'))
const needConsent = later(() => import('./notices/NeedConsent.vue'))
const phoneScan = later(() => import('../scan/PhoneScan.vue'))
const updateResult = later(() => import('./notices/UpdateResult.vue'))

/**
 * The Record type makes this list complete: a name added to PageName without a screen here fails
 * to compile, and so does a key that PageName lacks. The keys have to match those names to the
 * letter, which is why their styles differ and one of them is quoted. The order has no effect.
 */
export const pages: Record<PageName, Component> = {
  // The connect attempt.
  connecting: later(() => import('./attempt/Connecting.vue')),
  connectRequest: later(() => import('./attempt/ConnectRequest.vue')),
  connectRefused: attemptFailed,
  connectFailed: attemptFailed,
  connectSuccess: later(() => import('./attempt/ConnectSuccess.vue')),

  // Ways to connect.
  MULTI_CONNECT: later(() => import('./MultiConnect.vue')),
  qrcodeScan: later(() => import('./qr/QrcodeScanPage.vue')),
  deviceScan: later(() => import('../scan/DeviceScan.vue')),
  phoneScanBle: phoneScan,
  phoneScanWlan: phoneScan,
  switchDevice: later(() => import('../scan/SwitchDevice.vue')),
  newUserConnect: later(() => import('./network/NewUserConnect.vue')),

  // Guides.
  usbGuide: later(() => import('./usb/UsbGuide.vue')),
  usbLockScreenGuide: later(() => import('./usb/UsbLockScreenGuide.vue')),
  openUSBGuide: later(() => import('./usb/OpenUsbGuide.vue')),
  bleOpenGuide: bluetoothGuide,
  wiredNetGuide: bluetoothGuide,
  openWifiGuide: later(() => import('./network/OpenWifiGuide.vue')),
  phoneOpenSuiteGuide: later(() => import('./SuiteGuide.vue')),

  // What keeps a device from being connected.
  phoneNeedToAuthorize: needConsent,
  needUnlockScreen: later(() => import('./notices/NeedUnlock.vue')),
  updateNotice: later(() => import('./notices/UpdateNotice.vue')),
  firstConnect: needConsent,
  updateSuccess: updateResult,
  updateFailed: updateResult,
  phoneBusy: later(() => import('./PhoneOffline.vue')),
  'connect-service-disable': later(() => import('./ServiceDisabled.vue')),

  // Mouse and keyboard coordination.
  coordination: later(() => import('../coordination/CoordinationSet.vue')),
  coordinationHelp: later(() => import('../coordination/CoordinationHelp.vue')),

  connectLogin: later(() => import('./ConnectLogin.vue')),
  testPage: later(() => import('./TestPage.vue')),
}

/*
 * Opens pages through `ConnectionModal` and reads the result from the common store, where the
 * dialog finds it too. The store is shared by all the tests here, so the dialog is closed before
 * each one. Covered are the way back through the history, silent attempts, and how a failure
 * reason becomes a text and a code.
 */
import { beforeEach, expect, test } from 'vitest'
import { ConnectionErrorCode, ErrorX } from '@/protocol/common/connection-error'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { ConnectionModal } from './connection-modal'

/**
 * Connected over WLAN, so a silent attempt with this phone must show nothing.
 */
const phone = { deviceType: DeviceType.PHONE, connectFlag: CONNECT_MODE.WLAN }
const shown = () => useCommonStore().connectionModal
beforeEach(() => ConnectionModal.close())

test('goes from page to page and back, and closes after the first', () => {
  ConnectionModal.show_open_usb_guide(phone)
  ConnectionModal.showQRcodeScanModal(phone, 'a title')
  expect(shown()).toMatchObject({ show: true, pageName: 'MULTI_CONNECT', data: { type: 'qrcode', title: 'a title' } })
  ConnectionModal.backConnectionModal()
  expect(shown().pageName).toBe('openUSBGuide')
  // Only the first page is left in the history by now, so going back closes the dialog.
  ConnectionModal.backConnectionModal()
  expect(ConnectionModal.isOpened()).toBe(false)
})

test('the busy page gets its phone unless the attempt is silent; the login page gets no data', () => {
  ConnectionModal.show_phone_busy_modal(phone, phone, true)
  expect(ConnectionModal.isOpened()).toBe(false)
  ConnectionModal.show_phone_busy_modal({}, phone)
  expect(shown()).toEqual({ show: true, pageName: 'phoneBusy', data: { phone, commonInfo: {} } })
  ConnectionModal.showConnectLogin()
  expect(shown()).toEqual({ show: true, pageName: 'connectLogin', data: {} })
})

test.each([
  ['over WLAN', phone, false],
  ['over USB', { ...phone, connectFlag: CONNECT_MODE.USB }, true],
])('a silent attempt %s', (_, device, isShown) => {
  ConnectionModal.show_phone_conncect_failed(device, device, 'no', true)
  expect(ConnectionModal.isOpened()).toBe(isShown)
})

// A known code gives its prompt, and needUpdate, which has none, still passes on its code. A plain
// text is kept without a code.
test.each([
  [new ErrorX(ConnectionErrorCode.versionFailed, 'not shown'), 'Connect again', 'VC'],
  [new ErrorX(ConnectionErrorCode.needUpdate), '', 'UP'],
  ['a text', 'a text', ''],
  [undefined, '', ''],
])('explains the failure %s', (reason, failedReason, failedCode) => {
  ConnectionModal.show_phone_conncect_failed(phone, phone, reason)
  expect(shown().data).toMatchObject({ failedReason, failedCode })
})

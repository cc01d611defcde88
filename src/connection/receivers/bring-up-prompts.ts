/** Tells the user what keeps a phone at the cable from being connected, as the main process finds it out over adb. */
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import { ConnectionErrorCode, ErrorX } from '@/protocol/common/connection-error'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { CONNECT_MODE, CONNECT_STATE } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { MODAL_PAGE } from '../dialog/modal-pages'
import { WebsocketManager } from '../attempt/websocket-manager'
import { receive } from './receive'

/** Other programs send the device's type under another field name. */
const commonInfo = ({ deviceType, type }: AdbDeviceEntry & { deviceType?: string }) => ({
  deviceType: deviceType ?? type,
})

/** Nothing is shown for a phone whose attempt the user cancelled: another device may be connecting by then. */
const isAwaited = ({ id }: AdbDeviceEntry) =>
  ConnectBuryingPoint.getInstance().getConnectType() === CONNECT_MODE.USB &&
  ConnectionStore.get_phoneReadytoConnect()?.adb_serial_id === id

export function receiveBringUpPrompts() {
  receive(ConnectionRendererEvent.NO_BROLANE_ACTION, (entry) =>
    ConnectionModal.adb_no_brolane_need_install(commonInfo(entry)),
  )
  receive(ConnectionRendererEvent.FIRST_CONNECT, (entry) =>
    ConnectionModal.show_firstTimeConnect_modal(commonInfo(entry)),
  )
  receive(ConnectionRendererEvent.PHONE_NEED_TO_AUTHORIZE_ACTION, (entry) => {
    if (isAwaited(entry)) ConnectionModal.showConnectionGeneralModal(MODAL_PAGE.PHONE_NEED_TO_AUTHORIZE.name, {})
  })
  receive(ConnectionRendererEvent.NEED_UNLOCK_ACTION, async (entry) => {
    if (!isAwaited(entry)) return
    if (isWeb || ConnectionModal.isOpened()) await ConnectionModal.show_phone_lock_modal(commonInfo(entry), entry)
  })
  receive(ConnectionRendererEvent.USB_STARTACTIVITY_FAILED, async (entry) => {
    if (!isAwaited(entry)) return
    const reason = new ErrorX(ConnectionErrorCode.startAcvitivtyFailed)
    await ConnectionModal.show_phone_conncect_failed(commonInfo(entry), { mobileDeviceName: entry.model }, reason)
  })
  receive(ConnectionRendererEvent.NEED_UPDATE_BROLANE_ACTION, offerUpgrade)
  receive(ConnectionRendererEvent.CONNECT_SUCCESS, (record: DeviceRecord) =>
    ConnectionModal.show_phone_connect_success({ deviceType: record.deviceType }, record),
  )
  receive(ConnectionRendererEvent.PHONE_VER_CODE, (code) => WebsocketManager.getInstance().setPhoneVerCode(code))
  // A failed installation sends a bare code in place of a step.
  receive(ConnectionRendererEvent.CONNECT_BURIED_POINT, (step, result) =>
    ConnectBuryingPoint.getInstance().setConnectSteps(typeof step === 'number' ? String(step) : step, result),
  )
}

async function offerUpgrade(entry: AdbDeviceEntry, port: number, updateFiles: string[]) {
  if (!isAwaited(entry)) return
  ConnectionStore.connect_state(CONNECT_STATE.FAILED)
  ConnectionStore.currentPhone(null)
  const ready = ConnectionStore.get_phoneReadytoConnect()
  const reason = new ErrorX(ConnectionErrorCode.needUpdate)
  await ConnectionModal.show_phone_conncect_failed({ deviceType: ready?.deviceType }, ready, reason)
  eventBus.emit('phone-apps-outdated', updateFiles, `http://127.0.0.1:${port}`)
}

/** Ends the running connect attempt for good: at the connect service, and for the connect procedure. */
import { eventBus } from '@/base/event-bus'
import { ConnectBuryingPoint } from '@/connection/attempt/attempt-record'
import { reportCancel } from '@/connection/attempt/attempt-reports'
import { ConnectionStore } from '@/connection/connection-store'
import { BLEmode } from '@/connection/modes/ble-mode'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { UsbMode } from '@/connection/modes/usb-mode'
import { LocalNetWorkMode } from '@/connection/modes/wlan-mode'
import { CONNECT_STEPS } from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE } from '@/protocol/common/vocabulary'

/** The user doesn't want the device. */
export function cancelAttempt(device: DeviceRecord, showNext: () => unknown) {
  eventBus.emit('device-given-up', device)
  stopAttempt(device, showNext)
}

/** Opens the next page before closing the attempt's record, since another attempt may begin right after. */
export function stopAttempt(device: DeviceRecord, showNext: () => unknown) {
  ConnectionStore.connect_state(CONNECT_STATE.FAILED)
  ConnectBuryingPoint.getInstance().setConnectSteps(CONNECT_STEPS.PC_CANCEL_CONNECT, 'OK')
  stopTrying(device)
  showNext()
  reportCancel()
}

function stopTrying({ isPreConnect, connectFlag, adb_serial_id }: DeviceRecord) {
  if (isPreConnect) void PreConnectMode.getInstance().cancel_request()
  else if (connectFlag === CONNECT_MODE.BLE) void BLEmode.getInstance().cancel_request()
  else if (connectFlag === CONNECT_MODE.WLAN) void LocalNetWorkMode.getInstance().cancel_request()
  else if (connectFlag === CONNECT_MODE.USB) UsbMode.getInstance().leaveAlone(adb_serial_id)
}

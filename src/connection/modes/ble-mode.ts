/** `BLEmode`: finds devices nearby over Bluetooth and connects them, and switches this computer's radios on. */
import { errorText } from '@/base/common/error-text'
import { ConnectionErrorCode, ErrorX } from '@/protocol/common/connection-error'
import { CONNECT_MODE, SCAN_STATE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { handleConnectError } from '../dialog/connect-service-failure'
import { reportNfcConnectResult, startOrStopPingIp, stopNetworkShare } from '../services/connect-service-notices'
import { ConnectionStore } from '../connection-store'
import { logFrom } from '../log'
import type { AdapterReply } from './adapter-status'
import { askConnectService, LINK_TIMEOUT_MS, tellConnectService, type ServiceAnswer } from './connect-service'
import { ConnectionStrategy } from './connection-strategy'
import { connectFoundDevice, isCarriedOut, type ConnectRequest } from './found-device'

const WIFI_DIRECT_TIMEOUT_MS = 4000
const SCAN_TIMED_OUT = -10_007

const log = (operation: string, message: string) => logFrom('BLEmode', operation)(message)

export class BLEmode {
  private static readonly instance = new BLEmode()
  static getInstance = () => BLEmode.instance

  // These go to the connect service, too.
  /** @public */
  stopNetworkShare = stopNetworkShare
  /** @public */
  startOrStopPingIp = startOrStopPingIp
  /** @public */
  reportNfcConnectResult = reportNfcConnectResult

  /** The service reports the devices that it finds through the local server. */
  async start_ble_scan() {
    this.close_ble_scan_timer()
    ConnectionStore.setbleScanState(SCAN_STATE.SCANING)
    ConnectionStore.setBleDevicesList([])
    let answer: ServiceAnswer<AdapterReply> | undefined
    try {
      answer = await askConnectService<AdapterReply>('queryAdapter')
    } catch (error) {
      log('start_ble_scan', errorText(error))
      return ConnectionStore.setbleScanState(SCAN_STATE.TIMEOUT)
    }
    if (!answer) return
    const hindrance = scanHindrance(answer)
    if (hindrance === undefined) await this.scan()
    else if (hindrance !== 'unknown') ConnectionStore.setbleScanState(hindrance)
  }

  private async scan() {
    try {
      const answer = await askConnectService('startScanBrolane')
      if (!answer) return
      if (answer.error === SCAN_TIMED_OUT) return ConnectionStore.setbleScanState(SCAN_STATE.TIMEOUT)
      ConnectionStore.setbleScanState(SCAN_STATE.LIST_DEVICES)
      setSearching(true)
    } catch (error) {
      log('start_ble_scan', errorText(error))
    }
  }

  close_ble_scan_timer() {
    setSearching(false)
  }

  /** Always false: the service ends the scan, and the mode doesn't track it. @public */
  isScanning = () => false

  /** Switches a radio of this computer on. True when that is done. */
  async openBleAndWiFi(target: 'ble' | 'wifi', enable = false): Promise<boolean> {
    try {
      const answer = await askConnectService(enable ? 'enable' : 'open', [target])
      if (answer?.error !== 0) return false
    } catch (error) {
      log('openBleAndWiFi', errorText(error))
      return false
    }
    void this.start_ble_scan()
    const status = ConnectionStrategy.getInstance().observableStatus.value
    if (target === 'ble') status.isBleOpened = true
    else status.isWlanAvaliable = true
    return true
  }

  /** Opens a Wi-Fi Direct network on this computer, and returns what a phone needs to join it. */
  async startWifiDirect(need: boolean) {
    if (!need) throw new Error('not need request')
    const answer = await askConnectService('startWifiDirect', [], { timeout: WIFI_DIRECT_TIMEOUT_MS })
    if (answer?.error !== 0) throw new Error(`startWifiDirect: ${answer?.error}`)
    const { ssid = '', password = '', WifiDirectIp = '', wifiVirtualMacAddress = '' } = answer as Record<string, string>
    return { ssid, password, wifiDirectIp: WifiDirectIp, wifiVirtualMacAddress }
  }

  /** False when the attempt did not begin, or was cancelled or overtaken. It shows its failures itself. */
  async doBleConnect(request: ConnectRequest): Promise<boolean> {
    const id = request.device.id ?? ''
    const result = await connectFoundDevice(
      {
        connectFlag: CONNECT_MODE.BLE,
        deviceId: id,
        link: (connectionId) => askConnectService('connect', [id, connectionId], { timeout: LINK_TIMEOUT_MS }),
        cancel_request: this.cancel_request,
        showError: handleConnectError,
        unreachable: new ErrorX(ConnectionErrorCode.bleRequestFailed),
      },
      request,
    )
    return isCarriedOut(result)
  }

  cancel_request = () => tellConnectService('cancelConnect')
}

const setSearching = (data: boolean) => useCommonStore().SET_DATA_GENERAL({ key: 'isBleSearching', data })

/** Why nothing can be found: undefined when both radios are on, "unknown" when the service doesn't say. */
function scanHindrance({ error, data }: ServiceAnswer<AdapterReply>): SCAN_STATE | 'unknown' | undefined {
  if (error !== 0 || !data) return SCAN_STATE.NOT_SUPPORT
  const { ble, wlan, ble_enable, wlan_enable } = data
  if (ble === undefined || wlan === undefined) return 'unknown'
  if (!ble || !wlan) return SCAN_STATE.NOT_SUPPORT
  if (ble_enable === undefined || wlan_enable === undefined) return 'unknown'
  return ble_enable && wlan_enable ? undefined : SCAN_STATE.NEED_OPEN_WIFI
}

/** An account's name with its middle left out. */
export function maskAccount(account: string | undefined): string {
  return account ? `${account.slice(0, 3)}****${account.slice(-3)}` : ''
}

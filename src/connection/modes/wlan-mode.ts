/** `LocalNetWorkMode`: finds devices in the local network, wireless or wired, and connects them. */
import { errorText } from '@/base/common/error-text'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { readFrame } from '@/protocol/common/local-framing'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { handleConnectError } from '../dialog/connect-service-failure'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { logFrom } from '../log'
import { adapterFacts, type AdapterReply } from './adapter-status'
import { askConnectService, LINK_TIMEOUT_MS, tellConnectService, type ServiceAnswer } from './connect-service'
import { connectFoundDevice, isCarriedOut, type ConnectRequest } from './found-device'

const NOT_ACCEPTED = -10_004
const CANCELLED = -10_005
/** The service's errors that have a text of their own in this mode. */
const TOLD = new Set([NOT_ACCEPTED, -10_001, CANCELLED, -10_013, -10_014, -10_015])
const REFUSED = 1

const log = (operation: string, message: string) => logFrom('LocalNetWorkMode', operation)(message)

export class LocalNetWorkMode {
  private static readonly instance = new LocalNetWorkMode()
  static getInstance = () => LocalNetWorkMode.instance

  /** The service reports the devices that it finds through the local server. */
  async startLocalNetworkScan() {
    log('startLocalNetworkScan', 'start')
    this.close_scan_timer()
    ConnectionStore.setLocalNetworkDevicesList([])
    try {
      const answer = await askConnectService<AdapterReply>('queryAdapter')
      if (!answer) return
      const facts = adapterFacts(answer)
      if (!facts) return log('startLocalNetworkScan', 'queryAdapter response data error ')
      const { wlan, wlan_enable, wiredNet, wiredNet_enable } = facts
      if (!(wlan && wlan_enable) && !(wiredNet && wiredNet_enable)) {
        return log('startLocalNetworkScan', 'wlan not supoort and wired not supoort')
      }
      const started = await askConnectService('startSSDPScan')
      if (!started || started.error) return
      setSearching(true)
    } catch (error) {
      log('startLocalNetworkScan', `StartScan error,maybe http server has been down: ${errorText(error)}`)
    }
  }

  close_scan_timer() {
    setSearching(false)
  }

  /** Always false: the service ends the scan, and the mode doesn't track it. @public */
  isScanning = () => false

  /** False when the attempt did not begin, or was cancelled or overtaken. It shows its failures itself. */
  async doWlanConnect(request: ConnectRequest): Promise<boolean> {
    const deviceId = request.device.deviceId ?? ''
    const result = await connectFoundDevice(
      {
        connectFlag: CONNECT_MODE.WLAN,
        deviceId,
        link: () => askConnectService('connectSSDP', [deviceId], { timeout: LINK_TIMEOUT_MS }),
        cancel_request: this.cancel_request,
        showError,
        unreachable: '',
      },
      request,
    )
    return isCarriedOut(result)
  }

  cancel_request = () => tellConnectService('cancelSSDPConnect')

  /** @public */
  ParseRespondData(text: string): string {
    if (!text.includes('#')) log('ParseRespondData', `Http data format error:${text}`)
    return readFrame(text)
  }
}

const setSearching = (data: boolean) => useCommonStore().SET_DATA_GENERAL({ key: 'isWlanSearching', data })

/** On the local network, "not accepted" always means that the user refused. */
function showError({ error }: ServiceAnswer & { error: number }, record: DeviceRecord, isSilenceConnect: boolean) {
  if (TOLD.has(error)) return handleConnectError({ error, data: REFUSED }, record, isSilenceConnect)
  return ConnectionModal.show_phone_conncect_failed({ deviceType: record.deviceType }, record, '', isSilenceConnect)
}

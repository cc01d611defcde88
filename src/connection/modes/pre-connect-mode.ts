/**
 * `PreConnectMode`: connects phones and tablets of the same account. The connect service knows them, near and far, and
 * may hold a link to some of them already: these are pre-connected.
 */
import { errorText } from '@/base/common/error-text'
import { ConnectionErrorCode, ErrorX } from '@/protocol/common/connection-error'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { OsUtil } from '../services/computer'
import { handleConnectError } from '../dialog/connect-service-failure'
import type { ConnectionErrorFO } from '../attempt/connection-result'
import { ConnectionStore } from '../connection-store'
import { bleIdOf } from '../device/device-ids'
import { HistoryPhoneUtil } from '../device/device-history'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { quorSeverHttpRequest } from '../services/mtp-service'
import { cancelAccountLink, type ServiceAnswer } from './connect-service'
import {
  analysisPreConnectDeviceFailResason,
  analysisPreConnectDeviceListFailResason,
  type PreConnectEntry,
} from './fail-reasons'
import { connectFoundDevice, type ConnectRequest } from './found-device'

/** In ms. */
const SCAN_TIMEOUT = 5000
const NOTICE_TIMEOUT = 10_000
const LINK_TIMEOUT = 60_000
const CONNECT_TIMEOUT = 30_000

const NO_ENTRY = '0'

export interface PreConnectRequest extends ConnectRequest {
  device: PreConnectEntry
}

/** The answer for a program that asked the local server to connect a device. */
export interface OutsideResult {
  code: number
  reason: string | undefined
}

const log = (operation: string, message: string) => logFrom('PreConnectMode', operation)(message)

/** Sends an event to the service. The length in the reply's frame is checked only for strict events. */
const ask = <Data = unknown>(event: string, args: unknown[], timeout: number, isRaw = true) =>
  quorSeverHttpRequest<ServiceAnswer<Data>>(event, ...args, isRaw, { timeout })

export class PreConnectMode {
  private static readonly instance = new PreConnectMode()
  static getInstance = () => PreConnectMode.instance

  /** @public */
  analysisPreConnectDeviceListFailResason = analysisPreConnectDeviceListFailResason
  /** @public */
  analysisPreConnectDeviceFailResason = analysisPreConnectDeviceFailResason

  private lastPushed: PreConnectEntry[] | undefined

  connectDevice(request: PreConnectRequest): Promise<ConnectionErrorFO> {
    const { id = '', deviceType, connectType = '', isConnected } = request.device
    const isOverWlan = OsUtil.isMac() || /wlan/i.test(connectType)
    return connectFoundDevice(
      {
        connectFlag: isOverWlan ? CONNECT_MODE.WLAN : CONNECT_MODE.BLE,
        deviceId: id,
        isPreConnect: true,
        link: (connectionId) =>
          isConnected
            ? this.preconnectConnect(id, connectType, request.autoConnect ? '1' : '0', connectionId)
            : this.doPreconnect(id, deviceType, connectionId),
        cancel_request: this.cancel_request,
        showError: handleConnectError,
        unreachable: new ErrorX(isOverWlan ? ConnectionErrorCode.pingFailed : ConnectionErrorCode.bleRequestFailed),
      },
      request,
    )
  }

  /** Links a device that is not pre-connected, and connects it. The service holds few links: one may have to go first. */
  async doPreconnect(id: string, deviceType?: string, connectionId?: string): Promise<ServiceAnswer | undefined> {
    log('doPreconnect', `start ${id} ${connectionId}`)
    const dropped = this.checkCanDisConnectPreDevice(deviceType)
    if (dropped !== NO_ENTRY) {
      const answer = await ask('preconnect_disconnect', [dropped], NOTICE_TIMEOUT, false)
      if (answer?.error !== 0) return answer
    }
    return ask('preconnect_preconnect-connect', [id], LINK_TIMEOUT)
  }

  preconnectConnect(id: string, connectType: string, autoConnect: '0' | '1', connectionId?: string) {
    log('preconnectConnect', `start ${id} ${connectionId}`)
    return ask('preconnect_connect', [id, connectType, autoConnect], CONNECT_TIMEOUT)
  }

  /** The id of the pre-connected device whose link can be dropped, or "0". */
  checkCanDisConnectPreDevice(deviceType?: string): string {
    const inUse = MobileDeviceManager.getAllDevices().map(({ device }) => bleIdOf(device))
    const list = ConnectionStore.getPreConnectDevicesList() as PreConnectEntry[]
    const idle = list.filter(({ isConnected, id = '' }) => isConnected && !inUse.includes(id))
    if (idle.length <= 1) return idle[0]?.id ?? NO_ENTRY
    const others = idle.filter((entry) => entry.deviceType !== deviceType || !this.isLastConnectSuccDevice(entry.id))
    if (!others.length) log('checkCanDisConnectPreDevice', 'except lastConnectedSameType device , result none')
    return others.at(-1)?.id ?? NO_ENTRY
  }

  isLastConnectSuccDevice(id: string | undefined): boolean {
    return HistoryPhoneUtil.getLastConnectSuccDevice()?.bleId === id
  }

  /** The service pushes its list at every change. */
  keepPushedList(list: PreConnectEntry[]) {
    this.lastPushed = list
  }

  /** Asks the service for its list again; undefined when that fails. */
  async rescanDeviceList(): Promise<ServiceAnswer<PreConnectEntry[]> | undefined> {
    const pushedBefore = this.lastPushed
    try {
      const answer = await ask<PreConnectEntry[]>('preconnect_startScan', [], SCAN_TIMEOUT)
      // A push can overtake the answer, as after a login. The older answer must not undo it: it isn't repeated.
      if (answer?.error === 0) return this.lastPushed === pushedBefore ? answer : { ...answer, data: this.lastPushed }
      log('rescanDeviceList', `error: error:${answer?.error},error_message:${answer?.error_message}`)
    } catch (error) {
      log('rescanDeviceList', `error: ${errorText(error)}`)
    }
    return undefined
  }

  /** Connects a device that another program of this computer asks for. */
  async connectDeviceByDeviceId(deviceId: string): Promise<OutsideResult> {
    const running = runningAttempt()
    if (running) return running
    const entry = await this.findEntry(deviceId)
    if (!entry) return { code: 1002, reason: '未在预连接设备列表中找到当前设备' }

    const connected = MobileDeviceManager.getAllDevices().map(({ device }) => device)
    if (connected.some((device) => bleIdOf(device) === entry.id)) {
      return { code: 0, reason: '当前设备已经连接成功，无须重复连接' }
    }
    const deviceType = entry.deviceType || DeviceType.PHONE
    const inTheWay = connected.find((device) => device.deviceType === deviceType || !MobileDeviceManager.hasRoom())
    if (inTheWay) return { code: 1004, reason: `设备占线，${inTheWay.mobileDeviceName}已连接` }
    const startedMeanwhile = runningAttempt()
    if (startedMeanwhile) return startedMeanwhile
    try {
      const { code, message } = await this.connectDevice({ device: entry })
      return { code, reason: message }
    } catch (error) {
      log('connectDeviceByDeviceId', errorText(error))
      return { code: 1003, reason: '连接失败' }
    }
  }

  private async findEntry(deviceId: string): Promise<PreConnectEntry | undefined> {
    const isMeant = ({ id }: PreConnectEntry) => id === deviceId
    const known = ConnectionStore.getPreConnectDevicesList().find(isMeant)
    if (known) return known
    const answer = await this.rescanDeviceList()
    // A scan that failed says nothing about the devices that are known.
    if (!answer) return undefined
    const list = analysisPreConnectDeviceListFailResason(answer.data)
    ConnectionStore.setPreConnectDevicesList(list)
    return list.find(isMeant)
  }

  /** Has the service look for far devices, too, while the user looks at the list. */
  async enterConnectCenter() {
    try {
      await ask('preconnect_enterConnectCenter', [], NOTICE_TIMEOUT, false)
    } catch (error) {
      log('enterConnectCenter', errorText(error))
    }
  }

  cancel_request = cancelAccountLink
}

function runningAttempt(): OutsideResult | undefined {
  const record = ConnectionStore.get_phoneReadytoConnect()
  if (ConnectionStore.get_connect_state() !== CONNECT_STATE.CONNECTING || !record) return undefined
  const code = record.deviceType === DeviceType.PHONE ? 9001 : 8001
  return { code, reason: `当前${record.mobileDeviceName}正在连接，请稍后在发起连接。` }
}

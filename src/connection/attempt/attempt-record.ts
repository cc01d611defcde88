/**
 * `ConnectBuryingPoint`: the record of the connect attempt that runs now, if one does. Its report is sent nowhere, but
 * everything that connects goes by the record: while it holds a connect type no other attempt may start, and an attempt
 * is over for everybody as soon as the record is cleared or taken by the next one.
 */
import { eventBus } from '@/base/event-bus'
import { errorText } from '@/base/common/error-text'
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { Storage } from '@/base/common/storage'
import {
  CONNECT_STEPS,
  CONNECT_TYPE,
  DUNMERE_SERVICE_STEPS,
  type CONNECT_DIRECTION,
  type ConnectStep,
} from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { OsUtil } from '../services/computer'
import { ConnectionStore } from '../connection-store'
import { logFrom } from '../log'
import { ConnectionStrategy } from '../modes/connection-strategy'
import { frequencyOf, getScene } from '../device/wifi-channels'

/** Steps that mean the attempt ended without a fault, written without the connect type's letter. */
const notFailures = [CONNECT_STEPS, DUNMERE_SERVICE_STEPS].flatMap((catalogue) =>
  Object.values<ConnectStep>(catalogue).flatMap(({ code, result }) =>
    Object.values(result).flatMap(([resultCode, , notAFailure]) => (notAFailure ? [`${code}:${resultCode}`] : [])),
  ),
)

const REPORTED_MODES: Partial<Record<string, string>> = { [CONNECT_MODE.USB]: 'ADB', [CONNECT_MODE.SCAN]: 'QRCODE' }

/** What every new attempt begins with. */
const noAttempt = () => ({
  connectId: '',
  connectType: '' as CONNECT_MODE | '',
  /** In ms; 0 while no attempt runs. */
  startTime: 0,
  connectSteps: [] as string[],
  connectDirection: '' as CONNECT_DIRECTION | '',
  deviceType: DeviceType.PHONE as string,
  phoneDeviceId: '',
  phoneIp: '',
  isAutoConnect: false,
  isForeConnect: '0',
  marketName: '',
})

type Attempt = ReturnType<typeof noAttempt>
type Report = Record<string, string | number | undefined>
const flag = (value: boolean) => (value ? '1' : '0')

export class ConnectBuryingPoint {
  private static readonly instance = new ConnectBuryingPoint()
  static getInstance = () => ConnectBuryingPoint.instance

  private attempt = noAttempt()
  private running?: AbortController
  private computer = { pcDeviceId: '', pcType: '', pcIp: '', pcSsid: '' }
  private pageType = ''

  /** Ends the running attempt, if there is one. */
  initData() {
    this.attempt = noAttempt()
    this.running?.abort()
    this.running = undefined
  }

  /** Starts an attempt, and its clock. */
  setConnectType(type: CONNECT_MODE) {
    this.running?.abort()
    this.running = new AbortController()
    this.attempt.connectType = type
    this.attempt.startTime = Date.now()
  }

  /** Starts an attempt that is never reported. It blocks no other one: the next to start overtakes it. */
  startUnreported(connectionId: string): AbortSignal {
    this.initData()
    this.attempt.connectId = connectionId
    this.attempt.isAutoConnect = true
    this.running = new AbortController()
    return this.running.signal
  }

  /** Aborted when the current attempt ends, for whatever reason. Undefined while no attempt runs. */
  getSignal = (): AbortSignal | undefined => this.running?.signal

  getConnectId = () => this.attempt.connectId
  getConnectType = () => this.attempt.connectType
  getDeviceType = () => this.attempt.deviceType
  getIsAutoConnect = () => this.attempt.isAutoConnect
  getStartTime = () => this.attempt.startTime
  getConnectSteps = () => this.attempt.connectSteps.join('_')
  getPageType = () => this.pageType

  setConnectId = (id?: string) => void (this.attempt.connectId = id ?? '')
  setConnectDirection = (direction: CONNECT_DIRECTION) => void (this.attempt.connectDirection = direction)
  setDeviceType = (type?: string) => void (this.attempt.deviceType = type || DeviceType.PHONE)
  setPhoneDeviceId = (id?: string) => void (this.attempt.phoneDeviceId = id ?? '')
  setPhoneIp = (ip?: string) => void (this.attempt.phoneIp = ip ?? '')
  setIsAutoConnect = (isAutoConnect?: boolean) => void (this.attempt.isAutoConnect = Boolean(isAutoConnect))
  setIsForeConnect = (isForeConnect?: string) => void (this.attempt.isForeConnect = isForeConnect ?? '')
  setMarketName = (name?: string) => void (this.attempt.marketName = name ?? '')

  // These values are kept from one attempt to the next.
  setPcDeviceId = (id?: string) => void (this.computer.pcDeviceId = id ?? '')
  /** @public */
  setPcType = (type?: string) => void (this.computer.pcType = type ?? '')
  setPcIp = (addresses: string[] = []) => void (this.computer.pcIp = JSON.stringify(addresses))
  setPcSsid = (ssid?: string) => void (this.computer.pcSsid = ssid ?? '')
  /** The connection screen from which the user connects. */
  setPageType = (type?: string) => void (this.pageType = type ?? '')

  /** Notes a step of the running attempt, or several in the connect service's own form. */
  setConnectSteps(step: ConnectStep | string, result = 'OK') {
    const { connectType, connectSteps } = this.attempt
    if (!connectType) return
    const text = typeof step === 'string' ? step : `${step.code}:${step.result[result]?.[0]}`
    const pieces = text.split('_').filter((piece) => piece)
    connectSteps.push(...pieces.map((piece) => `${CONNECT_TYPE[connectType] ?? ''}${piece}`))
  }

  /** Whether an attempt with these steps has failed, rather than been ended by the user, the phone's state or a version. */
  checkBuryingPoint = (steps: string) => !notFailures.some((piece) => steps.includes(piece))

  getOtherDevice(deviceType: string): DeviceRecord | null {
    return ConnectionStore.getCurrentDevice(deviceType === DeviceType.PAD ? DeviceType.PHONE : DeviceType.PAD)
  }

  /** Ends the current attempt and reports it. The next attempt may start while the report is still being filled in. */
  async sendBuryingPoint(extra: Report) {
    const attempt = this.attempt
    this.initData()
    if (!attempt.connectType) return
    const report = this.report(attempt, extra)
    await addAdapterFacts(report)
    await addSystemStatus(report)
    logFrom('ConnectBuryingPoint')(JSON.stringify(report))
    sendTask({ eventId: CONNECT_DATA_ANALYTICS_SINGLE_EVENT.PC_CONNECT_RESULT, params: report })
  }

  private report(attempt: Attempt, extra: Report): Report {
    const steps = attempt.connectSteps.join('_')
    const report: Report = {
      connection_id: attempt.connectId,
      connection_type: REPORTED_MODES[attempt.connectType] ?? attempt.connectType,
      device_type: attempt.deviceType,
      connect_result: '',
      connection_direction: attempt.connectDirection,
      connection_steps: steps,
      fail_reason: attempt.connectSteps.at(-1),
      pc_type: this.computer.pcType || (OsUtil.isMac() ? 'Mac' : 'Windows'),
      pc_ssid: this.computer.pcSsid,
      pc_ip: this.computer.pcIp,
      phone_ip: attempt.phoneIp,
      pc_device_id: this.computer.pcDeviceId,
      phone_device_id: attempt.phoneDeviceId,
      is_automatic: '',
      is_first_connect: '',
      is_bind_phone: '',
      version: '2.2',
      duration: extra.connect_result === '1' ? String(Date.now() - attempt.startTime) : '',
      is_vpn: '0',
      product: '',
      connect_unique_id: `${(Storage.getItem('newDeviceId') ?? '').slice(0, 6)}_${attempt.startTime}`,
      other_device: this.getOtherDevice(attempt.deviceType)?.product ?? '',
      is_auto_connect: flag(attempt.isAutoConnect),
      page_type: this.pageType,
      is_fore_connect: attempt.isForeConnect,
      market_name: attempt.marketName,
      version_succ_count: '0',
      if_net: flag(ConnectionStore.getNetStatus()),
      phone_wifip2: -1,
      phone_channel: -1,
      phone_wlan: -1,
      phone_wlan_channel: -1,
      phone_ssid: '',
      pc_blue: '',
      wifi: '',
      current_scene: '',
      pc_wifi: -1,
      pc_channel: -1,
      firewall: '',
      hotspot_fre: '',
      hotspot_share: '',
      projection_com: '',
      ...extra,
    }
    if (report.connect_result !== '1' && !this.checkBuryingPoint(steps)) report.connect_result = '-1'
    return report
  }
}

eventBus.on('adapters-checked', ({ wlanName, pcIp }) => {
  ConnectBuryingPoint.getInstance().setPcSsid(wlanName)
  ConnectBuryingPoint.getInstance().setPcIp(pcIp)
})

async function addAdapterFacts(report: Report) {
  try {
    const { isVPNOpened, isBleOpened, isWlanAvaliable, wlanChannel } =
      await ConnectionStrategy.getInstance().checkBleWlanModule()
    const frequency = wlanChannel > 0 ? frequencyOf(wlanChannel) : -1
    Object.assign(report, {
      is_vpn: flag(isVPNOpened),
      pc_blue: flag(isBleOpened),
      wifi: flag(isWlanAvaliable),
      pc_wifi: frequency,
      pc_channel: wlanChannel,
      current_scene: getScene(frequency, Number(report.phone_wifip2)),
    })
  } catch (error) {
    logFrom('ConnectBuryingPoint', 'adapters')(errorText(error))
  }
}

async function addSystemStatus(report: Report) {
  try {
    const { firewall, hotspot_fre, hotspot_share, projection_com } =
      await ConnectionStrategy.getInstance().getSystemStatus()
    Object.assign(report, {
      firewall: flag(firewall),
      hotspot_fre,
      hotspot_share: hotspot_share === 'Bluetooth' ? '1' : '2',
      projection_com: flag(projection_com),
    })
  } catch (error) {
    logFrom('ConnectBuryingPoint', 'systemStatus')(errorText(error))
  }
}

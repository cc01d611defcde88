/**
 * `AutoConnectManager`: connects devices of the same account without the user, at the start and whenever the connect
 * service reports that it holds a link to them.
 */
import { Storage } from '@/base/common/storage'
import { eventBus } from '@/base/event-bus'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { setStartAutoConnectOnBoot, startAutoConnectOnBoot } from '../device/auto-connect-switch'
import { ConnectionErrorCodeFO } from '../attempt/connection-result'
import { isScreenLocked } from '../attempt/phone-check'
import { ConnectionStore } from '../connection-store'
import { HistoryPhoneUtil } from '../device/device-history'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { MODAL_PAGE } from '../dialog/modal-pages'
import { isAttemptRunning, untilFree } from './attempt'
import type { PreConnectEntry } from './fail-reasons'
import { PreConnectMode } from './pre-connect-mode'

export enum AUTO_CONNECT_DIALOG {
  /** Several devices could be connected, and none of them was connected last. */
  DIALOG_CHOOSE = 'DIALOG_CHOOSE',
  DIALOG_NOT_CONNECT = 'DIALOG_NOT_CONNECT',
  DIALOG_NO_DEVICE = 'DIALOG_NO_DEVICE',
}

/** In ms. */
export const AUTO_CONNECT_TIMES = {
  /** How long until the screen forgets a device that isn't connected. */
  forgetting: 100,
}

type Type = DeviceType.PHONE | DeviceType.PAD
const log = (operation: string, message: string) => logFrom('AutoConnectManager', operation)(message)
const isPad = ({ deviceType }: PreConnectEntry) => deviceType === DeviceType.PAD

export class AutoConnectManager {
  private static readonly instance = new AutoConnectManager()
  static getInstance = () => AutoConnectManager.instance

  /** @public */
  readonly startAutoConnectOnBoot = startAutoConnectOnBoot
  setStartAutoConnectOnBoot = setStartAutoConnectOnBoot

  /** Connects what may be connected of the list, one device after the other, and shows nothing. */
  async startAutoConnectFlowOnBoot(list: PreConnectEntry[]): Promise<AUTO_CONNECT_DIALOG | true | undefined> {
    const hindrance = findHindrance()
    if (hindrance) return declined(hindrance)
    if (Storage.getItem('connectFlag') === CONNECT_MODE.USB) return declined('last connect is USB, not aotu connect')
    log('startAutoConnectFlowOnBoot', `${JSON.stringify(startAutoConnectOnBoot)} ${list.length}`)

    const chosen = list.length === 1 ? list : this.filterNeedAutoConnectDevices(list)
    if (!chosen.length) return AUTO_CONNECT_DIALOG.DIALOG_CHOOSE
    const results: ConnectionErrorCodeFO[] = []
    for (const entry of chosen) {
      // Several devices may come at the same moment, as when the computer wakes up.
      await untilFree()
      if (!this.isAllowStartAutoConnect(entry.deviceType)) continue
      // Connecting the previous device took time, and this one may have gone meanwhile.
      const device = this.getUpToDataDevice(entry)
      if (!device?.isConnected) {
        log('startAutoConnectFlowOnBoot', `${entry.id} is no longer pre-connected`)
        continue
      }
      const { code, origin } = await connectSilently(device)
      results.push(code)
      if (isScreenLocked(origin)) eventBus.emit('device-missing', absentRecord(device))
    }
    const isFailed = results.length > 0 && !results.includes(ConnectionErrorCodeFO.Success)
    return isFailed ? AUTO_CONNECT_DIALOG.DIALOG_NOT_CONNECT : true
  }

  filterPreConnectedDevice(list?: PreConnectEntry[]): PreConnectEntry[] {
    return (list ?? []).filter(({ isConnected }) => isConnected)
  }

  /** The devices that have become pre-connected between the two lists. */
  checkPreConnectedDevices(newList?: PreConnectEntry[], oldList?: PreConnectEntry[]): PreConnectEntry[] {
    const before = new Set(this.filterPreConnectedDevice(oldList).map(({ id }) => id))
    return this.filterPreConnectedDevice(newList).filter(({ id }) => !before.has(id))
  }

  /** Sorts the list in place, phones first. */
  sortDeviceTypes(list: PreConnectEntry[]): PreConnectEntry[] {
    return list.sort((one, other) => Number(isPad(one)) - Number(isPad(other)))
  }

  /** At most one phone and one tablet: the only one of its type, or the one that was connected last. */
  filterNeedAutoConnectDevices(list: PreConnectEntry[]): PreConnectEntry[] {
    return [DeviceType.PHONE, DeviceType.PAD].flatMap((type) => {
      const group = list.filter(({ deviceType }) => deviceType === type)
      return group.length > 1 ? this.checkLastTimeConnectDevices(group).slice(0, 1) : group
    })
  }

  /** The phone and the tablet that were connected last, as far as they are in the list. */
  checkLastTimeConnectDevices(list: PreConnectEntry[]): PreConnectEntry[] {
    return [DeviceType.PHONE, DeviceType.PAD].flatMap((type) => {
      const remembered = rememberedId(HistoryPhoneUtil.getLastConnectDevice(type))
      const found = remembered ? list.find(({ id }) => id === remembered) : undefined
      if (found) log('checkLastTimeConnectDevices', `${type} ${found.id}`)
      return found ? [found] : []
    })
  }

  isAllowStartAutoConnect(deviceType?: string): boolean {
    if (isAttemptRunning() || !MobileDeviceManager.hasRoom()) return false
    if (MobileDeviceManager.getMobileDevice({ deviceType })) return false
    return startAutoConnectOnBoot[deviceType as Type] ?? false
  }

  /** The entry as the store has it now. */
  getUpToDataDevice({ id }: PreConnectEntry): PreConnectEntry | null {
    return ConnectionStore.getPreConnectDevicesList().find((entry) => entry.id === id) ?? null
  }

  /** Remembers whether the device may be connected without the user. */
  setAutoConnectFlag(autoConnect: boolean, device: DeviceRecord) {
    const connected = MobileDeviceManager.getMobileDevice(device)
    if (connected) {
      connected.device.autoConnect = autoConnect
      ConnectionStore.updateDevice(connected.device)
      return HistoryPhoneUtil.setLastConnectDevice(connected.device)
    }
    const last = HistoryPhoneUtil.getLastConnectDevice(device.deviceType)
    const remembered = last && Object.keys(last).length ? last : device
    HistoryPhoneUtil.setLastConnectDevice({ ...remembered, autoConnect })
    setTimeout(() => {
      const other = MobileDeviceManager.getMobileDevice({ deviceType: device.deviceType })
      ConnectionStore.setCurrentShowDevice(device.deviceType, other?.device ?? null)
    }, AUTO_CONNECT_TIMES.forgetting)
  }
}

export const connectSilently = (device: PreConnectEntry) =>
  PreConnectMode.getInstance().connectDevice({ device, isSilenceConnect: true, autoConnect: true })

/** The reason why nothing may be connected automatically now, if there is one. */
export function findHindrance(): string | undefined {
  const { show, pageName } = ConnectionStore.getconnectionModal()
  if (show && pageName === MODAL_PAGE.MULTI_CONNECT.name) return pageName
  return Storage.has('LoginDevice') && !Storage.getItem('LoginDevice') ? 'LoginDevice is off' : undefined
}

const absentRecord = ({ id, deviceName, deviceType }: PreConnectEntry): DeviceRecord => ({
  bleId: id,
  mobileDeviceName: deviceName,
  deviceType: deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE,
})

function declined(reason: string): undefined {
  log('startAutoConnectFlowOnBoot', reason)
}

/** The id under which the connect service lists a device that was connected before. */
function rememberedId(record: DeviceRecord | null): string {
  if (!record) return ''
  if (record.isPreConnect) return record.pre?.id ?? ''
  if (record.connectFlag === CONNECT_MODE.BLE) return record.ble?.id ?? ''
  if (record.connectFlag === CONNECT_MODE.WLAN) return record.wlan?.deviceId ?? ''
  return record.bleId ?? ''
}

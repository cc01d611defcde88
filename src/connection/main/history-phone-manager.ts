/** Remembers across runs which phone and which pad were connected last, and whether they are to be connected again. */
import { join } from 'node:path'
import { openStoreFile, type StoreFile } from '@/base/main/store-file'
import { app } from '@/platform/main/app'
import { appPaths } from '@/platform/main/app-paths'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'

const KEYS = {
  devices: 'phone',
  lastPhone: 'last_time_phone',
  lastPad: 'last_time_pad',
  lastType: 'last_connect_succ_device_type',
} as const

/** Nothing in this store is secret. */
const UNSEALED = { keys: [], close: (text: string) => text, open: (text: string) => text }

const keyOf = (type?: string) => (type === DeviceType.PAD ? KEYS.lastPad : KEYS.lastPhone)
/** Older stores hold 1. */
const isSet = (flag: unknown) => flag === true || flag === 1

export class HistoryPhoneManager {
  private static instance: HistoryPhoneManager | undefined

  static getInstance(): HistoryPhoneManager {
    if (!HistoryPhoneManager.instance) {
      const store = openStoreFile(join(appPaths.userData, 'historyPhone.json'), UNSEALED)
      app.beforeEnd(() => store.flush())
      HistoryPhoneManager.instance = new HistoryPhoneManager(store)
    }
    return HistoryPhoneManager.instance
  }

  private readonly store: Pick<StoreFile, 'getItem' | 'setItem' | 'has'>

  constructor(store: Pick<StoreFile, 'getItem' | 'setItem' | 'has'>) {
    this.store = store
    const begin = (key: string, value: unknown) => store.has(key) || store.setItem(key, value)
    begin(KEYS.devices, [])
    begin(KEYS.lastPhone, {})
    begin(KEYS.lastType, DeviceType.PHONE)
  }

  // The devices connected last.

  /** The empty record of a first start counts as a phone. */
  isHistoryDeviceEmpty = () => !this.store.has(KEYS.lastPhone) || !this.store.has(KEYS.lastPad)

  getLastConnectDevice(type?: string): DeviceRecord | null {
    return (this.store.getItem(keyOf(type)) as DeviceRecord | undefined) ?? null
  }

  /** With the flag, the type of the last connection stays as it was. */
  setLastConnectDevice(record: DeviceRecord, keepsType = false) {
    record.connectState = CONNECT_STATE.UNCONNECT
    this.store.setItem(keyOf(record.deviceType), record)
    if (!keepsType) this.store.setItem(KEYS.lastType, record.deviceType || DeviceType.PHONE)
  }

  getLastConnectDeviceType(): DeviceType | null {
    return (this.store.getItem(KEYS.lastType) as DeviceType | undefined) ?? null
  }

  haveAutoConnectDevice = (type?: string) => isSet(this.getLastConnectDevice(type)?.autoConnect)

  getAutoConnectDevice = (type?: string) => (this.haveAutoConnectDevice(type) ? this.getLastConnectDevice(type) : null)

  setAutoConnectDevice(record: DeviceRecord) {
    if (record.mobileDeviceId) record.autoConnect = true
    this.setLastConnectDevice(record)
  }

  // The list of all devices, told apart by `device_id`.

  getAllHistoryPhones(): DeviceRecord[] {
    return (this.store.getItem(KEYS.devices) as DeviceRecord[] | undefined) ?? []
  }

  getAllHistoryAutoConnectPhones = () => this.getAllHistoryPhones().filter(({ autoConnect }) => isSet(autoConnect))

  /** Looks the phone up by its own id or, given a mode, by the id under which that mode found it. */
  isPhoneExistInHistory(deviceId: string, mode?: 'wlan' | 'ble'): boolean {
    if (!deviceId) return false
    return this.getAllHistoryPhones().some((device) => {
      const found = mode && device[mode]
      return device.device_id === deviceId || found?.id === deviceId || found?.deviceId === deviceId
    })
  }

  addHistoryPhone(record: DeviceRecord) {
    const devices = this.getAllHistoryPhones()
    const isKnown = devices.some(({ device_id }) => device_id === record.device_id)
    const merged = devices.map((device) => (device.device_id === record.device_id ? { ...device, ...record } : device))
    const list = isKnown ? merged : [...devices, record]
    globalThis.__log?.info(`history phone list: ${JSON.stringify(list)}`)
    this.store.setItem(KEYS.devices, list)
  }

  deleteHistoryPhone(deviceId: string) {
    this.changeFirst(deviceId, () => [])
  }

  updateHistoryPhone(deviceId: string, fields: Partial<DeviceRecord>) {
    this.changeFirst(deviceId, (device) => [{ ...device, ...fields }])
  }

  setPhoneAutoConnect(deviceId: string, autoConnect: boolean) {
    this.updateHistoryPhone(deviceId, { autoConnect })
  }

  private changeFirst(deviceId: string, change: (device: DeviceRecord) => DeviceRecord[]) {
    const devices = this.getAllHistoryPhones()
    const at = devices.findIndex(({ device_id }) => device_id === deviceId)
    if (at < 0) return
    devices.splice(at, 1, ...change(devices[at]!))
    this.store.setItem(KEYS.devices, devices)
  }
}

/** Settings of each device: under a setting's key `Storage` holds a list with one entry for each device. */
import { Storage } from '@/base/common/storage'
import { commonLog } from '@/base/common/log'

export interface DeviceSetting<T = unknown> {
  deviceId: string
  value: T
}

export function setStorageInfo(deviceId: string | undefined, key: string, value: unknown) {
  const id = deviceId ?? ''
  commonLog(`[setStorageInfo][${id}][${key}][${value}]$$`)
  const settings = Storage.getItem<DeviceSetting[]>(key) ?? []
  const known = settings.filter((setting) => setting.deviceId === id)
  for (const setting of known) setting.value = value
  Storage.setItem(key, known.length ? settings : [...settings, { deviceId: id, value }])
}

/** The entry whose device id contains this one. */
export function findDeviceSetting<T>(deviceId: string | undefined, key: string): T | undefined {
  const settings = Storage.getItem<DeviceSetting<T>[]>(key) ?? []
  return settings.find((setting) => setting.deviceId.includes(deviceId ?? ''))?.value
}

/** Settings of each device: under a setting's key `Storage` holds a list with one entry for each device. */
import { commonLog } from '@/base/common/log'
import { Storage, type KeyHolding, type StoredValues } from '@/base/common/storage'

export interface DeviceSetting<T = unknown> {
  deviceId: string
  value: T
}

export type DeviceSettingKey = KeyHolding<DeviceSetting[]>
export type DeviceSettingValue<K extends DeviceSettingKey> = StoredValues[K][number]['value']

export function setStorageInfo<K extends DeviceSettingKey>(
  deviceId: string | undefined,
  key: K,
  value: DeviceSettingValue<K>,
) {
  const id = deviceId ?? ''
  commonLog(`[setStorageInfo][${id}][${key}][${value}]$$`)
  const settings = entriesOf(key)
  const known = settings.filter((setting) => setting.deviceId === id)
  for (const setting of known) setting.value = value
  Storage.setItem(key, (known.length ? settings : [...settings, { deviceId: id, value }]) as StoredValues[K])
}

export function getDeviceSetting<K extends DeviceSettingKey>(
  deviceId: string | undefined,
  key: K,
): DeviceSettingValue<K> | undefined {
  return entriesOf(key).find((setting) => setting.deviceId === deviceId)?.value
}

/** What is no list of entries counts as none, and is replaced at the next change. */
function entriesOf<K extends DeviceSettingKey>(key: K): DeviceSetting<DeviceSettingValue<K>>[] {
  const entries = Storage.getItem(key)
  return Array.isArray(entries) ? entries.filter((entry) => typeof entry?.deviceId === 'string') : []
}

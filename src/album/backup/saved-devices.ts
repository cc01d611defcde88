/** Keeps each device's backup record from one run of the program to the next. */
import { Storage } from '@/base/common/storage'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { BACKUP_STATUS, DEFAULT_DEVICE, type BackupRecord } from '@/state/backup-record'

declare module '@/base/common/storage' {
  interface StoredValues {
    /** By device key. A record holds the fields saved for it so far. */
    BACKUP_DEVICES_KEY: Record<string, Partial<BackupRecord>>
  }
}

/** A running backup reports every file; it is saved at most this often, for all devices together. */
const PROGRESS_SAVE_MS = 500

let progressSavedAt = 0

export function buildDeviceName(
  device: Partial<Pick<DeviceRecord, 'model' | 'mobileDeviceName' | 'device_id'>>,
): string {
  return `${device.model || device.mobileDeviceName || ' '}+${device.device_id || ' '}`
}

export const getDeviceInfo = (deviceName: string) => Storage.getItem('BACKUP_DEVICES_KEY')?.[deviceName]

export function initDeviceInfo(deviceName: string): BackupRecord {
  const record = { ...DEFAULT_DEVICE, deviceName }
  saveDeviceInfo(deviceName, record)
  return record
}

export function saveDeviceInfo(deviceName: string, record: Partial<BackupRecord>) {
  if (record.status === BACKUP_STATUS.BACKUP_DOING) {
    if (Date.now() - progressSavedAt < PROGRESS_SAVE_MS) return
    progressSavedAt = Date.now()
  }
  const devices = Storage.getItem('BACKUP_DEVICES_KEY') ?? {}
  Storage.setItem('BACKUP_DEVICES_KEY', { ...devices, [deviceName]: { ...devices[deviceName], ...record } })
}

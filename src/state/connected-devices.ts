/**
 * The connected phones and tablets, so far as the stores, the language manager and the shell helpers talk to them. The
 * connection core stands above this folder and hands in its registry.
 */
import type { DeviceRecord } from '@/protocol/common/device-record'

export interface ConnectedDevice {
  device: DeviceRecord
  /** Sends a text frame to the phone. */
  sendMessage(text: string): void
  /** Asks the phone for fresh storage figures. */
  updateStorage(): void
  /** The channel to the device's mirroring program. */
  quorScreenServer: {
    sendMsg(name: string, data: unknown): void
    on(name: string, handler: (body: string) => void): unknown
  }
}

export interface ConnectedDevices {
  /** Phones first. */
  getAllDevices(): ConnectedDevice[]
  /** The first phone, else the first tablet. */
  getConnectMobileDevice(): ConnectedDevice | undefined
  getMobileDevice(wanted: { deviceType?: string; mobileDeviceId?: string }): ConnectedDevice | undefined
}

export let connectedDevices: ConnectedDevices = {
  getAllDevices: () => [],
  getConnectMobileDevice: () => undefined,
  getMobileDevice: () => undefined,
}

export function setConnectedDevices(registry: ConnectedDevices) {
  connectedDevices = registry
}

/**
 * A device's channels to the native helper programs. The mirroring feature stands above this folder and owns them, so it
 * injects the function that makes them.
 */
import type { MobileDevice } from './mobile-device'

export interface HelperChannel {
  /** The `mobileDeviceId` of the device that the program serves. */
  readonly deviceId?: string
  readonly runningStatus: 'STARTED' | 'STARTING' | 'STOPPED'
  on(name: string, listener: (payload: string) => void): () => void
  removeAllListeners(name: string): void
  sendMsg(name: string, payload?: unknown): void
  invoke(name: string, payload?: unknown, timeout?: number): Promise<unknown>
  registerRPC(name: string, answer: (payload: string) => unknown): void
  removeRPC(name: string): void
  open(parameters?: unknown): Promise<unknown>
}

/** The channel to the program that mirrors the device. Its states are reactive. */
export interface MirrorChannel extends HelperChannel {
  readonly connectionStatus: 'CONNECTED' | 'CONNECTING' | 'DISCONNECTED'
  readonly processAlive: boolean
  /** The device is connected, and its record is complete. */
  attach(): void
  /** The connection has ended. On a switch between network and USB the program waits for the next one. */
  detach(isLinkSwitch: boolean): void
  /** The phone is being asked whether it may be mirrored. */
  countRequest(): void
  open(device: MobileDevice): Promise<unknown>
  close(mobileDeviceId: string): Promise<unknown>
  /** Asks the program to bring its window back. */
  notifyRestore(): void
}

export interface DeviceChannels {
  quorScreenServer: MirrorChannel
  // These three are shared by all devices. macOS and the web build have none.
  keyboardMouseCoordinationServer?: HelperChannel
  xdfsApplicationServer?: HelperChannel
  xdfsApplicationClient?: HelperChannel
  /** The folder into which the file bridge puts files. */
  xdfsPath: string
}

let provider: ((device: MobileDevice) => DeviceChannels) | undefined

export function provideDeviceChannels(make: (device: MobileDevice) => DeviceChannels) {
  provider = make
}

export function makeDeviceChannels(device: MobileDevice): DeviceChannels {
  if (!provider) throw new Error('No device can be made before provideDeviceChannels (tests: provideTestChannels)')
  return provider(device)
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The phone and the helper programs know of each other. */
    'helpers:device-ready': (device: MobileDevice) => void
    /** The relay reports that its counterpart on a phone has connected. */
    'helpers:phone-app-connected': (payload: string) => void
    'helpers:device-gone': (device: MobileDevice) => void
  }
}

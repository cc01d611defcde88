/**
 * What connecting a phone asks of features that stand above it: mirroring, coordination, the ways of finding a device,
 * dialogs and routes. The main window's page hands them in at its start. Without them a phone is connected all the same.
 */
import type { DeviceType } from '@/protocol/common/vocabulary'
import type { MobileDevice } from './device/mobile-device'

/** A device's channel to one native helper program. */
export interface HelperChannel {
  /** The `mobileDeviceId` of the device that the program serves. */
  readonly deviceId?: string
  /** What the program told of itself. */
  readonly baseInfo?: { version?: number }
  on(name: string, listener: (payload: string) => void): () => void
  sendMsg(name: string, payload?: unknown): void
  invoke(name: string, payload?: unknown, timeout?: number): Promise<unknown>
  registerRPC(name: string, answer: (payload: string) => unknown): void
  open(parameters?: unknown): Promise<unknown>
}

/** The channel to the program that mirrors the device. */
export interface MirrorChannel extends HelperChannel {
  readonly runningStatus: 'STARTED' | 'STARTING' | 'STOPPED'
  readonly processAlive: boolean
  open(device: MobileDevice): Promise<unknown>
  close(mobileDeviceId: string): Promise<unknown>
  /** Asks the program to bring its window back. */
  notifyRestore?(): void
}

export interface MirrorChannelClass {
  new (device: MobileDevice): MirrorChannel
  /** When the user last asked to mirror, in ms. */
  clickTime?: number
}

export interface Surroundings {
  MirrorChannel: MirrorChannelClass
  /** Tells the mouse and keyboard relay that a device has gone. */
  mobileDeviceDisconnected(device: MobileDevice, gone: { mobileDeviceId: string }): void
  /** The phone and the helper programs know of each other: coordination that was waiting for that may begin. */
  KMCSReadied(device: MobileDevice): void
  /** Takes the relay's word that its counterpart on a phone has come. */
  phoneBizAppConnected(payload: string): void
  /** The folder into which the file-system bridge puts files. */
  getXdfsPath(): string
  /** Offers to upgrade the phone-side apps, by package names and the phone's address. */
  offerPhoneUpgrade(files: string[], baseUrl: string): void
  /** The state of the photo backup of the connected device; 2 while it runs. */
  getBackupStatus(deviceType: DeviceType | undefined): number | undefined
}

/** Stands for the mirroring program's channel where there is none. */
class NoMirrorChannel implements MirrorChannel {
  static clickTime?: number
  readonly runningStatus = 'STOPPED'
  readonly processAlive = false
  on = () => () => {}
  sendMsg() {}
  registerRPC() {}
  invoke = () => Promise.reject(new Error('No mirroring program'))
  open = () => Promise.reject(new Error('No mirroring program'))
  close = () => Promise.resolve()
}

export const surroundings: Surroundings = {
  MirrorChannel: NoMirrorChannel,
  mobileDeviceDisconnected() {},
  KMCSReadied() {},
  phoneBizAppConnected() {},
  getXdfsPath: () => '',
  offerPhoneUpgrade() {},
  getBackupStatus: () => undefined,
}

export function surroundConnection(given: Partial<Surroundings>) {
  Object.assign(surroundings, given)
}

/**
 * The one owner of adb: knows which devices are attached by USB, tells the main window, and brings phones up for a
 * connection. Whatever changes what is attached or brought up is a job in one queue.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { PORTS } from '@/base/common/ports'
import { findProcessPath } from '@/base/main/processes'
import type { PageHandle } from '@/platform/main/channels'
import type { Args, ToPage } from '@/platform/common/channels'
import { isMac } from '@/platform/main/facts'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { AdbClient } from './adb/adb-client'
import { ownAdb, startAdbServer } from './adb/start-server'
import type { DeviceTracker } from './adb/track-devices'
import { readFacts } from './device-facts'
import { log } from './device-manager-log'
import { JobQueue } from './job-queue'

/** In ms. */
export const TRACKING_TIMES = {
  /** Before tracking starts again after the adb server has gone. */
  again: 500,
  /** Until a killed adb server has let go of the devices. */
  afterKill: 5000,
  /** A device that has just come needs a moment until it answers. */
  refresh: 100,
}

/** Older adb servers can't do what the bring-up needs. */
const LOWEST_SERVER_VERSION = 39
/** Each device has the four local ports from its base port on. */
const PORT_STEP = 100

export interface DeviceManagerSettings {
  adbPort: number
  startAdb(): Promise<unknown>
  /** The base port of the first device. */
  firstPort: number
}

export class DeviceManager {
  private static instance: DeviceManager | undefined

  /** The first call creates the manager and starts watching for devices. */
  static getInstance(): DeviceManager {
    if (!DeviceManager.instance) {
      const adbPort = Number(process.env.ANDROID_ADB_SERVER_PORT) || PORTS.adbServer
      DeviceManager.instance = new DeviceManager({
        adbPort,
        startAdb: () => startAdbServer(adbPort),
        firstPort: ConnectionConstants.connectionServerPort,
      })
      void DeviceManager.instance.startTracking()
    }
    return DeviceManager.instance
  }

  readonly adb: AdbClient
  /** Names of the packages with which the phone that was last found too old can be upgraded. */
  updateFiles: string[] = []
  private readonly firstPort: number
  private readonly queue = new JobQueue()
  /** By adb serial: the device's base port, and when it was attached. */
  private readonly portMap = new Map<string, { port: number; since: number }>()
  private devices: AdbDeviceEntry[] = []
  private currentPort: number
  private webContent: PageHandle | undefined
  private tracker: DeviceTracker | undefined
  private isRestarting = false

  constructor({ adbPort, startAdb, firstPort }: DeviceManagerSettings) {
    this.adb = new AdbClient({ host: '127.0.0.1', port: adbPort, startServer: startAdb })
    this.firstPort = firstPort
    this.currentPort = firstPort
  }

  /** Sets the page that all reports go to. A reloaded page is sent the device list again. */
  setWebContent(page: PageHandle) {
    this.webContent = page
    if (this.devices.length) this.addUpdateJob()
  }

  /** @public */
  getWebContent = () => this.webContent

  report<C extends keyof ToPage>(channel: C, ...args: Args<ToPage[C]>) {
    if (this.webContent && !this.webContent.isDestroyed()) this.webContent.send(channel, ...args)
  }

  /** The devices of the last refresh. An empty list starts a new refresh, for the next caller. */
  getDevices(): AdbDeviceEntry[] {
    if (!this.devices.length) this.addUpdateJob(false)
    return this.devices
  }

  /** The first of the device's four local ports. */
  getPort = (serial: string) => this.portMap.get(serial)?.port ?? this.firstPort

  /** When the device was attached, in ms; undefined when it isn't. Forwards made before that time are gone. */
  attachedSince(serial: string): number | undefined {
    return this.devices.some(({ id }) => id === serial) ? this.portMap.get(serial)?.since : undefined
  }

  /** The base port that was forwarded last. */
  getCurrentPort = () => this.currentPort
  setCurrentPort(port: number) {
    this.currentPort = port
  }

  addUpdateJob(isReported = true) {
    // A refresh that an adb restart drops is repeated when the devices come back.
    this.queue.add(() => this.update(isReported)).catch(() => {})
  }

  /** Queues the bring-up of a phone. Rejects when that fails, or when adb is restarted first. */
  addConnectJob(bringUp: () => Promise<void>): Promise<void> {
    return this.queue.add(bringUp)
  }

  async startTracking() {
    try {
      const version = await this.adb.version()
      if (version < LOWEST_SERVER_VERSION) await this.replaceServer(version)
      else await this.track()
    } catch (error) {
      log('tracking could not be started: ', error)
    }
  }

  /** Stops watching for devices, in tests and when the program ends. */
  stopTracking() {
    this.tracker?.end()
  }

  /** Kills an adb server that has lost a device. Tracking restarts by itself and finds every attached device again. */
  async restart() {
    if (this.isRestarting) return
    this.isRestarting = true
    this.report(ConnectionRendererEvent.UPDATE_DEVICE_LIST, [])
    this.devices = []
    this.queue.clear()
    this.portMap.clear()
    this.updateFiles = []
    try {
      await this.adb.kill()
      log('[restart] ADB kill successfully')
    } catch (error) {
      log('[restart] ADB kill failed: ', error)
    }
    this.isRestarting = false
  }

  /** Makes sure that the running adb server is the program's own one, then watches it. */
  async eqExecutablePath(): Promise<DeviceTracker> {
    try {
      const running = await findProcessPath('adb.exe')
      const own = isMac() ? '' : `${ownAdb()}.exe`
      if (running && running !== own) {
        log(`another adb is running: ${running}, own: ${own}`)
        await this.adb.kill()
        await wait(TRACKING_TIMES.afterKill)
        await this.adbVersion()
      }
    } catch (error) {
      log('eqExecutablePath: ', error)
    }
    return this.track()
  }

  async adbVersion() {
    try {
      log(`adb version ${await this.adb.version()}`)
    } catch (error) {
      log('adb version went wrong:', error)
    }
  }

  // The program's own server starts with the next request.
  private async replaceServer(version: number) {
    log(`adb version too low and kill ... ${version}`)
    try {
      await this.adb.kill()
      await wait(TRACKING_TIMES.afterKill)
      await this.track()
    } catch (error) {
      log('the old adb server could not be replaced: ', error)
      await this.track()
    }
  }

  private async track(): Promise<DeviceTracker> {
    this.tracker?.end()
    this.tracker = await this.adb.trackDevices({
      added: ({ id, type }) => {
        this.portMap.set(id, { port: this.generatePort(), since: Date.now() })
        if (type === 'device') this.addUpdateJob()
      },
      changed: () => this.addUpdateJob(),
      removed: (id) => {
        this.portMap.delete(id)
        this.addUpdateJob()
      },
      ended: () => log('Tracking stopped'),
      failed: (error) => {
        log('tracker error: ', error)
        setTimeout(() => void this.startTracking(), TRACKING_TIMES.again)
      },
    })
    return this.tracker
  }

  private generatePort(): number {
    const taken = new Set(Array.from(this.portMap.values(), ({ port }) => port))
    let port = this.firstPort
    while (taken.has(port)) port += PORT_STEP
    return port
  }

  private async update(isReported: boolean) {
    await wait(TRACKING_TIMES.refresh)
    try {
      const attached = await this.adb.listDevices()
      this.devices = attached.filter(({ type }) => type === 'device')
    } catch (error) {
      this.devices = []
      return log('update listDevices went wrong:', error)
    }
    await Promise.all(this.devices.map((device) => this.readFacts(device)))
    if (isReported) this.report(ConnectionRendererEvent.UPDATE_DEVICE_LIST, this.getDevices())
  }

  private async readFacts(device: AdbDeviceEntry) {
    try {
      Object.assign(device, readFacts(await this.adb.getProperties(device.id)))
    } catch (error) {
      log('getProperties went wrong:', error)
    }
  }
}

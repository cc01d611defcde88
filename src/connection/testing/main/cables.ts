/** For tests: a device manager with short waits at a stand-in adb server, and phones that are plugged in there. */
import type { PageHandle } from '@/platform/main/channels'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { startAdbServer, type AdbServerOptions, type StandInAdbServer } from '../../../../stand-ins/adb'
import { startPhone, type PhoneOptions, type StandInPhone } from '../../../../stand-ins/phone'
import { BRING_UP_TIMES } from '../../main/bring-up'
import { DeviceManager, TRACKING_TIMES } from '../../main/device-manager'

/** Three devices have room here, away from the ports that the system gives out and from those of other test processes. */
const FIRST_PORT = 20_000 + (process.pid % 40) * 300 + (Math.floor(process.pid / 40) % 25) * 4

export class TestCables {
  readonly server: StandInAdbServer
  readonly manager: DeviceManager
  /** The messages sent to the window: channel and arguments. */
  readonly told: [channel: string, ...args: unknown[]][] = []
  private readonly phones: StandInPhone[] = []

  static async lay(options: AdbServerOptions = {}): Promise<TestCables> {
    Object.assign(TRACKING_TIMES, { again: 200, afterKill: 100, refresh: 5 })
    Object.assign(BRING_UP_TIMES, { beforeVersion: 5 })
    const cables = new TestCables(await startAdbServer(options))
    await cables.manager.startTracking()
    return cables
  }

  private constructor(server: StandInAdbServer) {
    this.server = server
    this.manager = new DeviceManager({ adbPort: server.port, startAdb: () => server.start(), firstPort: FIRST_PORT })
    const page: PageHandle = {
      id: 1,
      documentId: 1,
      isDestroyed: () => false,
      send: (channel, ...args) => void this.told.push([channel, ...structuredClone(args)]),
    }
    this.manager.setWebContent(page)
  }

  readonly firstPort = FIRST_PORT

  /** A phone of its own serial number, not yet plugged in. */
  async phone(serial: string, options: PhoneOptions = {}): Promise<StandInPhone> {
    const properties = { 'ro.serialno': serial, ...options.facts?.properties }
    const phone = await startPhone({ ...options, facts: { ...options.facts, properties } })
    this.phones.push(phone)
    return phone
  }

  /** The devices of the last list that the window was told. */
  listed(): AdbDeviceEntry[] | undefined {
    const lists = this.told.filter(([channel]) => channel === ConnectionRendererEvent.UPDATE_DEVICE_LIST)
    return lists.at(-1)?.[1] as AdbDeviceEntry[] | undefined
  }

  async clear() {
    this.manager.stopTracking()
    for (const phone of this.phones) await phone.close()
    this.server.stop()
  }
}

export const request = (device: AdbDeviceEntry) => ({ device, token: 'a1b2c3', account: '', connectionId: 'abcd_1' })

/**
 * `QuorScreenServer`: one device's channel to the native mirroring program. It starts and stops the program, and keeps
 * the states that the device card shows.
 */
import { isWeb } from '@/base/common/build'
import { PORTS } from '@/base/common/ports'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MirrorChannel } from '@/connection/device/helper-channels'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { AppServer } from '@/helper-programs/app-server'
import { APPPublicEvent, APPRunningStatus, ConnectionStatus } from '@/helper-programs/external-application-server'
import { fileManagerMixin } from '@/helper-programs/shared-behaviours'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { APP_PROCESS_EVENT_NAME, AppProcessName } from '@/protocol/common/helper-programs'
import type { MirrorLaunchParams } from './common/launch'
import { serveMirrorRequests } from './mirror-requests'
import { ProgramLife } from './program-life'
import { getScreenWsDadta, listenScreenOpenDig } from './mirror-settings'
import { tellFailure } from './tell-failure'
import { forwardWindowEvents } from './window-events'

const OPEN_DELAY_MS = 500
/** How long the program waits for its device to come back over the other link. */
const LINK_SWITCH_MS = 30_000

/** By hash id, which all connections of one phone have in common. */
const lives = new Map<string, ProgramLife<QuorScreenServer>>()

export class QuorScreenServer extends AppServer implements MirrorChannel {
  /** When the user last asked to mirror any device, in ms. */
  static clickTime?: number

  protected override isSingleInstance = true
  private requests = 0
  /** Shared with the phone's other connections once this one is attached. */
  private life = new ProgramLife<QuorScreenServer>()
  private services: (() => void)[] = []

  constructor(private mobileDevice: MobileDevice) {
    super(AppProcessName.QUORSCREEN, mobileDevice, 'quorScreen')
    // The hash id isn't known before the device is connected: `attach` subscribes.
    this.clearEvent()
    fileManagerMixin(this)
    this.registerRPC(APP_PROCESS_EVENT_NAME.ON_UPDATA_MOBILE_DEVICE_ID, () => this.appId())
    this.on(APPPublicEvent.APP_CONNECTED, () => {
      if (this.life.stage.name !== 'ending') this.life.enter({ name: 'running' })
      this.sendMsg(APP_PROCESS_EVENT_NAME.ON_UPDATA_MOBILE_DEVICE_ID, this.appId())
    })
    // Closing the mirror window ends the whole connection.
    this.on(APPPublicEvent.APP_CLOSE_MSG, () => {
      void this.close()
      MobileDeviceManager.getMobileDeviceById(this.deviceId)?.disconnect(false)
    })
    this.on(APPPublicEvent.APP_PROCESS_ALIVE, (isAlive: boolean) => {
      if (isAlive || this.life.stage.name !== 'running') return
      this.life.enter({ name: 'off' })
      tellFailure('home.mirror-ended', 'Process exit')
    })
  }

  attach() {
    if (isWeb) return
    this.initEvent()
    this.services = [this.initSystemEvent(), getScreenWsDadta(this), listenScreenOpenDig(this)]
    if (!this.mobileDevice.isMac) this.services.push(serveMirrorRequests(this.mobileDevice))
    const life = lives.get(this.appHashId) ?? this.life
    lives.set(this.appHashId, life)
    this.life = life
    const previous = life.owner
    life.passTo(this)
    if (previous) this.takeOver(previous)
  }

  detach(isLinkSwitch: boolean) {
    if (this.life.owner !== this) return
    this.stopServing()
    if (isLinkSwitch && this.processAlive) {
      this.life.enter({ name: 'kept', timer: setTimeout(() => void this.release(), LINK_SWITCH_MS) })
    } else void this.release()
  }

  countRequest() {
    QuorScreenServer.clickTime = Date.now()
    this.requests++
  }

  /** Returns at once. A start that fails is told to the user, not to the caller. */
  override async open(mobileDevice: MobileDevice): Promise<void> {
    const { life } = this
    if (life.owner !== this) throw new Error('No mirroring program')
    if (life.stage.name === 'ending') {
      void life.stage.ended.then(() => void (life.owner === this && this.open(mobileDevice)))
    } else if (life.stage.name === 'off' || life.stage.name === 'due') {
      life.enter({ name: 'due', timer: setTimeout(() => void this.launch(mobileDevice), OPEN_DELAY_MS) })
    }
  }

  override async close(_mobileDeviceId?: string): Promise<void> {
    const { life } = this
    if (life.stage.name === 'due') life.enter({ name: 'off' })
    else if (life.stage.name === 'ending') await life.stage.ended
    else if (life.stage.name !== 'off') await this.end(() => super.close())
  }

  private async end(askToEnd: () => Promise<void>) {
    const { life } = this
    const ended = askToEnd().finally(() => life.enter({ name: 'off' }))
    life.enter({ name: 'ending', ended })
    await ended
  }

  notifyRestore() {
    if (this.connectionStatus === ConnectionStatus.CONNECTED) this.sendMsg('system:notifyRestore')
  }

  private initSystemEvent(): () => void {
    return forwardWindowEvents(this.mobileDevice.isMac, (name) => {
      if (this.runningStatus === APPRunningStatus.STARTED) this.sendMsg(name)
    })
  }

  private async launch(mobileDevice: MobileDevice) {
    const { life } = this
    this.mobileDevice = mobileDevice
    const { device } = mobileDevice
    // The flags stay for the whole connection, but only its first request belongs to the switch.
    const isSwitched = device.currentScanIsSwitchByUsbFlag || device.currentUsbIsSwitchByScanFlag
    if (isSwitched && this.requests <= 1) return life.enter({ name: 'off' })
    life.enter({ name: 'starting' })
    try {
      await super.open(launchParams(device))
    } catch (error) {
      // A start that the device's end or a close cut short is no failure.
      if (life.stage.name !== 'starting') return
      tellFailure('home.mirror-start-failed', error)
      // A program that never connected may still run, and a newer connection may have taken it over.
      const owner = life.owner ?? this
      await owner.end(() => {
        owner.destroy(true)
        return owner.onProcessExit()
      })
    }
  }

  /** The program that the phone's previous connection started goes on with this one. */
  private takeOver(previous: QuorScreenServer) {
    const { life } = this
    previous.stopServing()
    // It still needs to hear of the program's end.
    if (life.stage.name === 'ending') return
    previous.clearEvent()
    if (!previous.processAlive) return life.enter({ name: 'off' })
    this.processAlive = true
    if (previous.connectionStatus !== ConnectionStatus.CONNECTED) return
    this.connectionStatusRef.value = ConnectionStatus.CONNECTED
    life.enter({ name: 'running' })
  }

  private stopServing() {
    for (const stop of this.services.splice(0)) stop()
  }

  private async release() {
    await this.close()
    this.clearEvent()
    if (this.life.owner === this) lives.delete(this.appHashId)
  }

  private appId() {
    return { mobileDeviceId: this.mobileDevice.device.appMobileDeviceId ?? '' }
  }
}

function launchParams(device: DeviceRecord): MirrorLaunchParams {
  return {
    ip: device.ip ?? '',
    port: device.port ? device.port + 1 : PORTS.phoneScreenShare,
    deviceName: device.mobileDeviceName ?? '',
    appMobileDeviceId: device.appMobileDeviceId ?? '',
    product: device.product ?? '',
    widthPixels: device.widthPixels ?? '',
    heightPixels: device.heightPixels ?? '',
    naviState: device.naviState ?? '',
    clickTime: String(QuorScreenServer.clickTime ?? Date.now()),
    mirrorScreenPort: device.mirrorScreenPort ?? '',
    deviceId: device.device_id ?? '',
  }
}

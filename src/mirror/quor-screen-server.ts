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
import { getScreenWsDadta, listenScreenOpenDig } from './mirror-settings'
import { tellFailure } from './tell-failure'
import { forwardWindowEvents } from './window-events'

const OPEN_DELAY_MS = 500
/** How long the program waits for its device to come back over the other link. */
const LINK_SWITCH_MS = 30_000

/** Every connection of one phone has the same hash id. Only the latest controls the program under that id. */
const owners = new Map<string, QuorScreenServer>()
/** A close kills by hash id, so the next start under that id has to wait for it. */
const closings = new Map<string, Promise<void>>()

export class QuorScreenServer extends AppServer implements MirrorChannel {
  /** When the user last asked to mirror any device, in ms. */
  static clickTime?: number

  protected override isSingleInstance = true
  private requests = 0
  /** The program has connected, and nobody has asked it to end. */
  private isMeantToRun = false
  private timer?: ReturnType<typeof setTimeout>
  private services: (() => void)[] = []

  constructor(private mobileDevice: MobileDevice) {
    super(AppProcessName.QUORSCREEN, mobileDevice, 'quorScreen')
    // The hash id isn't known before the device is connected: `attach` subscribes.
    this.clearEvent()
    fileManagerMixin(this)
    this.followStatus()
    this.registerRPC(APP_PROCESS_EVENT_NAME.ON_UPDATA_MOBILE_DEVICE_ID, () => this.appId())
    this.on(APPPublicEvent.APP_CONNECTED, () => {
      this.isMeantToRun = true
      this.sendMsg(APP_PROCESS_EVENT_NAME.ON_UPDATA_MOBILE_DEVICE_ID, this.appId())
    })
    // Closing the mirror window ends the whole connection.
    this.on(APPPublicEvent.APP_CLOSE_MSG, () => {
      this.isMeantToRun = false
      MobileDeviceManager.getMobileDeviceById(this.deviceId)?.disconnect(false)
    })
    this.on(APPPublicEvent.APP_PROCESS_ALIVE, (isAlive: boolean) => {
      if (isAlive || !this.isMeantToRun) return
      this.isMeantToRun = false
      tellFailure('home.mirror-ended', 'Process exit')
    })
  }

  attach() {
    if (isWeb) return
    const previous = owners.get(this.appHashId)
    owners.set(this.appHashId, this)
    this.initEvent()
    this.services = [this.initSystemEvent(), getScreenWsDadta(this), listenScreenOpenDig(this)]
    if (!this.mobileDevice.isMac) this.services.push(serveMirrorRequests(this.mobileDevice))
    if (previous) this.takeOver(previous)
  }

  detach(isLinkSwitch: boolean) {
    if (owners.get(this.appHashId) !== this) return
    this.stopServing()
    this.isMeantToRun = false
    if (isLinkSwitch && this.processAlive) this.timer = setTimeout(() => void this.release(), LINK_SWITCH_MS)
    else void this.release()
  }

  noteRequest() {
    QuorScreenServer.clickTime = Date.now()
    this.requests++
  }

  /** Returns at once. A start that fails is told to the user, not to the caller. */
  override async open(mobileDevice: MobileDevice): Promise<void> {
    if (owners.get(this.appHashId) !== this) throw new Error('No mirroring program')
    clearTimeout(this.timer)
    this.timer = setTimeout(() => void this.launch(mobileDevice), OPEN_DELAY_MS)
  }

  override async close(_mobileDeviceId?: string): Promise<void> {
    const { appHashId } = this
    this.isMeantToRun = false
    if (this.runningStatus !== APPRunningStatus.STOPPED && !closings.has(appHashId)) {
      closings.set(
        appHashId,
        super.close().finally(() => closings.delete(appHashId)),
      )
    }
    await closings.get(appHashId)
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
    this.mobileDevice = mobileDevice
    const { device } = mobileDevice
    // The flags stay for the whole connection, but only its first request belongs to the switch.
    const isSwitched = device.currentScanIsSwitchByUsbFlag || device.currentUsbIsSwitchByScanFlag
    if (isSwitched && this.requests <= 1) return
    await closings.get(this.appHashId)
    if (!mobileDevice.ws || this.runningStatus !== APPRunningStatus.STOPPED) return
    try {
      await super.open(launchParams(device))
    } catch (error) {
      // A start that the device's end or a close cut short is no failure.
      if (!mobileDevice.ws || closings.has(this.appHashId)) return
      tellFailure('home.mirror-start-failed', error)
      // A program that never connected may still run.
      this.destroy(true)
    }
  }

  /** The program that the phone's previous connection started goes on with this one. */
  private takeOver(previous: QuorScreenServer) {
    previous.stopServing()
    previous.isMeantToRun = false
    // A close that is under way still needs to hear of the program's end.
    if (closings.has(this.appHashId)) return
    previous.clearEvent()
    if (!previous.processAlive) return
    this.processAlive = true
    this.isMeantToRun = previous.connectionStatus === ConnectionStatus.CONNECTED
    if (this.isMeantToRun) this.connectionStatusRef.value = ConnectionStatus.CONNECTED
  }

  private stopServing() {
    clearTimeout(this.timer)
    for (const stop of this.services.splice(0)) stop()
  }

  private async release() {
    await this.close()
    this.clearEvent()
    if (owners.get(this.appHashId) === this) owners.delete(this.appHashId)
  }

  private followStatus() {
    const update = () => {
      if (this.connectionStatus === ConnectionStatus.CONNECTING) this.runningStatus = APPRunningStatus.STARTING
      else this.runningStatus = this.processAlive ? APPRunningStatus.STARTED : APPRunningStatus.STOPPED
    }
    const { APP_CONNECTING, APP_CONNECTED, APP_DISCONNECTED, APP_PROCESS_ALIVE } = APPPublicEvent
    for (const event of [APP_CONNECTING, APP_CONNECTED, APP_DISCONNECTED, APP_PROCESS_ALIVE]) this.on(event, update)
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

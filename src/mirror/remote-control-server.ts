/**
 * `RemoteControlServer`: the channel to the program through which a phone controls this computer. That program also runs
 * without this one, and connects whenever it finds the local server.
 */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import '@/helper-programs/common/system-services'
import { APPRunningStatus, ConnectionStatus } from '@/helper-programs/external-application-server'
import { systemEventMixin } from '@/helper-programs/shared-behaviours'
import { invoke, send } from '@/platform/channels'
import { AppProcessName } from '@/protocol/common/helper-programs'
import { SharedServer } from './shared-server'

export class RemoteControlServer extends SharedServer {
  private static instance?: RemoteControlServer

  static getInstance() {
    return (this.instance ??= new this())
  }

  private constructor() {
    super(AppProcessName.REMOTE_CONTROL, 'remoteControl')
    systemEventMixin(this)
    this.on('evokeLogin', () => this.evokeLogin())
    this.registerRPC('ok', () => '')
  }

  /** Starts the program, or brings the running one forward. */
  override async open() {
    if (this.runningStatus === APPRunningStatus.STARTED) this.sendMsg('open-clicked')
    else await super.open({ startTime: Date.now() })
  }

  evokeLogin() {
    if (!isWeb) send(APP_MESSAGE_ENUM.SEND_MAINWINDOW_SHOW)
    setTimeout(() => eventBus.emit(EVENT_BUS_ENUM.EVOKE_LOGIN))
  }

  /** @public */
  async isExist(): Promise<boolean> {
    if (isWeb) return false
    return invoke('winServices/checkProcessStatus', 'rorevidovuv.exe').catch((error) => this.takeAsNo(error))
  }

  /** Whether a phone controls this computer now. A program that is away or doesn't answer holds no phone. */
  async isPhoneConnected(): Promise<boolean> {
    if (this.connectionStatus !== ConnectionStatus.CONNECTED) return false
    return (await this.invoke('is-phone-connected').catch((error) => this.takeAsNo(error))) === true
  }

  private takeAsNo(error: unknown): false {
    this.appLog(errorText(error))
    return false
  }
}

/** The base of the channels that belong to no device and live as long as the page: one program serves all devices. */
import { AppServer } from '@/helper-programs/app-server'
import { APPPublicEvent, APPRunningStatus, ConnectionStatus } from '@/helper-programs/external-application-server'
import type { AppProcessName } from '@/protocol/common/helper-programs'

export class SharedServer extends AppServer {
  protected override isSingleInstance = true
  private opening?: Promise<void>

  constructor(appName: AppProcessName, baseId: string) {
    super(appName, undefined, baseId)
    this.on(APPPublicEvent.APP_CONNECTING, () => void (this.runningStatus = APPRunningStatus.STARTING))
    this.on(APPPublicEvent.APP_CONNECTED, () => void (this.runningStatus = APPRunningStatus.STARTED))
    this.on(APPPublicEvent.APP_DISCONNECTED, () => void (this.runningStatus = APPRunningStatus.STOPPED))
  }

  /** Every device opens the channel, but only the first starts the program. */
  override async open(params: unknown = {}): Promise<void> {
    if (this.connectionStatus === ConnectionStatus.CONNECTED) return
    this.opening ??= this.launch(params).finally(() => (this.opening = undefined))
    await this.opening
  }

  private async launch(params: unknown) {
    // A program that never connected or has lost its connection must not run beside the new one.
    if (this.processAlive) {
      this.destroy(true)
      await this.onProcessExit()
    }
    await super.open(params)
  }
}

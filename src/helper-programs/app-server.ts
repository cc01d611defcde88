/**
 * `AppServer`: what the connections to the single helper programs are built on. On top of the plain connection it
 * reports the program's analytics, stores its file transfers, and lets an `open` wait for one that is under way.
 */
import type { AppProcessName } from '@/protocol/common/helper-programs'
import type { ServedDevice } from './external-application-base'
import { APPPublicEvent, ConnectionStatus, ExternalApplicationServer } from './external-application-server'
import { buryPointMixin, fileTransferRecordMixin } from './shared-behaviours'

export class AppServer extends ExternalApplicationServer {
  constructor(appName: AppProcessName, device?: ServedDevice, baseId?: string) {
    super(appName, device, baseId)
    buryPointMixin(this)
    fileTransferRecordMixin(this)
  }

  override async open(params?: unknown): Promise<unknown> {
    if (this.connectionStatus === ConnectionStatus.CONNECTING) {
      this.appLog('awaitOpen')
      await this.openUnderWay()
    }
    return super.open(params)
  }

  private openUnderWay(): Promise<void> {
    return new Promise((resolve, reject) => {
      const settle = (end: () => void) => () => {
        stopConnected()
        stopDisconnected()
        end()
      }
      const stopConnected = this.on(APPPublicEvent.APP_CONNECTED, settle(resolve))
      const stopDisconnected = this.on(
        APPPublicEvent.APP_DISCONNECTED,
        settle(() => reject(new Error('disconnected'))),
      )
    })
  }
}

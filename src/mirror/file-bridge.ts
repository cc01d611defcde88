/** The channels to the two programs of the file bridge: the server offers this computer's files, the client fetches. */
import { isWeb } from '@/base/common/build'
import { programFacts } from '@/base/program'
import { APP_PROCESS_EVENT_NAME, AppProcessName } from '@/protocol/common/helper-programs'
import { SharedServer } from './shared-server'

class FileBridgeChannel extends SharedServer {
  sendMobileDeviceDisconnectedMsg(gone: { mobileDeviceId: string }) {
    this.sendMsg(APP_PROCESS_EVENT_NAME.ON_MOBILE_DEVICE_DISCONNECTED, gone)
  }
}

export class XdfsServer extends FileBridgeChannel {
  private static instance?: XdfsServer

  static getInstance() {
    return (this.instance ??= new this(AppProcessName.XDFS_SERVER, 'xdfsServer'))
  }
}

export class XdfsClientServer extends FileBridgeChannel {
  private static instance?: XdfsClientServer

  static getInstance() {
    return (this.instance ??= new this(AppProcessName.XDFS_CLIENT, 'xdfsClient'))
  }

  /** The folder into which the bridge puts the files of a device. */
  getDesPath(): string {
    if (isWeb) return ''
    const { appData, pathSeparator } = programFacts()
    return [appData, 'brolane', 'XDFS'].join(pathSeparator)
  }

  override open() {
    return super.open({ desPath: this.getDesPath() })
  }
}

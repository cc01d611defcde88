/**
 * `ExampleServer`: lets an outside program connect and disconnect devices and ask about them, by calls under the name
 * of the example helper. It lives as long as the page, so that the program may come at any time.
 */
import { commonLog } from '@/base/common/log'
import type { FoundDevice } from '@/protocol/common/device-record'
import { AppProcessName } from '@/protocol/common/helper-programs'
import { useCommonStore } from '@/state/common-store'
import { AppServer } from './app-server'
import { APPPublicEvent, APPRunningStatus } from './external-application-server'
import { fileManagerMixin, systemEventMixin } from './shared-behaviours'

/** The connection code's actions. The server doesn't wait for their outcome. */
export interface DeviceActions {
  /** Connects a device of the same account. */
  connectDevice(options: { device: FoundDevice; isSilenceConnect: false; autoConnect: false }): unknown
  doBleConnect(options: { device: FoundDevice }): unknown
  /** Disconnects the connected device of this type, if there is one. */
  disconnect(deviceType: string): unknown
}

const SUCCESS = { code: 0, msg: 'success' }
const NOT_FOUND = { code: -1, msg: '设备不存在' }

export class ExampleServer extends AppServer {
  private static instance?: ExampleServer

  static getInstance(actions: DeviceActions): ExampleServer {
    return (this.instance ??= new this(actions))
  }

  private constructor(private readonly actions: DeviceActions) {
    super(AppProcessName.EXAMPLE, undefined, 'example')
    // Programs of other users may connect too: the id is the same everywhere, and nobody is asked who they are.
    systemEventMixin(this, () => ({}))
    fileManagerMixin(this)
    this.isSingleInstance = true
    this.followStatus()
    this.offerProcedures()
  }

  private followStatus() {
    this.on(APPPublicEvent.APP_CONNECTING, () => void (this.runningStatus = APPRunningStatus.STARTING))
    this.on(APPPublicEvent.APP_DISCONNECTED, () => void (this.runningStatus = APPRunningStatus.STOPPED))
    this.on(APPPublicEvent.APP_CONNECTED, () => {
      this.runningStatus = APPRunningStatus.STARTED
      this.invoke('sayHello', { name: 'server' }).catch((error) => commonLog(`sayHello: ${JSON.stringify(error)}`))
    })
  }

  private offerProcedures() {
    const store = useCommonStore()
    this.registerRPC('os_Connect', (id) =>
      start(store.preConnectDevices, id, (device) =>
        this.actions.connectDevice({ device, isSilenceConnect: false, autoConnect: false }),
      ),
    )
    this.registerRPC('os_Disconnect', (deviceType) => {
      this.actions.disconnect(deviceType)
      return { msg: 'success' }
    })
    this.registerRPC('os_GetConnectionStatus', (id) => {
      const connected = store.currentShowDeviceList.map(({ device }) => device)
      const ids = connected.flatMap(({ bleId, device_id, ble, wlan }) => [bleId, device_id, ble?.id, wlan?.deviceId])
      return { status: Boolean(id) && ids.includes(id), msg: 'success' }
    })
    this.registerRPC('ble_queryDevices', () => store.bleDevices)
    this.registerRPC('ble_connectDevice', (id) =>
      start(store.bleDevices, id, (device) => this.actions.doBleConnect({ device })),
    )
  }
}

/** Begins to connect the listed device, and says whether there is one. */
function start(devices: readonly FoundDevice[], id: string, connect: (device: FoundDevice) => unknown) {
  const device = devices.find((each) => String(each.id) === id)
  if (!device) return NOT_FOUND
  void connect(device)
  return SUCCESS
}

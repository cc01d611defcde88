/** Lets an outside program connect devices through the example helper's connection. */
import { MobileDeviceManager } from '../device/device-registry'
import { BLEmode } from '../modes/ble-mode'
import { PreConnectMode } from '../modes/pre-connect-mode'
import { ExampleServer } from '@/helper-programs/example-server'
import type { DeviceType } from '@/protocol/common/vocabulary'

export function serveExampleProgram() {
  ExampleServer.getInstance({
    connectDevice: (request) => PreConnectMode.getInstance().connectDevice(request),
    doBleConnect: (request) => BLEmode.getInstance().doBleConnect(request),
    disconnect: (deviceType) =>
      MobileDeviceManager.getMobileDevice({ deviceType: deviceType as DeviceType })?.disconnect(),
  })
}

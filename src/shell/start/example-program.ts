/** Lets an outside program connect devices through the example helper's connection. */
import { MobileDeviceManager } from '@/connection/device-registry'
import { BLEmode } from '@/connection/modes/ble-mode'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { ExampleServer } from '@/helpers/example-server'
import type { DeviceType } from '@/protocol/common/vocabulary'

/**
 * Each handler asks for its manager only when a request comes in, so this call itself asks for
 * nothing but the server's instance. A disconnect for a device type that has no device does
 * nothing.
 */
export function serveExampleProgram() {
  ExampleServer.getInstance({
    connectDevice: (request) => PreConnectMode.getInstance().connectDevice(request),
    doBleConnect: (request) => BLEmode.getInstance().doBleConnect(request),
    disconnect: (deviceType) =>
      MobileDeviceManager.getMobileDevice({ deviceType: deviceType as DeviceType })?.disconnect(),
  })
}

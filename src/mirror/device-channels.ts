/** Gives every device its channels to the helper programs, and passes on to them what becomes of it. */
import { isWeb } from '@/base/common/build'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { provideDeviceChannels, type DeviceChannels } from '@/connection/device/helper-channels'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { useCommonStore } from '@/state/common-store'
import { keyboardMouseCoordinationServer } from './coordination/relay-channel'
import { relayMsgHandler } from './coordination/relay-handler'
import { XdfsClientServer, XdfsServer } from './file-bridge'
import { updateStroageScreenArg } from './mirror-settings'
import { QuorScreenServer } from './quor-screen-server'
import { RemoteControlServer } from './remote-control-server'

export function serveDevices() {
  provideDeviceChannels(channelsOf)
  if (isWeb) return
  updateStroageScreenArg()
  // Made now, they hear of programs that are already connected when the page is loaded anew.
  for (const shared of [RemoteControlServer, keyboardMouseCoordinationServer, XdfsServer, XdfsClientServer]) {
    shared.getInstance()
  }
  eventBus.on('helpers:device-ready', relayMsgHandler.KMCSReadied)
  eventBus.on('helpers:phone-app-connected', relayMsgHandler.phoneBizAppConnected)
  eventBus.on('helpers:device-gone', tellOfDeparture)
  eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, ({ mobileDeviceName = '' }) =>
    useCommonStore().REMOVE_TRANSFER_RECORD(mobileDeviceName),
  )
}

const hasSharedChannels = ({ isMac }: MobileDevice) => !isWeb && !isMac

function channelsOf(mobileDevice: MobileDevice): DeviceChannels {
  return {
    quorScreenServer: new QuorScreenServer(mobileDevice),
    xdfsPath: XdfsClientServer.getInstance().getDesPath(),
    ...(hasSharedChannels(mobileDevice) && {
      keyboardMouseCoordinationServer: keyboardMouseCoordinationServer.getInstance(),
      xdfsApplicationServer: XdfsServer.getInstance(),
      xdfsApplicationClient: XdfsClientServer.getInstance(),
    }),
  }
}

function tellOfDeparture(mobileDevice: MobileDevice) {
  if (!hasSharedChannels(mobileDevice)) return
  const gone = { mobileDeviceId: mobileDevice.device.appMobileDeviceId ?? '' }
  relayMsgHandler.mobileDeviceDisconnected(mobileDevice, gone)
  XdfsClientServer.getInstance().sendMobileDeviceDisconnectedMsg(gone)
  XdfsServer.getInstance().sendMobileDeviceDisconnectedMsg(gone)
}

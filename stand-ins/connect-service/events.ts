/** What the connect service does and answers for each event that the program sends it. */
import { serviceAnswers, type ServiceReply } from './answers.ts'
import type { AccountDevice, PhoneLinks } from './phone-links.ts'
import type { RelayRunner } from './relay.ts'

/** Where the program's local server takes the devices that a scan finds. */
export type ScanRoute = '/queryAll' | '/SSDPQueryAll'

/** What the events work with. */
export interface EventGround {
  readonly adapters: Record<string, unknown>
  readonly systemStatus: Record<string, unknown>
  readonly phones: PhoneLinks
  readonly relays: RelayRunner
  startScan(route: ScanRoute): ServiceReply
  /** Looks for phones, and tells the program of what has changed. */
  look(): Promise<void>
  accountDevices(): AccountDevice[]
}

type Handler = (service: EventGround, args: string[]) => ServiceReply | Promise<ServiceReply>

const done: ServiceReply = { error: 0 }
const nothing: Handler = () => done

const RADIOS: Record<string, 'ble_enable' | 'wlan_enable'> = { ble: 'ble_enable', wifi: 'wlan_enable' }

const switchOn: Handler = ({ adapters }, [radio = '']) => {
  const name = RADIOS[radio]
  if (!name) return { error: -1, error_message: `no such radio: ${radio}` }
  adapters[name] = true
  return done
}

const link: Handler = ({ phones }, [id = '']) => phones.link(id)
const cancelLink: Handler = ({ phones }) => {
  phones.answer(serviceAnswers.cancelled)
  return done
}

export const events: Record<string, Handler> = {
  queryAdapter: ({ adapters }) => ({ error: 0, data: adapters }),
  getSystemStatus: ({ systemStatus }) => ({ error: 0, data: systemStatus }),
  open: switchOn,
  enable: switchOn,
  sendAppData: nothing,
  accountChange({ phones }, [openId = '']) {
    phones.account = openId
    return done
  },

  // Devices found over Bluetooth and in the local network.
  startScanBrolane: (service) => service.startScan('/queryAll'),
  startSSDPScan: (service) => service.startScan('/SSDPQueryAll'),
  connect: link,
  connectSSDP: link,
  cancelConnect: cancelLink,
  cancelSSDPConnect: cancelLink,
  startWifiDirect: () => ({
    error: 0,
    ssid: 'DIRECT-stand-in',
    password: 'stand-in-password',
    WifiDirectIp: '192.168.137.1',
    wifiVirtualMacAddress: '02:00:00:00:00:99',
  }),
  stopNetworkShare: nothing,
  startPingCmd: nothing,
  stopPingCmd: nothing,
  reportNFCConnectResult: nothing,

  // Devices of the same account.
  async preconnect_startScan(service) {
    await service.look()
    return { error: 0, data: service.accountDevices() }
  },
  async preconnect_enterConnectCenter(service) {
    await service.look()
    return done
  },
  preconnect_disconnect({ phones }, [id = '']) {
    phones.dropped.add(id)
    return done
  },
  preconnect_connect: link,
  'preconnect_preconnect-connect'({ phones }, [id = '']) {
    phones.dropped.delete(id)
    return phones.link(id)
  },
  preconnect_cancel: cancelLink,

  // Phones at a cable.
  usbFastConnect: nothing,
  closeUSBConnectPopup: nothing,
  invokeConnect: () => ({ error: 0, find: '0' }),
  invokeReConnect: nothing,
  connectSuccess: nothing,
  disconnect: nothing,

  startVuzuVedod({ relays }, [commandLine = '']) {
    relays.start(commandLine)
    return done
  },
  stopVuzuVedod({ relays }, [hashId = '']) {
    relays.stop(hashId)
    return done
  },
}

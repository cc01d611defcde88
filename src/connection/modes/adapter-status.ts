/** What the connect service tells about this computer's Bluetooth, WLAN and network, as the program's screens see it. */
import type { ServiceAnswer } from './connect-service'

export interface PcAdapterStatus {
  isHaveBleModule: boolean
  isBleOpened: boolean
  isHaveWlanModule: boolean
  isWlanAvaliable: boolean
  isHaveWiredNet: boolean
  isWiredNetAvaliable: boolean
  bleMacId: string
  bleModel: string
  bleVersion: string
  wlanModel: string
  /** The network that the computer is in. */
  wlanName: string
  isVPNOpened: boolean
  /** The connect service's id of this computer. */
  pcDeviceId: string
  pcIp: string[]
  /** -1 when there is none. */
  wlanChannel: number
  /** The band that the channel lies in. */
  frequency: string
}

/** The reply, with the service's own field names. */
export interface AdapterReply {
  ble?: unknown
  ble_enable?: unknown
  wlan?: unknown
  wlan_enable?: unknown
  wiredNet?: unknown
  wiredNet_enable?: unknown
  mac?: string
  ble_model?: string
  ble_version?: string
  wlan_model?: string
  ssid?: string
  vpn?: unknown
  pc_device_id?: string
  pc_ip?: string[]
  wlan_channel?: number | string
}

const BANDS: [name: string, first: number, last: number][] = [
  ['2.4G', 1, 13],
  ['5.1G', 36, 48],
  ['5.3G', 52, 64],
  ['5.5G', 100, 144],
  ['5.8G', 149, 165],
]

const bandOf = (channel: number) => BANDS.find(([, first, last]) => channel >= first && channel <= last)?.[0] ?? ''

/** Without facts it returns the status of a computer that has no adapters. */
export function readAdapterStatus(facts: AdapterReply = {}): PcAdapterStatus {
  const wlanChannel = Number(facts.wlan_channel) || -1
  return {
    isHaveBleModule: Boolean(facts.ble),
    isBleOpened: Boolean(facts.ble_enable),
    isHaveWlanModule: Boolean(facts.wlan),
    isWlanAvaliable: Boolean(facts.wlan_enable),
    isHaveWiredNet: Boolean(facts.wiredNet),
    isWiredNetAvaliable: Boolean(facts.wiredNet_enable),
    bleMacId: facts.mac || '',
    bleModel: facts.ble_model || '',
    bleVersion: facts.ble_version || '',
    wlanModel: facts.wlan_model || '',
    wlanName: facts.ssid || '',
    isVPNOpened: Boolean(facts.vpn),
    pcDeviceId: facts.pc_device_id || '',
    pcIp: facts.pc_ip || [],
    wlanChannel,
    frequency: bandOf(wlanChannel),
  }
}

/** The facts of a reply, if it has any. */
export function adapterFacts(answer: ServiceAnswer<AdapterReply> | undefined): AdapterReply | undefined {
  return answer?.error === 0 ? answer.data : undefined
}

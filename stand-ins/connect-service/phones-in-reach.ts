/** The stand-in phones as the connect service finds them. A phone is in reach while its network ports are open. */
import { connect } from 'node:net'
import { PORTS } from '../../src/base/common/ports.ts'
import type { PhoneFacts } from '../phone/state.ts'

export interface FoundPhone {
  host: string
  port: number
  /** Its Bluetooth identity, by which the program knows the phone once it is connected. */
  id: string
  deviceName: string
  deviceType: 'phone' | 'pad'
  account: string
  /** The id of the phone's account; "" when it has none. */
  openid: string
}

export type PhoneSearch = () => Promise<FoundPhone[]>

const CONTROL_PORT = PORTS.phoneConnection - 1
/** Phones that run by themselves take one of these addresses. */
const HOSTS = Array.from({ length: 9 }, (_, at) => `127.0.0.${at + 1}`)
const REACH_MS = 300

/** What a phone tells everybody around it. */
export function describePhone({ host, port, facts }: { host: string; port: number; facts: PhoneFacts }): FoundPhone {
  const { phoneBleId, quorAccount, openid } = facts.baseInfo as Record<string, string>
  const id = Buffer.from(phoneBleId!.slice(0, 4)).toString('hex')
  const { mobileDeviceName: deviceName, deviceType } = facts
  return { host, port, id, deviceName, deviceType, account: quorAccount ?? '', openid: openid ?? '' }
}

/** Asks the phones that run on this machine over their control lines. */
export const findRunningPhones: PhoneSearch = async () => {
  const asked = HOSTS.map(async (host) => {
    const response = await fetch(`http://${host}:${CONTROL_PORT}/`, { method: 'POST', body: '["describe"]' })
    return response.ok ? [(await response.json()) as FoundPhone] : []
  })
  return (await Promise.allSettled(asked)).flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
}

export async function inReach(phones: FoundPhone[]): Promise<FoundPhone[]> {
  const open = await Promise.all(phones.map(isReachable))
  return phones.filter((_, at) => open[at])
}

function isReachable({ host, port }: FoundPhone): Promise<boolean> {
  return new Promise((answer) => {
    const socket = connect({ host, port, timeout: REACH_MS })
    const end = (isOpen: boolean) => {
      socket.destroy()
      answer(isOpen)
    }
    socket.on('connect', () => end(true))
    socket.on('error', () => end(false))
    socket.on('timeout', () => end(false))
  })
}

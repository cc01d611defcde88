/** The phones that the connect service finds, and its links to them: by the user's wish, or kept for the same account. */
import type { ServiceReply } from './answers.ts'
import { inReach, type FoundPhone, type PhoneSearch } from './phones-in-reach.ts'

/** A device of the same account, as the program gets it. */
export interface AccountDevice {
  id: string
  deviceName: string
  deviceType: string
  account: string
  connectType: string
  discoveryType: string
  /** The service holds a link to it. */
  isConnected: boolean
  inets: { ssid: string }[]
  wifiSwitch: number
  [more: string]: unknown
}

export class PhoneLinks {
  /** The `openId` of the account that the program has told; empty when nobody is signed in. */
  account = ''
  /** Overrides for a phone's entry in the list of the account's devices, by its id. */
  readonly details = new Map<string, Partial<AccountDevice>>()
  /** Phones of the account to which no link is held, though they are in reach. */
  readonly dropped = new Set<string>()
  /** The phones' users let each request wait, until `answer`. */
  asksUser = false

  private readonly search: PhoneSearch
  private inReach: FoundPhone[] = []
  /** Phones that were there once stay in the account's list while they are away. */
  private readonly known = new Map<string, FoundPhone>()
  /** The phone that is being asked, and what ends the request. */
  private asked: { phone: FoundPhone; answer(reply: ServiceReply): void } | undefined

  constructor(search: PhoneSearch) {
    this.search = search
  }

  async look(): Promise<FoundPhone[]> {
    this.inReach = await inReach(await this.search())
    for (const phone of this.inReach) this.known.set(phone.id, phone)
    return this.inReach
  }

  private isOfAccount = ({ openid }: FoundPhone) => this.account !== '' && openid === this.account

  /** Everything in reach, in the form of both scans: they name the id differently. */
  foundDevices() {
    return this.inReach.map((phone) => {
      const { id, deviceName, deviceType, account } = phone
      return { id, deviceId: id, deviceName, deviceType, account, isOpenIdSame: this.isOfAccount(phone) }
    })
  }

  accountDevices(ssid: string): AccountDevice[] {
    const ofAccount = [...this.known.values()].filter(this.isOfAccount)
    return ofAccount.map(({ id, deviceName, deviceType, account }) => {
      const isThere = this.inReach.some((phone) => phone.id === id)
      return {
        id,
        deviceName,
        deviceType,
        account,
        connectType: 'FARAWAYWLAN',
        discoveryType: isThere ? 'nearby' : 'faraway',
        isConnected: isThere && !this.dropped.has(id),
        inets: isThere ? [{ ssid }] : [],
        wifiSwitch: isThere ? 1 : 0,
        ...this.details.get(id),
      }
    })
  }

  /** Asks a phone to come onto a shared network, and gives its address once its user agrees. */
  async link(id: string): Promise<ServiceReply> {
    if (this.asked) return { error: this.asked.phone.deviceType === 'pad' ? -10_015 : -10_014 }
    const phone = (await this.look()).find((each) => each.id === id)
    if (!phone) return { error: -10_002 }
    const accepted: ServiceReply = { error: 0, data: phone.host, connection_steps: 'PCS:0_PFD:0' }
    if (!this.asksUser) return accepted
    return new Promise((resolve) => {
      const answer = (reply: ServiceReply) => {
        this.asked = undefined
        resolve(reply.error === 0 ? accepted : reply)
      }
      this.asked = { phone, answer }
    })
  }

  /** Ends the request at which a phone's user is being asked; 0 accepts it. False when there is none. */
  answer(reply: ServiceReply): boolean {
    const isAsked = this.asked !== undefined
    this.asked?.answer(reply)
    return isAsked
  }
}

/**
 * The cloud's QR-code scan: a computer takes a ticket, shows it in its QR code, and waits until a phone has scanned it.
 * The stand-in cloud asks here.
 */
import { randomUUID } from 'node:crypto'
import type { Commands } from '../control-route.ts'
import { Refusal, type CloudService, type Routes } from './service.ts'
import { findRunningPhones, type FoundPhone } from '../connect-service/phones-in-reach.ts'

const LAPSED = 10_003
export const TOO_MANY_REFRESHES = 10_005

export class QrGateway implements CloudService {
  readonly routes: Routes = {
    '/scan/sid': () => this.takeTicket(),
    '/scan/getPhone': async ({ body }, left) => {
      const phone = await this.waitForPhone((body as { sid: string }).sid, left)
      if (!phone) throw new Refusal(LAPSED, 'not scanned')
      return phone
    },
  }

  readonly commands: Commands = {
    /** A phone scans the QR code that is shown; by its name or address when there are several. */
    scan: (phone) => this.scanWith(phone),
  }

  /** How long a ticket can be scanned, in ms. */
  lifetime = 60_000
  /** Each ticket that a computer waits with, and what ends the wait. */
  private readonly waiting = new Map<string, (phone: string | undefined) => void>()

  takeTicket() {
    return { sid: randomUUID(), timeout: this.lifetime }
  }

  /** The phone's record as JSON; undefined when no phone has scanned the ticket in time. */
  waitForPhone(sid: string, left: AbortSignal): Promise<string | undefined> {
    return new Promise((resolve) => {
      const end = (phone: string | undefined) => {
        clearTimeout(timer)
        this.waiting.delete(sid)
        resolve(phone)
      }
      const timer = setTimeout(end, this.lifetime, undefined)
      left.addEventListener('abort', () => end(undefined), { once: true })
      this.waiting.set(sid, end)
    })
  }

  /** A phone scans the code that was shown last. */
  scan({ host, deviceName, deviceType, account }: FoundPhone) {
    const end = [...this.waiting.values()].at(-1)
    if (!end) throw new Error('No code is shown')
    end(JSON.stringify({ deviceName, userName: account, ip: [host], deviceType, connectionId: randomUUID() }))
  }

  /** The phone with this name or address, or the first that runs on this machine, scans the code. */
  async scanWith(name?: string) {
    const phones = await findRunningPhones()
    const phone = name ? phones.find(({ host, deviceName }) => host === name || deviceName === name) : phones[0]
    if (!phone) throw new Error('No such phone runs')
    this.scan(phone)
  }
}

/**
 * Starts the whole program among stand-ins for phones, the local connect service and the account's servers, and uses the
 * main window as its user does.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { PORTS } from '../src/base/common/ports'
import { startCloud } from '../stand-ins/cloud'
import type { Offer } from '../stand-ins/cloud/update-feed'
import { startConnectService } from '../stand-ins/connect-service'
import { describePhone } from '../stand-ins/connect-service/phones-in-reach'
import { startPhone, type PhoneOptions, type StandInPhone } from '../stand-ins/phone'
import { Program, WAIT_MS } from './program'

const ACCOUNT = 'ann'

/** Each phone needs the usual port, so each has an address of its own. */
const HOSTS = ['127.0.0.1', '127.0.0.2', '127.0.0.3']

export interface Surroundings {
  /** Somebody is signed in. */
  signedIn?: boolean
  /** The phones belong to the account. By default they do when somebody is signed in. */
  ownPhones?: boolean
  stored?: Record<string, unknown>
  /** What the update feed offers. */
  release?: Offer
  /** The command-line switches. */
  switches?: string[]
  env?: Record<string, string>
  /** Gets the data folder before the program starts. */
  prepare?: (data: string) => unknown
}

export async function startAmongStandIns({
  signedIn = false,
  ownPhones = signedIn,
  stored,
  release = 'none',
  switches,
  env,
  prepare,
}: Surroundings = {}) {
  const phones: StandInPhone[] = []
  const service = await startConnectService({
    ports: [PORTS.connectService, PORTS.mtpService],
    search: async () => phones.map(describePhone),
    lookEvery: 100,
  })
  const cloud = await startCloud()
  cloud.updates.offer = release
  const userInfo = { openId: ACCOUNT, token: 'stand-in-token', quor_account_cookie_pexo_openid: ACCOUNT }
  // Automatic connection is off, so that only the test connects devices.
  const store = { currentLanguage: 'en_US', LoginDevice: false, ...(signedIn && { userInfo }), ...stored }
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  mkdirSync(join(data, 'halvorn'))
  writeFileSync(join(data, 'halvorn', 'store.json'), JSON.stringify(store))
  await prepare?.(data)
  const program = await Program.start({ data, switches, env: { TOLVANE_CLOUD_STAND_IN: cloud.url, ...env } })
  const { page } = program

  return {
    program,
    page,
    service,
    cloud,

    /** A phone or tablet comes into reach. */
    async bringPhone(facts: PhoneOptions['facts'] = {}): Promise<StandInPhone> {
      const phone = await startPhone({ host: HOSTS[phones.length], port: PORTS.phoneConnection, facts })
      phone.facts.baseInfo.phoneBleId = `${phones.length + 1}-of-the-test`
      if (ownPhones) Object.assign(phone.facts.baseInfo, { isLogin: true, openid: ACCOUNT, quorAccount: ACCOUNT })
      phones.push(phone)
      return phone
    },

    click: (text: string, within = '') => page.locator(`${within} :is(button, a, label)::-p-text(${text})`).click(),

    async stop() {
      await program.stop()
      service.stop()
      await Promise.all([cloud.stop(), ...phones.map((phone) => phone.close())])
    },
  }
}

export type World = Awaited<ReturnType<typeof startAmongStandIns>>

interface Shown {
  innerText: string
  checkVisibility(options: object): boolean
}

/** Runs in the page. */
const readTexts = (found: Shown[]) =>
  found
    .filter((element) => element.checkVisibility({ visibilityProperty: true }))
    .map((element) => element.innerText.replaceAll(/\s+/g, ' ').trim())

/** What can be read of the page's elements, each trimmed and with single spaces. */
export const textsOf = (page: Page, selector: string) => page.$$eval(selector, readTexts)

/** Waits for these very texts. The page itself looks for them: some are there for a moment only. */
export async function shows(page: Page, selector: string, texts: string[]) {
  const wanted = texts.join('|')
  const found = `[...document.querySelectorAll(${JSON.stringify(selector)})]`
  const isThere = `(${readTexts})(${found}).join('|') === ${JSON.stringify(wanted)}`
  await page.waitForFunction(isThere, { polling: 20, timeout: WAIT_MS }).catch(async (cause: Error) => {
    const seen = (await textsOf(page, selector)).join('|')
    throw new Error(`Waited in vain for "${wanted}" in ${selector}; there was "${seen}"`, { cause })
  })
}

/** Goes through the connection dialog as its user does: gives up at each step, tries again, and takes other ways. */
import { afterEach, expect, test, vi } from 'vitest'
import { startAdbServer, type StandInAdbServer } from '../stand-ins/adb'
import { describePhone } from '../stand-ins/connect-service/phones-in-reach'
import type { StandInPhone } from '../stand-ins/phone'
import { shows, startAmongStandIns, textsOf, type World } from './connected-program'
import { until } from './program'

let world: World
/**
 * Only the cable tests start one. The variable keeps its value between tests, so stop may be
 * called again on a server already stopped.
 */
let adb: StandInAdbServer | undefined
afterEach(async () => {
  vi.unstubAllEnvs()
  await world?.stop()
  adb?.stop()
})

const title = (text: string) => shows(world.page, '.connect-page__title', [text])
const tab = (text: string) => shows(world.page, '[role=tab][aria-selected=true]', [text])
/**
 * The wait compares joined texts, so an empty list is met once no visible dialog has text left.
 */
const isClosed = () => shows(world.page, '.connection-dialog', [])
const close = () => world.page.locator('.connection-dialog__close').click()

/**
 * The success is looked for first, since the dialog then closes without a click. The rows are read
 * once, without waiting, and must be exactly one.
 */
async function isConnected() {
  await title('Successfully connected')
  await isClosed()
  expect(await textsOf(world.page, '.device-row')).toEqual([expect.stringContaining('Disconnect')])
}

async function openSearch() {
  await world.click('Connect via search')
  await tab('Connect via search')
}

async function isScannedBy(phone: StandInPhone) {
  await world.page.locator('.qr-scan__code--ready svg').wait()
  // A scan that throws counts as not yet possible and is tried again. The check itself carries the
  // scan out, so it must not be repeated once this has returned true.
  const isScanned = () => {
    try {
      world.cloud.qrGateway.scan(describePhone(phone))
      return true
    } catch {
      return false
    }
  }
  await until(isScanned, 'the code')
}

test('whoever gives a connection up can start the next one at once', async () => {
  // Without the second option, being signed in would make the phones the account's own.
  world = await startAmongStandIns({ signedIn: true, ownPhones: false })
  const { service, click } = world
  const phone = await world.bringPhone()
  await openSearch()

  // The phone's user has not answered yet.
  service.phones.asksUser = true
  await click('Connect now')
  await title('A connection request sent to Stand-in T1')
  await click('Cancel connection')
  await tab('Connect via search')
  await click('Connect now')
  await title('A connection request sent to Stand-in T1')
  await close()
  await isClosed()
  // One cancel came from the button and one from closing the dialog: both ways have to tell the
  // service.
  expect(service.requests.filter(({ event }) => event === 'cancelSSDPConnect')).toHaveLength(2)

  // The phone is slow to answer.
  service.phones.asksUser = false
  phone.behaviour.delay = 1000
  await openSearch()
  await click('Connect now')
  await title('Connecting…')
  await click('Cancel connection')
  await tab('Connect via search')
  phone.behaviour.delay = 0
  await click('Connect now')
  await isConnected()
  // The attempt given up must not leave a second socket beside the one that succeeded.
  expect(phone.sockets.size).toBe(1)
})

test('a failure names its reason, is tried again, and leads to the QR code, which connects', async () => {
  world = await startAmongStandIns({ signedIn: true, ownPhones: false })
  const { page, service, click } = world
  const phone = await world.bringPhone()
  await openSearch()
  // One answer is taken per attempt. The first leads to a retry, the second back to the search
  // tab, and after the third the same 'Reconnect' button leads to the QR code instead.
  service.tell('connectSSDP', { error: -10_001 }, { error: -10_004 }, { error: -10_003 })
  await click('Connect now')
  await title('Connection failed')
  await shows(page, '.connect-page__desc', ['Phone is connecting to another computer. Disconnect it and try again.'])
  await click('Reconnect')
  await title('Rejected by the other party')
  await click('Got it')
  await tab('Connect via search')
  await click('Connect now')
  await title('Connection failed')
  await click('Reconnect')
  await tab('Scan to connect')
  await isScannedBy(phone)
  await isConnected()
})

test('the way to the search leads past what the computer lacks for it', async () => {
  world = await startAmongStandIns({ signedIn: true })
  const { adapters } = world.service
  Object.assign(adapters, { ble_enable: false, wlan_enable: false })
  await world.click('Connect via search')
  await title('Turn on Bluetooth on your computer')
  // No click is needed here: the dialog notices the change by itself and goes on to Wi-Fi, which
  // its own button then turns on.
  adapters.ble_enable = true
  await title('Turn on Wi-Fi on your computer')
  await world.click('Turn on now')
  await tab('Connect via search')
  expect(adapters.wlan_enable).toBe(true)
})

test('a phone at the cable is connected once its user has allowed that and unlocked it', async () => {
  adb = await startAdbServer()
  vi.stubEnv('ANDROID_ADB_SERVER_PORT', String(adb.port))
  world = await startAmongStandIns()
  const phone = await world.bringPhone()
  phone.behaviour.versionAnswer = '0009'
  await phone.plugIn(adb.port)
  await title('Authorization required screen')
  phone.behaviour.versionAnswer = '0000'
  phone.behaviour.screenLocked = true
  await world.click('Reconnect')
  await title('Connect to the Phone via USB')
  // Limited to the dialog, because the text selector also matches parts of longer labels, such as
  // 'Connect via search'.
  await world.click('Connect', '.connection-dialog')
  // While the phone is locked, the click gets no further than the shaking. Unlocking is then
  // enough, without another click.
  await world.page.locator('.unlock--shakes').wait()
  phone.behaviour.screenLocked = false
  await title('Connecting…')
  await isConnected()
})

test('a further locked device takes the guide over, and is connected once it is unlocked', async () => {
  adb = await startAdbServer()
  vi.stubEnv('ANDROID_ADB_SERVER_PORT', String(adb.port))
  world = await startAmongStandIns()
  const phone = await world.bringPhone()
  const pad = await world.bringPhone({ deviceType: 'pad' })
  phone.behaviour.screenLocked = pad.behaviour.screenLocked = true
  await phone.plugIn(adb.port)
  await title('Connect to the Phone via USB')
  await pad.plugIn(adb.port)
  await title('Connect to the Tablet via USB')
  pad.behaviour.screenLocked = false
  await title('Successfully connected')
  expect(pad.sockets.size).toBe(1)
})

test('a replacement that was given up costs the connected phone nothing', async () => {
  world = await startAmongStandIns({ signedIn: true, ownPhones: false })
  const phone = await world.bringPhone()
  const pad = await world.bringPhone({ deviceType: 'pad' })
  await openSearch()
  // Both devices offer the same button, so the way goes from the name up to its list item and down
  // to the button there.
  await world.page.locator('::-p-xpath(//*[contains(text(), "T1")]/ancestor::li//button)').click()
  await isConnected()

  await world.click('Connect to other devices')
  await world.click('Replace')
  await tab('Scan to connect')
  await close()
  await isClosed()
  await world.page.evaluate(`location.hash = '/connection/index?deviceType=pad'`)
  await world.click('Connect now', '.device-card')
  await world.page.locator('[role=tab]::-p-text(Scan to connect)').click()
  await isScannedBy(pad)
  await title('Successfully connected')
  // The phone's one socket shows that neither the abandoned replacement nor the tablet's
  // connection cost it its own.
  expect([phone.sockets.size, pad.sockets.size]).toEqual([1, 1])
})

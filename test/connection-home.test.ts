/** Connects, replaces and disconnects devices from the start screen, as its user does. */
import { afterEach, expect, test } from 'vitest'
import { shows, startAmongStandIns, textsOf, type World } from './connected-program'
import { until } from './program'

let world: World
afterEach(() => world?.stop())

const ROW = '.device-row'
const OVER_WLAN = 'Wi-Fi connection 2.4G Disconnect'
/**
 * The rows have to match in number, order and whole text, so an expected row is its full label
 * with the button.
 */
const lists = (...rows: string[]) => shows(world.page, ROW, rows)

/** The button in the row of the device. */
const clickOf = (name: string) =>
  world.page.locator(`::-p-xpath(//li[contains(@class, "device-row") and contains(., "${name}")]//button)`).click()

/** Waits until the dialog has shown the success and closed itself. */
async function isConnected() {
  await shows(world.page, '.connect-page__title', ['Successfully connected'])
  await shows(world.page, '.connection-dialog', [])
}

/** Waits for the prompt in the prompt window. */
async function isTold(title: string) {
  const { browser } = world.program
  // The prompt is a page of its own, told by its url. It is looked up afresh after the wait, whose
  // result is not used.
  const promptPage = async () => (await browser.pages()).find((page) => page.url().includes('disconnectprompt'))
  await until(promptPage, 'the prompt window')
  await shows((await promptPage())!, '.prompt__title', [title])
}

test('a phone is found, clicked and connected, a tablet comes beside it, and both go', async () => {
  world = await startAmongStandIns({ signedIn: true })
  const { click } = world
  const phone = await world.bringPhone()
  // 'Mirror now' is the label for the account's own phones; for others the button reads 'Connect
  // now'.
  await lists('Stand-in T1 Mirror now')
  await clickOf('T1')
  await isConnected()
  await lists(`Stand-in T1 ${OVER_WLAN}`)

  await world.bringPhone({ deviceType: 'pad' })
  await clickOf('Pad')
  await click('Add device')
  await isConnected()
  // The device connected last comes first. Once disconnected, the tablet drops below the phone
  // that is still connected.
  await lists(`Stand-in Pad ${OVER_WLAN}`, `Stand-in T1 ${OVER_WLAN}`)

  await clickOf('Pad')
  await click('OK')
  await lists(`Stand-in T1 ${OVER_WLAN}`, 'Stand-in Pad Recently connected Mirror now')

  phone.drop()
  await isTold('Disconnected from Phone')
})

test('of two phones, the card shows and disconnects the one whose row was clicked', async () => {
  world = await startAmongStandIns({ signedIn: true })
  const { page, click } = world
  await world.bringPhone()
  // Without these facts the second phone would carry the id and name of the first.
  await world.bringPhone({ mobileDeviceId: 'second', mobileDeviceName: 'Second' })
  await clickOf('T1')
  await isConnected()
  await clickOf('Second')
  await click('Add device')
  await isConnected()

  for (const name of ['Second', 'Stand-in T1']) {
    await page.locator(`${ROW} ::-p-text(${name})`).click()
    await shows(page, '.summary__name', [name])
    if (name === 'Second') await click('Back', '.device-card')
  }
  await click('Disconnect', '.summary')
  await click('Back', '.device-card')
  await lists(`Second ${OVER_WLAN}`, 'Stand-in T1 Mirror now')
})

test('a device takes the place of the connected one, and a rescan that fails leaves the list as it was', async () => {
  world = await startAmongStandIns({ signedIn: true })
  const { page, service, click } = world
  await world.bringPhone()
  await world.bringPhone({ deviceType: 'pad' })
  await clickOf('T1')
  await isConnected()
  await clickOf('Pad')
  await click('Replace')
  await isConnected()
  const rows = [`Stand-in Pad ${OVER_WLAN}`, 'Stand-in T1 Mirror now']
  await lists(...rows)

  service.tell('preconnect_startScan', 'gone')
  // The link is gone for half a second only, so the watch begins before the click.
  await Promise.all([shows(page, '.center__head', ['My devices']), click('Refresh')])
  // With the link back, the refresh button returns to the head. From then on the rows can be read
  // once, without waiting.
  await shows(page, '.center__head', ['My devices Refresh'])
  expect(await textsOf(page, ROW)).toEqual(rows)
})

test('who was sent here from another screen finds the phone by searching, and is shown the way back', async () => {
  world = await startAmongStandIns({ signedIn: true, ownPhones: false })
  const { page, click } = world
  await world.bringPhone()
  await world.bringPhone({ mobileDeviceId: 'T2', mobileDeviceName: 'Stand-in T2' })
  const goTo = (route: string) => page.evaluate(`location.hash = '${route}'`)
  await goTo('/connection/detail')
  // Waited for, so that the start screen is really left and then entered anew with the query.
  await shows(page, '.home', [])
  await goTo('/connection/index?mobileDeviceId=T2&backRouter=/connection/detail')

  await click('Connect via search')
  await shows(page, ROW, ['Stand-in T1 Connect now', 'Stand-in T2 Connect now'])
  await clickOf('T2')
  // The closing is not waited for here as in the other tests: 'Go to' is clicked while the success
  // is still shown.
  await shows(page, '.connect-page__title', ['Successfully connected'])
  await click('Go to')
  // 'Go to' leads to the backRouter of the query, a screen without .home that still lists the
  // devices.
  await shows(page, '.home', [])
  await lists(`Stand-in T2 ${OVER_WLAN}`)

  // The dialog belongs to the start screen, and opens over the others all the same.
  await click('Connect to other devices')
  await click('Replace')
  await shows(page, '[role=tab][aria-selected=true]', ['Scan to connect'])
})

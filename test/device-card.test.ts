/** Mirrors and coordinates devices from their card, with stand-ins as the native programs. The tests build on each other. */
import { rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { StandInPhone } from '../stand-ins/phone'
import { shows, startAmongStandIns, textsOf, type World } from './connected-program'
import { HELPER_STAND_INS, isRunning, tellHelper } from './helper-programs'
import { testInTurn } from './in-turn'

const NAME = 'Ann "T1" & co'
const MIRROR = '.mirror-card .feature-button'
const COORDINATION = '.coordination-card .feature-button'

let world: World
let phone: StandInPhone
/**
 * The result of the assignment is discarded with void. A retry calls this again, so the tests must
 * read `world` when they run and not keep an older one.
 */
const start = async () => void (world = await startAmongStandIns({ signedIn: true, env: HELPER_STAND_INS }))
testInTurn(start, () => world?.stop())

const press = (selector: string) => world.page.locator(selector).click()
const answer = (button: string) => world.click(button, '.coordination-box')
/**
 * The name stands between double quotes in the XPath, so it can't hold any itself. That is why the
 * phone called `Ann "T1" & co` is looked up by the part `T1`.
 */
const rowOf = (name: string) => `//li[contains(@class, "device-row") and contains(., "${name}")]`
const toasts = () => textsOf(world.page, '.el-message')

/**
 * Presses the button in the device's row, answers the question if one is expected, and goes on
 * once the success title has shown and the dialog is gone. The row's link then opens the card on
 * which the tests press their buttons.
 */
async function connect(name: string, question?: string) {
  await press(`::-p-xpath(${rowOf(name)}//button)`)
  if (question) await world.click(question)
  await shows(world.page, '.connect-page__title', ['Successfully connected'])
  await shows(world.page, '.connection-dialog', [])
  await press(`::-p-xpath(${rowOf(name)}//*[@role="link"])`)
}

async function closeDialog() {
  await press('.connection-dialog__close')
  await shows(world.page, '.connection-dialog', [])
}

/** The device types that the relay was last sent, from left to right. */
async function relayLayout() {
  const { layout } = await tellHelper<{ layout: { deviceType: number; x: number }[] }>('vuzuvedod', 'coordination')
  // Sorting by x makes the result independent of the order in which the relay holds the devices.
  // For instance, type 32 at x 1920 and type 64 at x 0 give ['pc', 'phone']. A type outside the
  // table becomes undefined and fails the comparison.
  return layout
    .toSorted((a, b) => a.x - b.x)
    .map(({ deviceType }) => ({ 32: 'phone', 64: 'pc', 256: 'pad' })[deviceType])
}

async function drag(from: string, to: string) {
  const { page } = world
  const middleOf = async (id: string) => (await page.$(`.tiles--sortable [data-id=${id}]`))!.clickablePoint()
  // Both points are taken before the mouse goes down, because the tiles may change places during
  // the drag.
  const [start, end] = [await middleOf(from), await middleOf(to)]
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  // Ends 20 pixels left of the target's middle, so that the tile lands before the target. The ten
  // steps give the page a series of moves to follow instead of one jump.
  await page.mouse.move(end.x - 20, end.y, { steps: 10 })
  // The button is released only when the dragged tile or its slot stands first. This makes the
  // function fit only for drags to the leftmost place.
  await page.waitForSelector('.tiles--sortable > .sortable-ghost:first-child, .slot--target:first-child')
  await page.mouse.up()
}

test('a connected phone is mirrored; mirroring is stopped and started again, and a crash is told', async () => {
  phone = await world.bringPhone({ mobileDeviceName: NAME })
  await connect('T1')
  await shows(world.page, MIRROR, ['Turn off Screen Mirroring'])
  await expect.poll(() => isRunning('lumaro')).toBe(true)
  const args = await tellHelper<string[]>('lumaro', 'arguments')
  // Finding the whole name at index 4 shows that its space, quotes and ampersand reached the
  // program as one argument.
  expect([args.length, args[4], args[13]]).toEqual([34, NAME, 'quorScreenstand-in-phone-1'])

  await press(MIRROR)
  // Waiting for the button to be idle lets the next line check the process just once, without
  // polling.
  await shows(world.page, `${MIRROR}[aria-busy=false]`, ['Turn on Screen Mirroring'])
  expect(await isRunning('lumaro')).toBe(false)
  expect(await toasts()).toEqual([])

  await press(MIRROR)
  // Text that occurs twice splits the log into three pieces, so this waits for the second start to
  // connect before the helper is told to exit.
  await expect.poll(() => world.program.log().split('addWs: moduleName=QUORSCREEN').length).toBe(3)
  await tellHelper('lumaro', 'exit', '1')
  await expect.poll(toasts).toContain('Screen Mirroring stopped unexpectedly')
  await shows(world.page, `${MIRROR}[aria-busy=false]`, ['Turn on Screen Mirroring'])
  // Mirroring is left on, because the next test begins with the question about ending it.
  await press(MIRROR)
  await shows(world.page, MIRROR, ['Turn off Screen Mirroring'])
})

test('coordination asks to end mirroring, and a dragged tile reaches the relay', async () => {
  await press(COORDINATION)
  await answer('开启键鼠协同')
  await world.click('Got it', '.guide')
  await shows(world.page, '.guide', [])
  expect(await isRunning('lumaro')).toBe(false)
  expect(await relayLayout()).toEqual(['pc', 'phone'])

  await drag('phone', 'pc')
  await expect.poll(relayLayout).toEqual(['phone', 'pc'])
  // Now the change comes from the relay's side: the drag had put the phone first, and the tiles
  // must follow the relay back to this device first.
  await tellHelper('vuzuvedod', 'reverse')
  await shows(world.page, '.tiles--sortable .tile', ['This device', NAME])
  await closeDialog()
  await shows(world.page, COORDINATION, ['Turn off collaboration'])
})

test('a tablet joins through the same relay, whose death turns both off', async () => {
  await world.bringPhone({ deviceType: 'pad' })
  await world.click('Back', '.device-card')
  await connect('Pad', 'Add device')
  await press(COORDINATION)
  await expect.poll(relayLayout).toEqual(['pc', 'phone', 'pad'])
  await closeDialog()
  // Two pieces mean that the text occurs once: the tablet was added without a second connection of
  // the relay.
  expect(world.program.log().split('addWs: moduleName=KEYBOARDMOUSECOORDINATION').length).toBe(2)

  await tellHelper('vuzuvedod', 'exit', '1')
  await expect.poll(toasts).toContain('Lissamere stopped unexpectedly')
  await shows(world.page, COORDINATION, ['Turn on collaboration'])
  // The three places, for this device, the phone and the tablet, must outlive the relay that used
  // them.
  const places = await world.page.evaluate(`JSON.parse(localStorage.KeyboardMouseCoordination).length`)
  expect(places).toBe(3)
  await world.click('Disconnect', '.device-card')
  await shows(world.page, '.summary__buttons button:first-child', ['Connect to this Tablet'])
})

test('the next start brings the relay back, and mirroring asks to end the coordination', async () => {
  await world.page.evaluate(`location.hash = '/connection/index?deviceType=phone'`)
  await shows(world.page, '.summary__name', [NAME])
  await press(COORDINATION)
  await shows(world.page, COORDINATION, ['Turn off collaboration'])
  await press(MIRROR)
  await answer('开启投屏')
  // The selector matches the buttons of both cards, so one check covers mirroring being on and
  // coordination being off.
  await shows(world.page, '.feature-button', ['Turn off Screen Mirroring', 'Turn on collaboration'])
  // An answer at all means that the relay still runs, since `tellHelper` rejects otherwise. Only
  // the phone has left its layout.
  expect(await relayLayout()).toEqual(['pc'])
})

test('a received file is listed until its phone goes, and the mirroring program goes with it', async () => {
  // The helper answers with the path of the received file, which is deleted at once. The record
  // must still be listed, and opening it must report the missing file.
  rmSync(await tellHelper<string>('xdfs', 'receive', 'report.txt', NAME))
  await world.click('File transfer history')
  await shows(world.page, '.record__details', [`1.50KB | From ${NAME}`])
  await world.click('View')
  await shows(world.page, '.record__details', ['File does not exist'])

  phone.drop()
  await shows(world.page, '.records', ['No records'])
  await expect.poll(() => isRunning('lumaro')).toBe(false)
})

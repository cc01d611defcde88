/** Uses the components on a page that is zoomed, as the program's are on a small screen. */
import { beforeEach, expect, test } from 'vitest'
import { find, heard, isVisible, openGallery, page } from './open-gallery'

openGallery()

// As the shell does it.
beforeEach(async () => {
  // At 0.8 a length of 100px is drawn 80 wide, so a pointer position written into a style without
  // conversion would land a fifth short.
  await page.addStyleTag({ content: ':root { zoom: 0.8 } body { position: relative }' })
  // Listens in the capture phase, so the position is noted even if a handler further in stops the
  // event.
  await page.evaluate(`addEventListener('contextmenu', ({ x, y }) => (globalThis.pointer = { x, y }), true)`)
})

type Box = Record<'left' | 'top' | 'right' | 'bottom', number>

/**
 * The result is serialised on its way out of the page, and a DOMRect has its edges as getters of
 * its prototype, hence `toJSON`.
 */
const boxOf = (selector: string) => page.$eval(selector, (element) => element.getBoundingClientRect().toJSON() as Box)

test('a menu opens at the pointer', async () => {
  await find('v-contextmenu', 'bound', '.target').click({ button: 'right' })
  await expect.poll(() => isVisible('.v-contextmenu')).toBe(true)
  const pointer = await page.evaluate(() => (globalThis as unknown as { pointer: { x: number; y: number } }).pointer)
  // `$eval` takes the first match, so menus hidden by an inline style are passed over.
  const { left, top, bottom } = await boxOf('.v-contextmenu:not([style*="display: none"])')
  expect(Math.abs(left - pointer.x)).toBeLessThan(2)
  // The menu may hang below the pointer or stand above it: either edge will do.
  expect(Math.min(Math.abs(top - pointer.y), Math.abs(bottom - pointer.y))).toBeLessThan(2)
})

test.each(['ltr', 'rtl'])('the rubber band takes what it covers, written %s', async (dir) => {
  await page.evaluate(`document.documentElement.dir = '${dir}'`)
  // Scrolls before it measures, since the boxes count from the viewport, as the mouse does.
  const items = await page.$$eval('[data-example^="two dozen"] .draggable-item', (found) => {
    found[0]!.scrollIntoView({ block: 'center' })
    return found.map((item) => item.getBoundingClientRect().toJSON() as Box)
  })
  const [first, last] = [items[0]!, items[10]!]
  // Two pixels outside the box, where its row begins if `isOuter`, else where it ends: `left - 2`
  // and `right + 2` in ltr, swapped in rtl.
  const edge = (box: Box, isOuter: boolean) => (isOuter === (dir === 'ltr') ? box.left - 2 : box.right + 2)
  await page.mouse.move(edge(last, false), last.bottom + 2)
  await page.mouse.down()
  await page.mouse.move(edge(first, true), first.top - 2)
  const band = await boxOf('.select-box')
  await page.mouse.up()
  // With eight items in a row, 0 and 10 are opposite corners of three columns in two rows.
  expect((await heard()).at(-1)).toBe('selectedMap "0 1 2 8 9 10"')
  expect(Math.abs(band.top - first.top + 2)).toBeLessThan(2)
  expect(Math.abs((dir === 'ltr' ? band.left : band.right) - edge(first, true))).toBeLessThan(2)
})

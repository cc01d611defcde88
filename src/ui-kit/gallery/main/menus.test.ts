/** Uses the context menus in Chromium. */
import { expect, test } from 'vitest'
import { find, heard, isVisible, openGallery, page } from './open-gallery'

openGallery()

const MASKER = '.v-contextmenu-modal'
const target = (example: string) => find('v-contextmenu', example, '.target')
/**
 * Finds an entry by its words, in whichever menu has them.
 */
const entry = (text: string) => page.locator(`.v-contextmenu-item ::-p-text(${text})`)

test('a right click opens the menu; the click that closes it reaches nothing underneath', async () => {
  await target('bound').click({ button: 'right' })
  await expect.poll(() => isVisible('.v-contextmenu')).toBe(true)
  // The other example opens its own menu when it is clicked.
  const other = await target('on a click').waitHandle()
  const { x, y } = await other.clickablePoint()
  // Clicks a bare point of the window, so the click lands on whatever lies on top there. That is
  // the masker, and the other example must not notice: the list below has no second "show".
  await page.mouse.click(x, y)
  await expect.poll(() => isVisible('.v-contextmenu')).toBe(false)
  expect(await page.$(MASKER)).toBeNull()
  expect(await heard()).toEqual(['contextmenu', 'show', 'hide'])
})

// Here the masker goes but the menu stays, so the next click does reach the other example. Its
// menu then hides this one, which is the only "hide". The disabled entry reports no click.
test('a click on a disabled entry takes away the masker alone; the next menu hides this one', async () => {
  await target('bound').click({ button: 'right' })
  await entry('Rename').click()
  await expect.poll(() => isVisible('.v-contextmenu')).toBe(true)
  expect(await page.$(MASKER)).toBeNull()
  await target('on a click').click()
  await expect.poll(() => isVisible('::-p-text(Select all)')).toBe(true)
  await expect.poll(() => isVisible('::-p-text(Rename)')).toBe(false)
  expect(await heard()).toEqual(['contextmenu', 'show', 'hide'])
})

test('the keyboard goes through submenus and back, and Escape closes', async () => {
  const press = async (...keys: ('ArrowDown' | 'ArrowUp' | 'ArrowLeft' | 'ArrowRight' | 'Enter' | 'Escape')[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await target('bound').click({ button: 'right' })
  // Takes the pointer off the menu, so that only the keys choose an entry.
  await page.mouse.move(0, 0)
  // ArrowRight enters a submenu and ArrowLeft leaves it. Enter then chooses the entry "phone", and
  // the menu hides after the click was reported.
  await press('ArrowUp', 'ArrowUp', 'ArrowRight', 'ArrowDown', 'ArrowRight', 'ArrowLeft', 'ArrowUp', 'Enter')
  expect(await heard()).toEqual(['contextmenu', 'show', 'click phone', 'hide'])
  await target('bound').click({ button: 'right' })
  await press('Escape')
  await expect.poll(() => isVisible('.v-contextmenu')).toBe(false)
})

test('v-pop-contextmenu opens above the dialog that it is used in, and goes when the window is resized', async () => {
  await find('v-pop-contextmenu', 'in a dialog', 'button').click()
  // The note lies in a dialog, so its menu has to come out above that for "Restore" to be clicked
  // at all.
  const note = page.locator('.el-dialog ::-p-text(Note 2)')
  await note.click({ button: 'right' })
  await entry('Restore').click()
  expect(await heard()).toEqual(['click restore'])
  await note.click({ button: 'right' })
  // A new size of the window takes away both the menu and its masker, without any entry being
  // chosen.
  await page.setViewport({ width: 1000, height: 900 })
  await page.waitForSelector(MASKER, { hidden: true })
  await expect.poll(() => isVisible('::-p-text(Restore)')).toBe(false)
})

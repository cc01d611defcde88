/** Opens the pages of the connection dialog in Chromium, each with the data of its examples. */
import { expect, test } from 'vitest'
import { find, openGallery, page } from './open-gallery'

// The preparation runs before the gallery is loaded, so the page knows the wish for less motion
// from its first moment on.
openGallery((page) => page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]))

/** What a page has in the dialog's body; the other children of the body are leaving. */
const PAGE = '.connection-dialog .el-dialog__body > :last-child'
const open = (name: string, example: string) => find(name, example, 'button').click()
/**
 * `innerText` leaves out what is not rendered, so a page whose words are all hidden counts as
 * empty. `$eval` throws when nothing matches: wait for the element first.
 */
const textOf = (selector: string) =>
  page.$eval(selector, (element) => (element as unknown as { innerText: string }).innerText)

test('every page says something within the dialog, and can be closed', async () => {
  // Collects the faults of all pages, thrown errors included, so that a single run names each of
  // them instead of stopping at the first.
  const faults: string[] = []
  page.on('pageerror', (error) => faults.push(String(error)))
  // Its words are the longest.
  await page.select('[aria-label="Language"]', 'ru_RU')
  // Takes the buttons inside the "connecting" element and those of the articles that follow it as
  // siblings. The count below keeps the loop from passing because the selector found nothing.
  const buttons = await page.$$('[id="connecting"] button, [id="connecting"] ~ article button')
  expect(buttons.length).toBeGreaterThan(30)
  for (const button of buttons) {
    // Clicks from within the page, which needs neither scrolling nor a free spot under the mouse.
    await button.evaluate((element) => element.click())
    await page.waitForSelector(PAGE)
    const name = await button.evaluate((element) => element.closest('article')!.id)
    const isWider = await page.$eval(PAGE, ({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
    if (isWider) faults.push(`${name} is too wide`)
    // The page `connectLogin` may be without text, but its width is checked like that of the
    // others.
    if (name !== 'connectLogin' && !(await textOf(PAGE))) faults.push(`${name} is empty`)
    await page.locator('.connection-dialog__close').click()
    // The next page must not open before this dialog has gone, or `PAGE` could match the old one.
    await page.waitForSelector('.connection-dialog', { hidden: true })
  }
  expect(faults).toEqual([])
})

test('the USB guide is walked by its arrows and dots, and leads back', async () => {
  const click = (label: string) => page.locator(`.steps [aria-label="${label}"]`).click()
  // The labels of the arrows that can't be seen. With `visibilityProperty`, an arrow under
  // `visibility: hidden` counts as hidden too, though it still takes up room.
  const hidden = () =>
    page.$$eval('.step-arrow', (arrows) =>
      arrows.filter((arrow) => !arrow.checkVisibility({ visibilityProperty: true })).map((arrow) => arrow.ariaLabel),
    )
  await open('usbGuide', 'phone')
  await page.locator('.steps').wait()
  expect(await hidden()).toEqual(['Previous'])
  await click('Next')
  expect(await textOf('.steps__text')).toMatch(/^Keep tapping/)
  await page.locator('.steps__dots > :last-child').click()
  expect(await textOf('.steps__text')).toMatch(/^If prompted/)
  await expect.poll(hidden).toEqual(['Next'])
  await page.locator('.connection-dialog [aria-label="Back"]').click()
  await page.waitForSelector('.connection-dialog', { hidden: true })

  // "Back" depends on where the guide was opened: from the "phone" example it closes the dialog,
  // from "VPN" it leads to the tab "Connect via search".
  await open('usbGuide', 'VPN')
  await page.locator('.connection-dialog [aria-label="Back"]').click()
  await page.locator('[aria-selected="true"]::-p-text(Connect via search)').wait()
})

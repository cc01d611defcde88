/** Opens the built gallery in Chromium and uses the components as their users do. */
import { expect, test } from 'vitest'
import { errors, find, heard, isVisible, openGallery, page } from './open-gallery'

openGallery()

test('shows every registered tag, with its styles and without an error', async () => {
  // Vue keeps the mounted app on its root element, and there the components registered for all of
  // it. Names with a small first letter are the tags. The headers are split at everything but word
  // characters and hyphens, so "v-select" stays one word. A failure names the tags that no header
  // mentions.
  const missing = await page.$eval('#app', (root) => {
    const tags = Object.keys(root.__vue_app__._context.components).filter((name) => /^[a-z]/.test(name))
    const texts = [...root.querySelectorAll('article header > *')].map((text) => text.textContent).join(' ')
    const words = new Set(texts.split(/[^\w-]+/))
    return tags.filter((tag) => !words.has(tag))
  })
  expect(missing).toEqual([])
  // Without the kit's styles the button would not have this width, even if every tag were there.
  expect(await page.evaluate('getComputedStyle(document.querySelector(".button")).minWidth')).toBe('72px')
  expect(errors).toEqual([])
})

test.each([
  ['English', 'en_US'],
  ['Arabic', 'ar_EG'],
])('in %s no text of 300 characters makes the page wider', async (_, region) => {
  await page.select('aside select', region)
  // How many pixels the content sticks out of the window sideways. Arabic also lays the page out
  // from right to left.
  const beyond = await page.$eval('html', (html) => html.scrollWidth - html.clientWidth)
  expect(beyond).toBe(0)
})

test('v-select reports the chosen value as text, then as a number where it is one', async () => {
  // Opens the list anew for each choice, since choosing closes it.
  const choose = async (label: string) => {
    await find('v-select', 'field', 'button').click()
    await page.locator(`[role="option"]::-p-text(${label})`).click()
  }
  await choose('Sharp')
  await choose('No preference')
  // `input` carries text and `change` a number: "3" and 3. The empty value stays text in both and
  // doesn't become 0. These are eight events, as many as the gallery keeps; one more would push
  // the first out.
  expect(await heard()).toEqual([
    ...['show true', 'input "3"', 'change 3', 'show false'],
    ...['show true', 'input ""', 'change ""', 'show false'],
  ])
  expect(
    await find('v-select', 'field', 'button')
      .map((field) => field.textContent.trim())
      .wait(),
  ).toBe('No preference')
})

test('v-select searches 10,000 options by mouse and keyboard', async () => {
  const field = find('v-select', '10,000', '.select__field')
  const labels = () => page.$$eval('.select-list__line', (lines) => lines.map((line) => line.textContent.trim()))

  await field.click()
  // Brings the end of the list into view, where the last of the 10,000 options has to appear.
  await page.$eval('.select-list', (list) => (list.scrollTop = list.scrollHeight))
  await page.locator('[role="option"]::-p-text(Cairo 10000)').wait()
  await page.keyboard.type('cairo')
  // The search heeds capitals: "cairo" finds none of the "Cairo" options.
  expect(await labels()).toEqual([])
  // The icon in the search is its own: it empties the search and leaves the list open.
  await page.locator('[data-own-click]').click()
  await page.keyboard.type('Cairo 999')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect(await heard()).toContain('change 9992')

  await field.click()
  // A click elsewhere on the page closes the list.
  await page.locator('h1').click()
  await expect.poll(() => isVisible('.select-list')).toBe(false)
})

test('the search of v-select keeps the focus when a composed word ends', async () => {
  await find('v-select', '10,000', '.select__field').click()
  // Listens only once the search is open, so that the focus moving there doesn't count.
  await page.evaluate(`addEventListener('focusout', () => (globalThis.hasLostFocus = true))`)
  const browser = await page.createCDPSession()
  // Composes "k" and then ends the word with another character, as an input method does. The
  // keyboard of Puppeteer can't do this, hence the protocol.
  await browser.send('Input.imeSetComposition', { text: 'k', selectionStart: 1, selectionEnd: 1 })
  await browser.send('Input.insertText', { text: '开' })
  // Nothing follows the comma while `hasLostFocus` is undefined. After a loss of focus the text
  // would be "开,true".
  expect(await page.evaluate('[document.activeElement.value, globalThis.hasLostFocus].join()')).toBe('开,')
})

test('a checkbox group keeps the order of the clicks, and every box shows its list', async () => {
  // All the clicks work on one list. Monday is ticked at first, so the first click removes it and
  // leaves "we". Tuesday joins behind it, and Monday, ticked in the vertical group, comes back at
  // the end: "we, tu, mo".
  const tick = (example: string, label: string) => find('v-checkbox-group', example, `::-p-text(${label})`).click()
  await tick('row', 'Monday')
  await tick('row', 'Tuesday')
  await tick('vertical', 'Monday')
  const row = '[id="v-checkbox-group"] [data-example^="row"]'
  expect(await page.$eval(`${row} figcaption`, (caption) => caption.textContent)).toBe('row: we, tu, mo')
  // The row follows the click in the other group as well: its boxes show all three days.
  expect(await page.$$eval(`${row} [aria-checked="true"]`, (boxes) => boxes.length)).toBe(3)
})

test('radio buttons follow the arrow keys and their owner; one that looks disabled can be chosen', async () => {
  await find('v-radio-group', 'row', '::-p-text(Smooth)').click()
  await page.keyboard.press('ArrowRight')
  await find('v-radio-group', 'row', '::-p-text(Sharp)').click()
  await find('v-radio-group', 'row', '::-p-text(Sharp)').click()
  // Three events for four actions: the second click on "Sharp" changes nothing and reports
  // nothing.
  expect(await heard()).toEqual(['change 1', 'change 2', 'change 3'])
})

test('a tab strip switches when its owner follows the click, and walks with the arrow keys', async () => {
  await find('v-tab', 'tabs', '::-p-text(By cable)').click()
  await expect.poll(() => isVisible('::-p-text(Plug the phone in.)')).toBe(true)
  // The arrow only moves on to the next tab. The event comes with Enter, and the text of the first
  // tab goes when the owner has followed.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  expect(await heard()).toEqual(['on-click "first"', 'on-click "second"'])
  await expect.poll(() => isVisible('::-p-text(Plug the phone in.)')).toBe(false)
})

test('a message box confirms on Enter, and cancels on Escape and with Enter on its cancel button', async () => {
  const open = () => find('v-message-box', 'question', 'button').click()
  const box = '.message-box'
  await open()
  await page.keyboard.press('Escape')
  // Each round waits until the box has gone, so that the next click and key meet a new one.
  await expect.poll(() => isVisible(box)).toBe(false)
  await open()
  await page.keyboard.press('Enter')
  await expect.poll(() => isVisible(box)).toBe(false)
  // The list is complete: Escape, in the first round, has reported nothing here.
  expect(await heard()).toEqual(['confirm "record 7"'])

  await open()
  // Enter belongs to the button that has the focus. If the box took it for itself, a second
  // "confirm" would appear below.
  await page.focus(`${box} .message-box__buttons > :first-child`)
  await page.keyboard.press('Enter')
  await expect.poll(() => isVisible(box)).toBe(false)
  expect(await heard()).toEqual(['confirm "record 7"'])
})

test('a key that belongs to an input method neither confirms nor closes a message box', async () => {
  await find('v-message-box', 'question', 'button').click()
  await page.locator('.message-box').wait()
  const browser = await page.createCDPSession()
  for (const key of ['Enter', 'Escape']) {
    // The key has its usual name, and only the key code 229, which browsers give to keys that an
    // input method handles, tells it apart.
    await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', key, code: key, windowsVirtualKeyCode: 229 })
  }
  expect([await heard(), await isVisible('.message-box')]).toEqual([[], true])
  // The same key without that code closes the box, so it was listening all the time.
  await page.keyboard.press('Escape')
  await expect.poll(() => isVisible('.message-box')).toBe(false)
})

test('the confirm dialog answers Enter only as the first key after it was opened', async () => {
  const ask = () => find('$confirm', 'three', 'button').click()
  await ask()
  await page.keyboard.press('Enter')
  expect(await heard()).toEqual(['answer "yes"'])
  await ask()
  // Any other key first, here "a", takes from Enter its power to answer. The dialog stays, and the
  // list further down has no second "yes".
  await page.keyboard.press('a')
  await page.keyboard.press('Enter')
  await expect.poll(() => isVisible('.confirm-dialog')).toBe(true)
  await page.locator('.confirm-dialog ::-p-text(Later)').click()
  expect(await heard()).toEqual(['answer "yes"', 'answer "later"'])
  await ask()
  await page.keyboard.press('Escape')
  // Escape counts as an answer too: "cancel".
  await expect.poll(heard).toEqual(['answer "yes"', 'answer "later"', 'answer "cancel"'])
})

test('Escape closes a popover that was opened by mouse', async () => {
  await find('v-popover', 'opens itself', 'button').click()
  await page.locator('.el-popover ::-p-text(Plug the phone in)').wait()
  await page.keyboard.press('Escape')
  await expect.poll(() => isVisible('.el-popover')).toBe(false)
})

test('in Arabic v-slider has its smallest value at the right, and "up" still means more', async () => {
  await page.select('aside select', 'ar_EG')
  // Taken after the change of language, because the handle stays with this one element.
  const handle = await find('v-slider', 'amount', '[role="slider"]').waitHandle()
  const press = async (key: 'Home' | 'End' | 'ArrowUp' | 'ArrowLeft') => {
    await handle.press(key)
    // Lets a frame pass, so that the slider can draw the new value before its attributes are read.
    await page.evaluate('new Promise(requestAnimationFrame)')
    return page.evaluate(`['aria-valuetext', 'style'].map((name) => document.activeElement.getAttribute(name))`)
  }
  // From right to left, the distance from the left is 100 less the value: 0 stands at 100%, 1 at
  // 99%. ArrowUp and ArrowLeft both add one.
  expect(await press('Home')).toEqual(['0', 'left: 100%;'])
  expect(await press('ArrowUp')).toEqual(['1', 'left: 99%;'])
  expect(await press('ArrowLeft')).toEqual(['2', 'left: 98%;'])
})

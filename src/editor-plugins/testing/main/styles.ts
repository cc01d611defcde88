/** What the tests of decorations, symbols, dividers and layouts have in common. */
import type { MouseButton } from 'puppeteer-core'
import { expect } from 'vitest'
import { content, frame, page, pause, run } from './open-editor'

/** Longer than any plug-in holds its undo level back. */
export const settle = () => pause(450)

/** "(" and ")" are the markers of a red border decoration, "{" and "}" the ends of its bodies. */
export const stored = (short: string) =>
  short
    .replaceAll('(', '<qnote-font type="border" vcolor="red" position="0"></qnote-font>')
    .replaceAll(')', '<qnote-font type="border" vcolor="red" position="1"></qnote-font>')
    .replaceAll('{', '<qnote-underline scolor="red" vcolor="red" outer="border" height="2"><strong><span>')
    .replaceAll('}', '</span></strong></qnote-underline>')
    .replaceAll('§', '<qnote-symbol type="dot" size="1" vcolor="red"></qnote-symbol>')
    .replaceAll('—', '<qnote-divider type="line" size="1" vcolor="red"></qnote-divider>')

/** The saved content with "(" and ")" for markers, braces around bodies, "*" around highlights, "§" and "—". */
export const shortContent = async () =>
  (await content())
    .replace(/<qnote-font[^>]*position="(\d)"><\/qnote-font>/g, (_marker, position) => (position === '0' ? '(' : ')'))
    .replace(/<(\/?)qnote-underline.*?>/g, (_tag, isEnd) => (isEnd ? '}' : '{'))
    .replace(/<qnote-symbol.*?<\/qnote-symbol>/g, '§')
    .replace(/<qnote-divider.*?<\/qnote-divider>/g, '—')
    .replace(/<\/?qnote-mark.*?>/g, '*')
    .replace(/<\/?(strong|em|span)\b.*?>/g, '')
    .replaceAll('&nbsp;', ' ')

/** What was done since the note was loaded is exactly one step, which can also be done again. */
export async function undoesTo(start: string) {
  await settle()
  const done = await content()
  await run('Undo')
  expect(await content()).toBe(start)
  expect(await page.evaluate(() => editor.undoManager.hasUndo())).toBe(false)
  await pause(50)
  await page.evaluate(() => void editor.undoManager.add())
  await run('Redo')
  expect(await content()).toBe(done)
}

/** In the coordinates of the mouse. */
export async function centreOf(selector: string) {
  const origin = (await (await page.$('iframe'))!.boundingBox())!
  const { x, y } = (await frame.evaluate(`{
    const { x, y, width, height } = document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect();
    ({ x: x + width / 2, y: y + height / 2 })
  }`)) as { x: number; y: number }
  return { x: origin.x + x, y: origin.y + y }
}

export async function clickOn(selector: string, button: MouseButton = 'left', count = 1) {
  const { x, y } = await centreOf(selector)
  await page.mouse.click(x, y, { button, count })
  await pause(30)
}

/** Clicks a control of the open popover. */
export const choose = (selector: string) => clickOn(`.plugin-popover ${selector}`)

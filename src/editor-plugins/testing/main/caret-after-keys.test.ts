/** After each everyday key, in each kind of text, what one types stands where the caret shows: there, or after a click. */
import { describe, expect, test } from 'vitest'
import { HEAD, load, openEditor, page, press, type } from './open-editor'
import { stored } from './styles'

/** "^" stands at the start and at the end of the text that the keys are pressed in. */
const TEXTS = {
  title: '',
  paragraph: '<p>^some^ <strong>bold</strong> words</p>',
  bold: '<p>some <strong>^bold^</strong> words</p>',
  link: '<p>some <a href="https://example.com/">^linked^</a> words</p>',
  decoration: stored('<p>some ({^own^}) words</p>'),
  symbol: stored('<p>some ^§^words</p>'),
  list: '<ul><li>one</li><li>^some words^</li></ul>',
  'to-do list': '<qnote-todo><todo-item done="false">^some words^</todo-item></qnote-todo>',
  cell: '<qnote-table filename="T"><table-tr><table-td>one</table-td><table-td>^some words^</table-td></table-tr></qnote-table>',
  card: '<qnote-layout type="border" vcolor="red"><layout-title>head</layout-title><layout-desc>^some words^</layout-desc></qnote-layout>',
}
const KEYS = [
  ...['Enter', 'Backspace', 'Delete', 'Control+Backspace', 'Control+Delete', 'Control+b', 'Control+v'],
  ...['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'Control+b Enter'],
]

const shown = () => page.evaluate(() => probe.textWithCaret())

describe.each(['Chromium', 'Firefox'] as const)('%s', (browser) => {
  openEditor({ browser })

  test.each(Object.entries(TEXTS))('%s', async (_kind, text) => {
    await page.evaluate(`navigator.clipboard.writeText('pasted')`)
    const places = text ? [text.replace('^', ''), text.replace(/\^(?!.*\^)/, '')] : ['']
    const steps = places.flatMap((place) =>
      KEYS.flatMap((key) => [
        { place, key },
        { place, key, isClicked: true },
      ]),
    )
    const misses: object[] = []
    for (const { place, key, isClicked } of steps) {
      await load(`<p>above</p>${place}<p>last</p>`, place ? HEAD : HEAD.replace('T', 'T^'))
      await press(...key.split(' '))
      // Below the note, which puts the caret at the end of its last line.
      if (isClicked) await page.mouse.click(900, 700)
      const before = await shown()
      await type('Qq')
      const after = await shown()
      if (after !== before.replace('|', 'Qq|')) misses.push({ place, key, isClicked, before, after })
    }
    expect(misses).toEqual([])
  })
})

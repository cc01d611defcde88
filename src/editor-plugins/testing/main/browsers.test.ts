/** What every user does in a note, played in both browsers. */
import { describe, expect, test } from 'vitest'
import { content, frame, load, openEditor, page, paste, press, type } from './open-editor'
import { stored } from './styles'

/** In its middle. */
async function clickInto(word: string, count = 1) {
  const { x, y } = await page.evaluate((word) => {
    // Text nodes are looked at one by one, so the word must lie whole in a single node of a
    // paragraph. The first hit counts.
    const text = [...editor.getBody().querySelectorAll('p, p *')]
      .flatMap(({ childNodes }) => [...childNodes])
      .find((node) => node.nodeName === '#text' && node.nodeValue!.includes(word))!
    const range = editor.getDoc().createRange()
    range.setStart(text, text.nodeValue!.indexOf(word))
    range.setEnd(text, range.startOffset + word.length)
    // A range's rectangle is measured from the corner of the iframe, the mouse from the corner of
    // the page. Both offsets and half the size add up to the middle of the word.
    const [place, frame] = [range.getBoundingClientRect(), editor.iframeElement!.getBoundingClientRect()]
    return { x: frame.x + place.x + place.width / 2, y: frame.y + place.y + place.height / 2 }
  }, word)
  await page.mouse.click(x, y, { count })
}

const decorated = (text: string) => stored(`({${text}})`)

const withCell = (text: string) =>
  `<p>one</p><qnote-table filename="T"><table-tr><table-td>${text}</table-td></table-tr></qnote-table><p>two</p>`

/**
 * Which blank is saved as `&nbsp;` may differ between engines, so tests that do not care compare
 * this. Those about the blanks themselves use `content`.
 */
const shown = async () => (await content()).replaceAll('&nbsp;', ' ')

describe.each(['Chromium', 'Firefox'] as const)('%s', (browser) => {
  openEditor({ browser })

  test('a word is deleted, another is typed, and undo brings the first one back', async () => {
    await load('<p>one two^</p>')
    await press('Control+Backspace')
    await type('three')
    expect(await shown()).toBe('<p>one three</p>')
    // One step back for the typing, one for the deletion.
    await press('Control+z', 'Control+z')
    expect(await shown()).toBe('<p>one two</p>')
  })

  test.each([
    ['a word that was typed in place of another', '<p>one two^</p>', ['Control+Backspace']],
    ['a word that was typed in a chosen format', '<p>one ^</p>', ['Control+b']],
  ])('a click into %s puts the caret there', async (_name, before, keys) => {
    await load(before)
    await press(...keys)
    await type('three')
    await clickInto('three')
    await type('!')
    // Where in the word the click lands depends on the widths of the letters, so `thr!ee` and
    // `thre!e` both pass. A caret left at either end of the word fails.
    expect(await shown()).toMatch(/^<p>one (<strong>)?th.*!.*e(<\/strong>)?<\/p>$/)
  })

  test.each([
    ['plain', (word: string) => word],
    ['bold', (word: string) => `<strong>${word}</strong>`],
    ['decorated', decorated],
  ])('a %s word that is clicked twice is typed over, and the blanks beside it stay', async (_look, word) => {
    await load(`<p>one ${word('two')} three^</p>`)
    await clickInto('two', 2)
    await type('2 b')
    // `content` keeps the difference between the two sorts of blanks: a neighbour turned into
    // `&nbsp;` would fail here.
    expect(await content()).toBe(`<p>one ${word('2 b')} three</p>`)
    await press('Control+z')
    expect(await content()).toBe(`<p>one ${word('two')} three</p>`)
  })

  test.each(['Delete', 'Control+x'])('%s takes a word that is clicked twice, and no blank beside it', async (key) => {
    await load(`<p>one ${decorated('two')} three^</p>`)
    // One word stands on each side of the decoration, with a blank between. Each `x` takes the
    // place of its word, and both blanks must still be there.
    for (const word of ['one', 'three']) {
      await clickInto(word, 2)
      await press(key)
      await type('x')
    }
    expect(await shown()).toBe(`<p>x ${decorated('two')} x</p>`)
  })

  test.each([
    '<qnote-table filename="T"><table-tr><table-td>a</table-td></table-tr></qnote-table>',
    '<qnote-location loc="x"></qnote-location><p>two</p>',
  ])('Control+Delete at the end of a line deletes nothing of %s', async (below) => {
    await load(`<p>one^</p>${below}`)
    await press('Control+Delete')
    expect(await content()).toBe(`<p>one</p>${below}`)
  })

  test.each([
    ['Home', ''],
    ['End', ''],
    ['Shift', '<qnote-symbol type="dot" size="1" vcolor="red"></qnote-symbol>'],
  ])('after a click and %s in a table cell with "%s", letters arrive there', async (key, before) => {
    await load(withCell(before))
    const cell = (await frame.$('td'))!
    await cell.click()
    await press(key)
    await type('x')
    expect(await content()).toBe(withCell(`${before}x`))
  })

  test.each([
    ['Home', 'xonetwo'],
    ['End', 'onetwox'],
  ])('after a paste, %s stays in the table cell', async (key, text) => {
    await load(withCell('one^'))
    await paste({ text: 'two' })
    await press(key)
    await type('x')
    expect(await content()).toBe(withCell(text))
  })

  test('a click into a cell of a selected table puts the caret there', async () => {
    await load(withCell('<p>a</p><p>b</p>').replace('two', '^two'))
    await press('ArrowLeft', 'ArrowLeft')
    await frame.click('td p:last-child')
    await type('c')
    // The line is parted and joined again, which leaves `bc` only if the caret really stands in
    // it.
    await press('Enter', 'Backspace')
    expect(await content()).toBe(withCell('<p>a</p><p>bc</p>'))
  })

  test.each(['<p>one ^two</p>', '<ul><li>one ^two</li></ul>'])(
    'a line that is parted behind a blank and joined again is as before: %s',
    async (line) => {
      // The same break is taken away from both sides: by Backspace at the start of the second
      // line, and by Delete at the end of the first.
      for (const keys of [['Backspace'], ['ArrowUp', 'End', 'Delete']]) {
        await load(line)
        await press('Enter', ...keys)
        expect(await content()).toBe(line.replace('^', ''))
      }
    },
  )

  test('Enter at the start of a line changes nothing in the line above', async () => {
    // The blank at the end of the bold text is the delicate part: it must neither turn into
    // `&nbsp;` nor get lost.
    const above = '<p>one <strong>two </strong></p>'
    await load(`${above}<p>^three</p>`)
    await press('Enter')
    expect(await content()).toBe(`${above}<p><br></p><p>three</p>`)
  })

  test('a second blank shows beside the first one', async () => {
    await load('<p>one <strong>two</strong> ^three</p>')
    await type(' ')
    // Two ordinary ones would show as one.
    expect(await content()).toMatch(/<\/strong>( &nbsp;|&nbsp; )three/)
  })

  test('keys that select beyond the first letter take no other text', async () => {
    await load('<p>ab^ cd</p>')
    // Only two letters stand before the caret, so the last two steps reach past the start of the
    // line.
    await press(...Array<string>(4).fill('Shift+ArrowLeft'), 'Backspace')
    expect(await shown()).toMatch(/^<p> ?cd<\/p>$/)
  })

  test('selected text is copied and pasted, and text from elsewhere too', async () => {
    await load('<p>one two^</p><p>three</p>')
    await press('Shift+Home', 'Control+c', 'ArrowDown', 'End', 'Control+v')
    expect(await shown()).toBe('<p>one two</p><p>threeone two</p>')
    // The clipboard offers both forms here, and the HTML one is taken, as the bold letter shows.
    await paste({ text: 'a', html: 'a <b>b</b>' })
    expect(await shown()).toBe('<p>one two</p><p>threeone twoa <strong>b</strong></p>')
  })

  test('typing over the end of a line joins it with the next', async () => {
    await load('<p>^</p>')
    await type('milk\nbread')
    expect(await shown()).toBe('<p>milk</p><p>bread</p>')
    // The selection holds nothing but the break between the two lines, so typing over it leaves
    // both words whole.
    await press('Home', 'Shift+ArrowLeft')
    await type(', ')
    expect(await shown()).toBe('<p>milk, bread</p>')
  })
})

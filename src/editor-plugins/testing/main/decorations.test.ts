/*
 * Checks how decorations, highlights and selection handles behave in an open note, under commands,
 * keys, clicks, drags and an input method. Many notes are written in a short notation that
 * `stored` turns into XML, and `shortContent` gives the saved note in the same notation, so that
 * the two can be compared by eye. Round brackets are the opening and closing marker, braces hold
 * decorated text, stars a highlight, `§` is a symbol and `—` a divider. Square brackets are the
 * ends of the selection and `^` is the caret.
 */
import { describe, expect, test } from 'vitest'
import { centreOf, choose, clickOn, settle, shortContent, undoesTo, stored } from './styles'
import {
  compose,
  content,
  fire,
  frame,
  heard,
  load,
  openEditor,
  page,
  paste,
  pause,
  press,
  run,
  savedNote,
  type,
} from './open-editor'

openEditor()

describe('the commands', () => {
  // Decorations do not nest. A second kind over the middle of a text parts the first one, so
  // `({abc})` becomes three with markers of their own. One command over several lines makes a
  // single decoration, with a marker at either end and its text in pieces. A line of which the
  // selection takes in no letter stays as it is.
  test.each([
    ['border', '<p>a[b<strong>c]d</strong></p>', '<p>a({bc})d</p>'],
    ['quote', '<p>({a[b]c})</p>', '<p>({a})({b})({c})</p>'],
    ['angle', '<p>({[abc]})</p>', '<p>({abc})</p>'],
    ['slash', '<p>[a</p><ul><li>b</li><li>c]d</li></ul>', '<p>({a}</p><ul><li>{b}</li><li>{c})d</li></ul>'],
    ['border', '<p>a[</p>—<p>b]c</p>', '<p>a</p>—<p>({b})c</p>'],
    ['border', '<p>a[b</p>—<p>]c</p>', '<p>a({b})</p>—<p>c</p>'],
    ['border', '<p>a[</p>—<p>]c</p>', '<p>a</p>—<p>c</p>'],
    ['border', '<p>[a§b]</p>', '<p>({a}§{b})</p>'],
    ['clear', '<p>({a[b]c})</p>', '<p>({a})b({c})</p>'],
    ['clear', '<p>({a}</p><p>{[b]c})</p>', '<p>({a})</p><p>b({c})</p>'],
    ['clear', '<p>({a}</p>—<p>{[b]})</p>', '<p>({a}</p>—<p>{})</p><p>b</p>'],
    ['background', '<p>({a[b})c]d</p>', '<p>({a})*bc*d</p>'],
  ])('%s over %s', async (kind, before, after) => {
    await load(stored(before))
    const start = await content()
    await run('InsertQnoteFont', kind)
    expect(await shortContent()).toBe(after)
    // One row selects nothing but a divider, and the command changes nothing there, so there is no
    // step to take back.
    if (start !== (await content())) await undoesTo(start)
  })

  // With only a caret, the command waits for the next letter, and parts the decoration around it
  // if there is one. `clear` makes that letter plain. In the last row a selection is decorated at
  // once, and typing then replaces its three lines.
  test.each([
    ['border', '<p>^</p>', '<p>({x})</p>'],
    ['quote', '<p>({a^b})</p>', '<p>({a})({x})({b})</p>'],
    ['clear', '<p>({a^b})</p>', '<p>({a})x({b})</p>'],
    ['background', '<p>a^b</p>', '<p>a*x*b</p>'],
    ['border', '<p>[a</p><p>b</p><p>c]</p>', '<p>({x})</p>'],
  ])('typing after %s at %s', async (kind, before, after) => {
    await load(stored(before))
    await run('InsertQnoteFont', kind)
    await type('x')
    expect(await shortContent()).toBe(after)
  })

  test('a decoration is stored with its look, in the colour chosen for all', async () => {
    // This setting in the note's head makes one colour count for all decorations, so the quote
    // turns green without being told.
    const info = encodeURIComponent('{"apply":true,"color":"green"}')
    await load('<p>[a]</p>', `<qnote-title>T</qnote-title><qnote-config data-font-info="${info}"></qnote-config>`)
    await run('InsertQnoteFont', 'quote')
    expect(await content()).toBe(
      '<p><qnote-font type="quote" vcolor="green" position="0"></qnote-font>' +
        '<qnote-underline scolor="green" vcolor="gray" outer="quote" height="7"><strong>' +
        '<span vcolor="green" style="font-size: 16px;">a</span></strong></qnote-underline>' +
        '<qnote-font type="quote" vcolor="green" position="1"></qnote-font></p>',
    )
  })
})

// Left is what is loaded, right what is saved. `strong` moves outside the highlight, a highlight
// without visible text goes, and a white background counts as none. The last row shows that an
// opening marker without its partner is left as it is.
test.each([
  ['<qnote-font type="background" position="0"></qnote-font>a', 'a'],
  ['<qnote-font uid="1" position="0" vcolor="rgba(240,60,70,1.0)"></qnote-font>a', `${stored('(')}a`],
  [
    '<qnote-underline outer="angle">a</qnote-underline>',
    '<qnote-underline outer="angle"><strong><em><span>a</span></em></strong></qnote-underline>',
  ],
  [
    '<qnote-underline><qnote-mark vcolor="rgba(1,1,1,1)"><b><span>a</span></b></qnote-mark></qnote-underline>',
    '<qnote-underline><strong><qnote-mark vcolor="yellow"><span>a</span></qnote-mark></strong></qnote-underline>',
  ],
  ['<qnote-underline>a<em>b</em></qnote-underline>', '<qnote-underline><strong>a<em>b</em></strong></qnote-underline>'],
  ['<span style="background-color: red; color: blue">a</span>', '<qnote-mark vcolor="yellow" type="1">a</qnote-mark>'],
  ['<span style="background-color: white; color: blue">a</span>', '<span style="color: blue;">a</span>'],
  ['a<qnote-mark vcolor="red"><strong>\uFEFF</strong></qnote-mark>', 'a'],
  [stored('({no end} marker'), stored('({no end} marker')],
])('%s is saved in its settled form', async (loaded, saved) => {
  await load(`<p>${loaded}</p>`)
  expect(await content()).toBe(`<p>${saved}</p>`)
})

describe('editing at the edges', () => {
  // At an edge the first key only moves the caret across the marker: Backspace in `a({^b})`
  // deletes neither letter, and `x` lands behind `a`. An emptied decoration stays ready for typing
  // until another Backspace removes it: `a({b^})c` needs two before `x` gives `axc`. The single
  // letters in the key column are typed, and show on which side of the marker the caret ended up.
  test.each([
    ['<p>a({^b})</p>', 'Backspace x', '<p>ax({b})</p>'],
    ['<p>({a})^b</p>', 'Backspace x', '<p>({ax})b</p>'],
    ['<p>a^({b})</p>', 'Delete x', '<p>a({xb})</p>'],
    ['<p>({a^})b</p>', 'Delete x', '<p>({a})xb</p>'],
    ['<p>({a^})</p>', 'Backspace x', '<p>({x})</p>'],
    ['<p>({a^bc})</p>', 'Backspace x', '<p>({xbc})</p>'],
    ['<p>a({one two^})</p>', 'Control+Backspace Control+Backspace x', '<p>a({x})</p>'],
    ['<p>a</p><p>^b({c})</p>', 'Control+Backspace x', '<p>axb({c})</p>'],
    ['<p>({a})</p><p>^b</p>', 'Control+Backspace', '<p>({a})b</p>'],
    ['<p>a({b})[cd]</p>', 'Backspace x', '<p>a({b})x</p>'],
    ['<p>({o^ne})b</p>', 'Control+Delete x', '<p>({ox})b</p>'],
    ['<p>^a({b})</p>', 'Control+Delete x', '<p>x({b})</p>'],
    // A double click on Windows selects the blank too.
    ['<p>({[a}) ]b</p>', 'x', '<p>({x}) b</p>'],
    ['<p><qnote-mark vcolor="yellow">[a</qnote-mark> ]b</p>', 'x', '<p>*x* b</p>'],
    ['<p>({ab^c})</p>', 'Delete x', '<p>({abx})</p>'],
    ['<p>({a[b]c})</p>', 'Control+x x', '<p>({axc})</p>'],
    ['<p>a({b^})c</p>', 'Backspace Backspace x', '<p>axc</p>'],
    ['<p>({a}§{^b})</p>', 'Backspace', '<p>({a}{b})</p>'],
    ['<p>({a^})</p>', 'ArrowRight x ArrowLeft ArrowLeft y', '<p>({ay})x</p>'],
    ['<p>({^a})</p>', 'ArrowLeft x ArrowRight y', '<p>x({ya})</p>'],
    ['<p>({a^})b</p>', 'Enter x', '<p>({a}</p><p>{x})b</p>'],
    ['<p>({a^})b</p>', 'Enter Enter Backspace Backspace x', '<p>({ax})b</p>'],
    ['<p>a({^b})</p>', 'Enter x', '<p>a({}</p><p>{xb})</p>'],
    ['<p>({a^b})</p>', 'Enter x', '<p>({a}</p><p>{xb})</p>'],
    ['<p>({a^})</p>', 'Control+i b Enter x', '<p>({ab}</p><p>{x})</p>'],
    ['<p>({a}</p><p>{^b})</p>', 'Backspace x', '<p>({ax}{b})</p>'],
    ['<p>({a[b})c({d]e})</p>', 'x', '<p>({a})x({e})</p>'],
    ['<p>({a[b})</p><p>({d]e})</p>', 'Backspace x', '<p>({a})x({e})</p>'],
    ['<p>({a[b})</p><p>c]d</p>', 'x', '<p>({a})xd</p>'],
    ['<p>a[b({c]d})</p>', 'Control+x', '<p>a({d})</p>'],
    ['<p>({[ab]})</p>', 'Delete x', '<p>({x})</p>'],
    ['<p>({[a]b})</p>', 'x', '<p>({xb})</p>'],
    ['<p>({[a}§{b]})</p>', 'x', '<p>({x})</p>'],
  ])('%s after %s', async (before, keys, after) => {
    await load(stored(before))
    await press(...keys.split(' '))
    expect(await shortContent()).toBe(after)
  })

  test.each([
    ['Enter', () => press('Enter'), '<p>({a^})</p>'],
    ['a deletion across two decorations', () => press('Backspace'), '<p>({a[b})c({d]e})</p>'],
    ['a word of the input method', () => compose('你'), '<p>({a[b]c})</p>'],
    ['a paste across two decorations', () => paste({ text: 'x' }), '<p>({a[b})c({d]e})</p>'],
  ])('%s is one undo step', async (_name, act, before) => {
    await load(stored(before))
    const start = await content()
    await act()
    await undoesTo(start)
  })

  test('an input method writes over a selection that crosses an edge', async () => {
    await load(stored('<p>({a[b})c]d</p>'))
    // The selection starts inside the decoration and ends outside. The composed word comes out
    // plain, behind the closing marker.
    await compose('你')
    expect(await shortContent()).toBe('<p>({a})你d</p>')
  })

  test('a click on the paper below a marker goes into the text above', async () => {
    await load(stored('<p>^a</p><p>({b})</p>'))
    const { x, y } = await centreOf('[data-position="0"]')
    await page.mouse.click(x, y + 50)
    await type('x')
    expect(await shortContent()).toBe('<p>a</p><p>({bx})</p>')
  })

  test('a click on a marker goes into the text, and the menu deletes nothing behind one', async () => {
    await load(stored('<p>({a})^</p>'))
    // What stands before the caret is a marker and not a letter, so the menu's deletion is
    // answered with `prevent`.
    expect(await fire('QnoteContextChange', { action: 'Delete' }, 'prevent')).toBe(true)
    await clickOn('[data-position="0"]')
    await type('x')
    expect(await shortContent()).toBe('<p>({xa})</p>')
  })
})

test('the popover recolours one decoration over its lines, or all of them', async () => {
  await load(stored('<p>({first}</p><ul><li>{b})</li></ul><p>({c}) <qnote-mark vcolor="red">d</qnote-mark></p>'))
  // One letter for each coloured tag. The first decoration has two markers and two texts, the
  // second two markers and one text, and the highlight adds one: 4 + 3 + 1 = 8.
  const colours = async () =>
    [...(await content()).matchAll(/<qnote-\w+[^>]*? [sv]color="(\w)/g)].map((match) => match[1]).join('')
  await clickOn('qnote-underline', 'right')
  await choose('[data-color="blue"]')
  expect(await colours()).toBe('bbbbrrrr')
  expect(await page.$('.tox-menu')).toBeNull()
  await choose('.plugin-popover-radio')
  await choose('[data-color="green"]')
  expect(await colours()).toBe('gggggggg')
  expect(decodeURIComponent(await savedNote())).toContain('{"apply":true,"color":"green"}')
  await run('Undo')
  // The step back leads to blue for all, which is what the choice of the radio button had already
  // done before green was picked.
  expect(await colours()).toBe('bbbbbbbb')
})

test.each([1, 2.5])('a highlight is drawn behind its text, and follows it, at zoom %d', async (zoom) => {
  await load(`<p>^${'word '.repeat(12)}<qnote-mark vcolor="blue">marked</qnote-mark></p>`)
  for (let level = 1; level < zoom; level += 0.25) await press('Control+=')
  for (const edit of [() => pause(), () => press('Enter'), () => page.setViewport({ width: 700, height: 850 })]) {
    await edit()
    // The pixel in the middle of the highlight must be painted and the one half a height above it
    // must not, so a drawing left at an old place fails. Polled, since the drawing may come later
    // than the edit.
    await expect
      .poll(() =>
        frame.evaluate(`{
          const { x, y, width, height } = document.querySelector('qnote-mark').getBoundingClientRect()
          const alphaAt = (y) => markcanvas.getContext('2d').getImageData(x + width / 2, y, 1, 1).data[3]
          String([alphaAt(y + height / 2) > 0, alphaAt(y - height / 2) > 0])
        }`),
      )
      .toBe('true,false')
  }
  await page.setViewport({ width: 1000, height: 850 })
})

describe('the selection handles', () => {
  async function dragHandle(side: string, to: string) {
    const [handle, place] = [await centreOf(`[data-selection-type="${side}"]`), await centreOf(to)]
    await page.mouse.move(handle.x, handle.y)
    await page.mouse.down()
    await page.mouse.move(place.x, place.y, { steps: 4 })
    await page.mouse.up()
    await pause(30)
  }
  // The middle of each link lies between its two letters.
  const LINE = '<p><a href="1">oo</a> [<a href="2">oo</a> <a href="3">oo</a>] <a href="4">oo</a></p>'
  const shape = async () => (await shortContent()).replace(/<\/?[ap]\b.*?>/g, '')

  // A handle dropped on the middle of a word takes one of its two letters: the end on word 4 gives
  // `oo oo o`. An end dragged before the start, as to word 1, leaves the range as it was.
  test.each([
    ['border', 'end', 4, 'oo ({oo oo o})o'],
    ['border', 'end', 3, 'oo ({oo o})o oo'],
    ['border', 'start', 1, 'o({o oo oo}) oo'],
    ['border', 'start', 2, 'oo o({o oo}) oo'],
    ['border', 'end', 1, 'oo ({oo oo}) oo'],
    ['background', 'end', 3, 'oo *oo o*o oo'],
  ])('of a %s: %s dragged to word %i', async (value, side, word, after) => {
    await load(LINE)
    await run('InsertQnoteFontCollection', { value, needSelection: true })
    await dragHandle(side, `a[href="${word}"]`)
    expect(await shape()).toBe(after)
    expect(await frame.$$('.fontInitSelection [data-selection-type]')).toHaveLength(2)
    expect(await heard('sendTask')).toEqual([
      { name: 'FINGER_DRAG', params: { type: '1', btn_name: 'InsertQnoteFont' } },
    ])
  })

  test('of a text style apply it and take it back, and go at a key without an undo step', async () => {
    await load(LINE)
    await run('ApplyBold')
    await page.evaluate(() =>
      editor.execCommand('InitQnoteBookMark', false, { mark: editor.selection.getBookmark(), cmd: 'bold' }),
    )
    // Only outermost bold elements are read, so nested ones do not give their text twice, and the
    // characters without width are left out.
    const bold = () =>
      frame.evaluate(
        `[...document.querySelectorAll('p strong:not(strong *)')].map((each) => each.textContent).join('').replaceAll('\uFEFF', '')`,
      )
    await dragHandle('end', 'a[href="4"]')
    expect(await bold()).toBe('oo oo o')
    await dragHandle('start', 'a[href="2"]')
    expect(await bold()).toBe('o oo o')
    await press('ArrowLeft')
    expect(await frame.$('[data-selection-type]')).toBeNull()
    // The step back undoes the second drag, so removing the handles has added no step of its own.
    await run('Undo')
    expect(await bold()).toBe('oo oo o')
  })
})

test('a decoration that is cleared at once comes back with one undo', async () => {
  await load('<p>[a]</p>')
  await run('InsertQnoteFont', 'border')
  const decorated = await content()
  await run('InsertQnoteFont', 'clear')
  await press('Control+z')
  expect(await content()).toBe(decorated)
})

test('a look at the popover of a decoration is no undo step', async () => {
  await load(stored('<p>({a})</p>'))
  await clickOn('qnote-underline', 'right')
  await settle()
  await press('Escape')
  // Asks for a snapshot now: had the popover left a change in the content, it would become a step
  // and `hasUndo` would be true.
  await page.evaluate(() => void editor.undoManager.add())
  expect(await page.evaluate(() => editor.undoManager.hasUndo())).toBe(false)
})

test('a drag from an empty line up into the title selects whole blocks and stops below the title', async () => {
  await load(stored('<p>§first</p>—<p>second</p><p><br></p>'))
  const [from, to] = [await centreOf('body > p:last-of-type'), await centreOf('h1')]
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps: 5 })
  await page.mouse.up()
  const selected = await page.evaluate(() => editor.selection.getContent())
  expect(selected).toContain(stored('<p>§first</p>—<p>second</p>'))
  // The drag ends on the title `T`, but the selection must begin below it.
  expect(await page.evaluate(() => editor.selection.getRng().toString())).not.toContain('T')
})

test('a drag from a text to the paper below a last block takes the block', async () => {
  await load(stored('<p>first</p>—'))
  const [from, block] = [await centreOf('body > p'), await centreOf('.plugin-divider')]
  await page.mouse.move(40, from.y)
  await page.mouse.down()
  await page.mouse.move(block.x, block.y + 80, { steps: 5 })
  await page.mouse.up()
  await press('Delete')
  expect(await content()).not.toContain('qnote-divider')
})

// In these rows markers are mirrored only where the line and the decorated text both run from
// right to left. Arabic in a Latin line, or Latin in an Arabic one, leaves them as they are.
test.each([
  ['<p>نص ({عربي}) نص</p>', 2],
  ['<p>text ({عربي}) text</p>', 0],
  ['<p>نص a ({b}) c</p>', 0],
])('markers face their text in %s', async (note, mirrored) => {
  await load(stored(note))
  await frame.evaluate('new Promise(requestAnimationFrame)')
  await pause(50)
  expect(await frame.$$('[data-mirrored]')).toHaveLength(mirrored)
  // The mirroring shows as an attribute in the content, which must not count as a change of the
  // note.
  await page.evaluate(() => void editor.undoManager.add())
  expect(await page.evaluate(() => editor.undoManager.hasUndo())).toBe(false)
})

/*
 * Inserts, styles, drags, copies and undoes symbols and dividers in a live editor and compares the
 * saved markup. `symbol` and `divider` write that markup with its attributes in the order in which
 * it is saved, so notes can be compared as strings; where attributes don't matter, `shortContent`
 * reduces them to "§" and "—". Numbering is not part of the saved markup and is read from the
 * document through `labels`. `undoesTo` ends with a redo, so whatever follows it works on the
 * changed note.
 */
import { describe, expect, test } from 'vitest'
import {
  clipboardText,
  content,
  frame,
  heard,
  load,
  messages,
  openEditor,
  page,
  press,
  run,
  savedNote,
  type,
} from './open-editor'
import { centreOf, choose, clickOn, settle, shortContent, undoesTo } from './styles'

// The last test fills a note up to this limit with one letter and six dividers. The notes of the
// other tests have to stay below it, or their insertions would be refused.
openEditor({ options: { qnote_char_limit_count: 300 } })

const symbol = (kind: string, size = 1, color = 'red') =>
  `<qnote-symbol type="${kind}" size="${size}" vcolor="${color}"></qnote-symbol>`
const divider = (kind: string, size = 1, color = 'red') =>
  `<qnote-divider type="${kind}" size="${size}" vcolor="${color}"></qnote-divider>`
/**
 * Reads the labels in document order, such as "a,b,a", skipping symbols that are still marked
 * `init`.
 */
const labels = () =>
  frame.evaluate(
    `[...document.querySelectorAll('p .symbol-content:not(.init)')].map((each) => each.dataset.domSortContent).join()`,
  )

describe('symbols', () => {
  test('a new one renumbers those behind it, and is one undo step', async () => {
    const start = `<p>a</p><p>${symbol('angle')}b</p><p>${symbol('slash')}c</p>`
    await load(start.replace('a<', '^a<'))
    await run('InsertSymbol', 'angle')
    expect(await content()).toBe(start.replace('a<', `${symbol('angle', 1, 'blue')}a<`))
    // Each kind counts for itself: the new angle becomes "a", the old angle moves on to "b", and
    // the slash keeps its own "a".
    expect(await labels()).toBe('a,b,a')
    await undoesTo(start)
  })

  // The line always starts with a green symbol of size 2. Enter repeats that symbol on the next
  // line, while Enter or Backspace on a line that holds nothing else ends the series, leaving a
  // plain line for the "x".
  test.each([
    ['one^', 'Enter x', '<p>§one</p><p>§x</p>', '01,02'],
    ['o^ne', 'Enter x', '<p>§o</p><p>§xne</p>', '01,02'],
    ['one^', 'Enter Enter x', '<p>§one</p><p>§</p><p>x</p>', '01,02'],
    ['o[n]e', 'Backspace x', '<p>§oxe</p>', '01'],
    [`one^${symbol('frame', 2, 'green')}`, 'Backspace', '<p>§on§</p>', '01,02'],
    ['one^', 'Enter Backspace x', '<p>§one</p><p>x</p>', '01'],
    [`o^ne${symbol('frame', 2, 'green')}two`, 'Control+Delete x', '<p>§ox§two</p>', '01,02'],
    [`one${symbol('frame', 2, 'green')}two ^`, 'Control+Backspace Control+Backspace', '<p>§one</p>', '01'],
    ['one and two^', 'Control+Backspace Control+Backspace x', '<p>§one x</p>', '01'],
  ])('a line with %s after %s', async (text, keys, after, numbers) => {
    await load(`<p>${symbol('frame', 2, 'green')}${text}</p>`)
    await press(...keys.split(' '))
    expect(await shortContent()).toBe(after)
    expect(await labels()).toBe(numbers)
    // Symbols that Enter added must have taken over size and colour too, so no other single-digit
    // size and no colour without a leading "g" may occur.
    expect(await content()).not.toMatch(/size="[^2]"|vcolor="[^g]/)
  })

  test.each(['Delete', 'Control+x'])('%s of a whole line leaves the symbol of the next one', async (key) => {
    await load(`<p>${symbol('frame')}one^</p><p>${symbol('frame')}two</p>`)
    // The selection runs from the start of the first line to the start of the second, right up to
    // the next symbol, which must survive and become number 01.
    await press('Home', 'Shift+ArrowDown', key)
    expect(await shortContent()).toBe('<p>§two</p>')
    expect(await labels()).toBe('01')
  })

  test('typing goes on behind one after undo and redo', async () => {
    await load('<p>a^</p>')
    for (const [command, kind] of [
      ['InsertSymbol', 'dot'],
      ['InsertQnoteFont', 'border'],
    ] as const) {
      await run(command, kind)
      // Gives each insertion an undo level of its own; the number of undos below depends on that.
      await settle()
    }
    await press('Control+z', 'Control+y', 'b')
    expect(await content()).toContain('<span>b</span>')
    // The first undo takes the "b" and the second the border, so "c" has to land directly behind
    // the symbol.
    await press('Control+z', 'Control+z', 'c')
    expect(await shortContent()).toBe('<p>a§c</p>')
  })

  test('the popover styles one, then all, and new ones follow', async () => {
    await load(`<p>${symbol('dot')}a</p><p>${symbol('arrow')}b</p>`)
    await clickOn('.plugin-symbol')
    await choose('[data-color="blue"]')
    await choose('input')
    // End moves the size control to its highest value, which is saved as 3.
    await press('End')
    expect(await content()).toBe(`<p>${symbol('dot', 3, 'blue')}a</p><p>${symbol('arrow')}b</p>`)
    // From here on the choice applies to all: the arrow takes over size and colour, and so does
    // the comma inserted afterwards, with the popover already closed.
    await choose('.plugin-popover-radio')
    await clickOn('body > p:last-of-type')
    expect(await frame.$('.plugin-popover')).toBeNull()
    await run('InsertSymbol', 'comma')
    expect(await content()).toBe(
      `<p>${symbol('dot', 3, 'blue')}a</p><p>${symbol('arrow', 3, 'blue')}b${symbol('comma', 3, 'blue')}</p>`,
    )
    expect((await heard('sendTask')).slice(0, 2)).toEqual([
      { name: 'POPOVER_EXPOSUR', params: { type: 1 } },
      { name: 'POPOVER_CLICK', params: { type: 1, btn_name: 1, value: 'task-1: blue' } },
    ])
  })
})

describe('dividers', () => {
  test('a new one is one undo step, and typing goes on behind it', async () => {
    await load('<p>a^b</p>')
    await run('InsertDivider', 'smile')
    await undoesTo('<p>ab</p>')
    // After the redo the caret must be at the start of the line behind the divider, which makes it
    // "xb".
    await type('x')
    expect(await shortContent()).toBe('<p>a</p>—<p>xb</p>')
    expect(await content()).toContain(divider('smile', 1, 'yellow'))
  })

  test('each is drawn to the width of the page, also behind one without a size', async () => {
    await load(`<qnote-divider type="xxoo" size="7"></qnote-divider>${divider('xxoo', 2)}${divider('smile')}`)
    for (const width of [600, 1000]) {
      await page.setViewport({ width, height: 850 })
      // Polled because the drawing follows a change of width with a delay. A difference below 6
      // between the drawn and the available width is accepted.
      await expect
        .poll(() =>
          frame.evaluate(`[...document.querySelectorAll('.plugin-divider:not(.prehidden) svg')]
            .map((svg) => Math.abs(svg.getBBox().width - svg.clientWidth) < 6).join()`),
        )
        .toBe('true,true,true')
    }
    // Adding a level by hand finds nothing to store, which shows that redrawing at another width
    // does not count as a change of the note.
    await page.evaluate(() => void editor.undoManager.add())
    expect(await page.evaluate(() => editor.undoManager.hasUndo())).toBe(false)
  })

  test('a choice for all is saved with the note, and taken back by one undo', async () => {
    const start = `${divider('line')}<p>a</p>${divider('xxoo', 0, 'blue')}`
    await load(start)
    await clickOn('.plugin-divider')
    await choose('.plugin-popover-radio')
    // The second divider had size 0 and blue; it takes over size 1 and red from the one that was
    // clicked.
    expect(await content()).toBe(`${divider('line')}<p>a</p>${divider('xxoo')}`)
    expect(decodeURIComponent(await savedNote())).toContain(
      'data-divider-info="{"apply":true,"size":"1","color":"red"}"',
    )
    await undoesTo(start)
  })

  test('one is dragged behind the paragraph under the pointer', async () => {
    const start = `${divider('xxoo')}<p>first line</p><p>second</p>`
    await load(start)
    // Both points are measured before the button goes down, while the layout is still at rest.
    const [from, to] = [await centreOf('.plugin-divider'), await centreOf('body > p')]
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    await page.mouse.move(70, to.y, { steps: 6 })
    expect(await frame.$('.draggerline:not(.hide)')).not.toBeNull()
    await page.mouse.up()
    await expect.poll(content).toBe(`<p>first line</p>${divider('xxoo')}<p>second</p>`)
    await undoesTo(start)
  })
})

// With one step the pointer jumps to the target in a single move event, so the drag must not
// depend on events in between.
test.each([1, 2, 5])('a symbol that is dragged in %i quick moves takes no text with it', async (steps) => {
  await load(`<p>one${symbol('dot')}</p><p>two</p>${divider('smile', 2)}<p>three</p>`)
  const [from, to] = [await centreOf('.plugin-symbol'), await centreOf('body > p:last-of-type')]
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps })
  await page.mouse.up()
  await settle()
  // The middle of the paragraph lies to the right of its short text, so the symbol is dropped
  // behind "three".
  expect(await shortContent()).toBe('<p>one</p><p>two</p>—<p>three§</p>')
})

test('copied symbols and dividers are pasted as what they were', async () => {
  // The fragment closes one paragraph and opens another, so that it fits between the "a" and the
  // end of the paragraph in the note below.
  const copied = `${symbol('period', 0, 'blue')}b</p>${divider('smile', 2)}<p>c`
  await load(`<p>[a${copied}]</p><p>d</p>`)
  await press('Control+c')
  // Copying must have reached the clipboard before the next load replaces the note it comes from.
  await expect.poll(clipboardText).toContain('c')
  await load('<p>^</p>')
  await press('Control+v')
  await settle()
  expect(await content()).toContain(`a${copied}`)
})

test.each([
  ['InsertSymbol', 'dot'],
  ['InsertDivider', 'line'],
  ['InsertLayout', 'border'],
])('%s is refused at the limit of the block weight', async (command, kind) => {
  const full = `<p>a</p>${divider('line').repeat(6)}`
  await load(full.replace('a', 'a^'))
  await run(command, kind)
  expect(await content()).toBe(full)
  expect(await messages()).toEqual(['已达输入上限'])
})

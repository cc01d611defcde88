/*
 * Works on tables in a live editor with keys, mouse, context menu and clipboard, and compares them
 * in a shorthand such as "a,b/c,d". `table` turns the shorthand into a stored note and `cells`
 * reads it back from the saved content, so a test states only what changes. The bars and the
 * selection frame move with a delay; helpers that aim at them therefore wait `MOVE_MS` first, and
 * a direct click right after a selection needs the same wait.
 */
import { expect, test } from 'vitest'
import {
  clipboardText,
  content,
  frame,
  load,
  messages,
  openEditor,
  page,
  paste,
  pause,
  press,
  run,
  type,
} from './open-editor'

openEditor()

/** Rows are parted by "/" and cells by ",". */
const table = (cells: string, attributes = 'filename="T"') =>
  `<qnote-table ${attributes}>${cells
    .split('/')
    .map((row) => `<table-tr><table-td>${row.replaceAll(',', '</table-td><table-td>')}</table-td></table-tr>`)
    .join('')}</qnote-table>`

/**
 * Lists the rows of all tables in the note as one sequence, so six tables of one cell give
 * "a/a/a/a/a/a". Markup inside a cell is kept as it is.
 */
async function cells() {
  const rows = [...(await content()).matchAll(/<table-tr><table-td>(.*?)<\/table-td><\/table-tr>/g)]
  return rows.map(([, row]) => row!.replaceAll('</table-td><table-td>', ',')).join('/')
}

/**
 * Counts from zero, whereas CSS counts from one: cell(1, 2) is the third cell of the second row.
 */
const cell = (row: number, col: number) => `tr:nth-child(${row + 1}) > td:nth-child(${col + 1})`
const BUTTONS = { row: '.tc-toolbar__plus--ver', col: '.tc-toolbar__plus--hor' }
/** Longer than the bars and the frame take to move, and than the pointer is ignored after a move. */
const MOVE_MS = 150

async function middleOf(selector: string) {
  await pause(MOVE_MS)
  return (await frame.$(selector))!.clickablePoint()
}

/**
 * The end is looked up with the button already down, so it takes in whatever the press has moved.
 * `shift` puts the pointer off the middle of the target, which decides the side on which a dragged
 * line is dropped: negative means before the target, positive behind it.
 */
async function drag(from: string, to: string, shift = 0) {
  const start = await middleOf(from)
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  const end = await middleOf(to)
  await page.mouse.move(end.x + shift, end.y + shift)
  await page.mouse.up()
  await pause(MOVE_MS)
}

/**
 * The click into the first cell of the line brings the bar's button to that line; only then can
 * the button select it.
 */
async function selectLine(type: 'row' | 'col', index: number) {
  await frame.click(type === 'row' ? cell(index, 0) : cell(0, index))
  await pause(MOVE_MS)
  await frame.click(BUTTONS[type])
}

async function menuAt(selector: string) {
  await frame.click(selector, { button: 'right' })
  // The menu opens in the page around the editor's frame, hence `page` here although the click
  // goes to `frame`.
  await page.waitForSelector('.tox-menu')
  return page.evaluate(
    `[...document.querySelectorAll('.tox-collection__item-label')].map((item) => item.textContent).join()`,
  )
}

const choose = (text: string) => page.locator(`.tox-menu ::-p-text(${text})`).click()
const selected = () =>
  frame.evaluate(`[...document.querySelectorAll('.tc-table__cell--selected')].map((cell) => cell.textContent).join()`)

test.each([
  ['without rows', '<qnote-table></qnote-table>', ',,/,,'],
  ['with uneven rows', table('a,b/c/d,e,f'), 'a,b,/c,,/d,e,f'],
])('a table %s is filled up', async (_name, stored, saved) => {
  await load(stored)
  expect(await cells()).toBe(saved)
})

test('a copied table gets a name of its own', async () => {
  await load(table('a', 'filename="T" copy="1"'))
  // The closing bracket directly behind the file name also shows that the `copy` attribute is
  // gone.
  expect(await content()).toMatch(/^<qnote-table filename="TABLE_[^"]+">/)
})

test('a new table is filled with Tab and the arrow keys, and never grows by them', async () => {
  await load('<p>^</p>')
  await run('InsertQnoteTable')
  // The keys go through a table of three rows and two columns. Tab in the last cell stays there,
  // so "g" joins "f"; Shift+Tab selects the "e", which "E" then replaces; ArrowLeft goes back to
  // the cell that still lacks its "d".
  for (const [text, key] of Object.entries({
    a: 'Tab',
    b: 'ArrowRight',
    c: 'ArrowDown',
    e: 'Tab',
    f: 'Tab',
    g: 'Shift+Tab',
    E: 'ArrowLeft',
    d: 'Tab',
  })) {
    await type(text)
    await press(key)
  }
  expect(await cells()).toBe('a,b/c,d/E,fg')
})

test('Enter keeps the lines of a cell that Tab has gone to', async () => {
  await load(table('one,two^').replace('one', '<p>a</p><p>b</p>'))
  await press('Shift+Tab', 'Enter')
  // Tab selects what is in a cell, but Enter must not replace it: it only adds an empty line on
  // top.
  expect(await cells()).toBe('<p><br></p><p>a</p><p>b</p>,two')
})

test('a note keeps the tables that it has, and takes no more than five', async () => {
  await load(`${table('a').repeat(6)}<p>^</p>`)
  await run('InsertQnoteTable')
  await page.evaluate((xml) => editor.insertContent(xml), table('one,,two three'))
  // The six tables are over the limit and still stay. Both ways of inserting are refused with a
  // message, and the inserted table leaves its texts behind as a plain paragraph.
  expect(await cells()).toBe('a/a/a/a/a/a')
  expect(await content()).toContain('<p>one two three</p>')
  expect(await messages()).toEqual(['插入表格数量不能超过5个', '插入表格数量不能超过5个'])
})

test.each([
  ['row', 0, '添加行', 'a,b/x,/c,d'],
  ['row', 1, '删除此行', 'xa,b'],
  ['col', 0, '添加列', 'a,x,b/c,,d'],
  ['col', 0, '删除此列', 'xb/d'],
] as const)('the menu of %s %i: %s', async (line, index, item, result) => {
  await load(table('a,b/c,d'))
  await page.evaluate(`navigator.clipboard.writeText('text')`)
  await selectLine(line, index)
  expect(await menuAt(BUTTONS[line])).toBe(
    line === 'row' ? '复制,剪切,粘贴,添加行,删除此行' : '复制,剪切,粘贴,添加列,删除此列',
  )
  await choose(item)
  await type('x')
  // The "x" shows where the caret went: into the first cell of an added line, or into the line
  // that took the deleted one's place. Typing and the menu command are separate undo steps, hence
  // two undos.
  expect(await cells()).toBe(result)
  await press('Control+z', 'Control+z')
  expect(await cells()).toBe('a,b/c,d')
})

test('a new layout beside a table is one undo step with all of its animation', async () => {
  await load(`${table('a')}<p>b^</p>`)
  await run('InsertLayout', 'border')
  await frame.waitForSelector('.plugin-layout:not(.prehidden, .scale)')
  // The step is added in the midst of the animation.
  await expect.poll(() => page.evaluate(() => editor.undoManager.data.length)).toBe(2)
  // `add` returns null when nothing has changed since the last level, so the rest of the animation
  // must leave no trace in the content.
  expect(await page.evaluate(() => editor.undoManager.add())).toBeNull()
})

test('cells are selected by dragging, cut, and pasted so that the table grows', async () => {
  await load(table('a,b,c/d,e,f'))
  await drag(cell(1, 1), cell(0, 0))
  expect(await selected()).toBe('a,b,d,e')
  // Selecting cells only decorates the table and must not count as a change to undo.
  expect(await page.evaluate(() => editor.undoManager.add())).toBeNull()
  await menuAt(cell(0, 0))
  await choose('剪切')
  expect([await cells(), await clipboardText()]).toEqual([',,c/,,f', 'a b\nd e\n'])
  await frame.click(cell(1, 2))
  await press('Control+v')
  // The 2 × 2 block lands with its first cell on the "f", which needs one more row and one more
  // column: 2 × 3 becomes 3 × 4.
  expect(await cells()).toBe(',,c,/,,a,b/,,d,e')
})

test('the cut keys and the menu’s paste work on selected cells', async () => {
  await load(table('a,b/c,d'))
  await selectLine('row', 0)
  await press('Control+x')
  expect(await cells()).toBe(',/c,d')
  await pause(MOVE_MS)
  await selectLine('row', 1)
  await menuAt(cell(1, 1))
  await choose('粘贴')
  // The menu was opened on the second cell, yet the paste starts at the first: the selected row
  // counts, not the clicked cell.
  await expect.poll(cells).toBe(',/a,b')
})

test.each(['Tab', 'Control+a'])('Backspace empties a cell that is wholly selected by %s', async (keys) => {
  await load(table('a,a'))
  // Control+a stays in the clicked cell, while Tab moves on and selects the next, so the "b" ends
  // up in a different cell each time.
  await frame.click(`${cell(0, 0)} > div`)
  await press(keys, 'Backspace')
  await type('b')
  expect(await cells()).toBe(keys === 'Tab' ? 'a,b' : 'b,a')
})

test('Delete empties the selected cells, then deletes their lines, and at last the table', async () => {
  await load(`<p>text</p>${table('a,b/c,d')}`)
  await selectLine('row', 0)
  await press('Delete')
  expect(await cells()).toBe(',/c,d')
  // The selected row is already empty, so this time the row itself goes.
  await press('Backspace')
  expect(await cells()).toBe('c,d')
  await drag(cell(0, 0), cell(0, 1))
  await press('Delete', 'Delete')
  expect(await content()).toBe('<p>text</p>')
})

test('rows and columns are moved by their bar, and the selection follows', async () => {
  await load(table('A,1/B,2/C,3/D,4'))
  await selectLine('row', 1)
  // Dragging the end dot extends the selection from row B to row C, and both are then moved
  // together.
  await drag('.tc-toolbar__dot[data-dir="end"]', cell(2, 0))
  await drag(BUTTONS.row, cell(0, 0), -5)
  expect([await cells(), await selected()]).toEqual(['B,2/C,3/A,1/D,4', 'B,2,C,3'])
  // Drops the two rows directly before the row that already follows them, which changes nothing
  // and leaves no undo step: below, two undos take back the row move and the column move.
  await drag(BUTTONS.row, cell(2, 0), -5)
  expect(await cells()).toBe('B,2/C,3/A,1/D,4')

  await selectLine('col', 0)
  await drag(BUTTONS.col, cell(0, 1), 5)
  expect(await cells()).toBe('2,B/3,C/1,A/4,D')
  await press('Control+z', 'Control+z')
  expect([await cells(), await selected()]).toEqual(['A,1/B,2/C,3/D,4', ''])
})

test('the frame, the bars and the drop line follow a zoomed page', async () => {
  await load(table('a,b/c,d/e,f'))
  await press('Control+=', 'Control+=')
  await selectLine('row', 1)
  await pause(MOVE_MS)
  // Gives the sides in units of five pixels, so that edges a pixel or so apart usually compare as
  // equal: 101 and 102 both become 20.
  const box = (selector: string) =>
    frame.evaluate(`{
      const { left, top, right, bottom } = document.querySelector('${selector}').getBoundingClientRect();
      [left, top, right, bottom].map((side) => Math.round(side / 5))
    }`) as Promise<number[]>
  const [row, button, line] = [
    await box('tr:nth-child(2)'),
    await box(BUTTONS.row),
    await box('.tc-toolbar_highlightline:nth-child(4)'),
  ]
  expect([button[1], button[3]]).toEqual([row[1], row[3]])
  expect([line[0], line[2], line[3]]).toEqual([row[0], row[2], row[3]])

  const start = await middleOf(BUTTONS.row)
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  const end = await middleOf(cell(0, 0))
  // Slightly above the middle of the first row, so the drop line must appear at that row's top
  // edge and the dragged row must become the first.
  await page.mouse.move(end.x, end.y - 5)
  const [dropLine, target] = [await box('.drag-table-line'), await box('tr')]
  expect(Math.abs(dropLine[1]! - target[1]!)).toBeLessThanOrEqual(1)
  await page.mouse.up()
  expect(await cells()).toBe('c,d/a,b/e,f')
})

test('a table from a spreadsheet is pasted with its texts', async () => {
  // As LibreOffice Calc writes it.
  const html = `<!DOCTYPE html><html><head><meta name="generator" content="LibreOffice"/>
    <style type="text/css">body,div,table { font-family:"Liberation Sans"; font-size:x-small }</style></head><body>
    <table cellspacing="0" border="0">\n\t<colgroup width="46"></colgroup>\n\t<colgroup width="57"></colgroup>
    <tr>\n\t\t<td height="17" align="left">a &lt; b</td>\n\t\t<td align="right" sdval="12" sdnum="1033;">12</td>\n\t</tr>
    <tr>\n\t\t<td height="17" align="left"><br></td>\n\t\t<td align="right" sdval="3" sdnum="1033;">3</td>\n\t</tr>
    </table>\n</body></html>`
  await load('<p>^</p>')
  await paste({ text: 'cells', html })
  // Only the texts of the cells arrive: the line break in the empty cell is dropped, "<" stays
  // escaped, and the plain text offered beside the HTML is not used.
  expect(await cells()).toBe('a &lt; b,12/,3')
})

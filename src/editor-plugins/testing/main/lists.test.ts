import { expect, test } from 'vitest'
import { content, frame, heard, load, openEditor, page, press, run, type } from './open-editor'

openEditor()

const ALPHA = 'style="list-style-type: lower-alpha;"'
/**
 * The value handed to the command; ALPHA is the attribute by which the same style appears in the
 * saved list. Lists join only when their styles agree.
 */
const LETTERED = { 'list-attributes': { style: 'list-style-type: lower-alpha;' } }
const items = (...texts: string[]) => texts.map((text) => `<li>${text}</li>`).join('')
const ul = (...texts: string[]) => `<ul>${items(...texts)}</ul>`
const ol = (...texts: string[]) => `<ol>${items(...texts)}</ol>`
const todo = (text: string, done = false) => `<todo-item done="${done}">${text}</todo-item>`
const todos = (...entries: string[]) => `<qnote-todo>${entries.join('')}</qnote-todo>`
const marked = (text: string) => `<qnote-mark vcolor="yellow">${text}</qnote-mark>`
const UNKNOWN = '<qnote-unknown>x</qnote-unknown>'

// "!" is typed afterwards, and shows where the caret was.
test.each([
  [
    'joins the lists on both sides',
    `${ol('a')}<p>b^</p>${ol('c')}`,
    'InsertOrderedList',
    undefined,
    ol('a', 'b!', 'c'),
  ],
  [
    'keeps lettered and numbered apart',
    `${ol('a')}<p>^b</p>`,
    'InsertOrderedList',
    LETTERED,
    `${ol('a')}<ol ${ALPHA}><li>!b</li></ol>`,
  ],
  ['starts in an empty line', '<p>^</p>', 'InsertTodoList', undefined, todos(todo('!'))],
  [
    'takes an item out of its own kind',
    ul('a', 'b^', 'c'),
    'InsertUnorderedList',
    undefined,
    `${ul('a')}<p>b!</p>${ul('c')}`,
  ],
  [
    'changes the kind of one item',
    `<ol ${ALPHA}>${items('a', 'b^')}</ol>`,
    'InsertOrderedList',
    undefined,
    `<ol ${ALPHA}><li>a</li></ol>${ol('b!')}`,
  ],
  ['makes a to-do of an item', ol('a^'), 'InsertTodoList', undefined, todos(todo('a!'))],
  ['makes an item of a to-do', todos(todo('a^', true)), 'InsertUnorderedList', undefined, ul('a!')],
  ['indents', ul('a', 'b^'), 'Indent', undefined, ul(`a${ul('b!')}`)],
  ['outdents into the outer kind', ol(`a${ul('b^')}`), 'Outdent', undefined, ol('a', 'b!')],
  [
    'keeps what follows a nested list',
    ul(`${ul('a')}b`, 'c^'),
    'RemoveList',
    undefined,
    `<ul><li style="list-style-type: none;">${ul('a')}</li><li>b</li></ul><p>c!</p>`,
  ],
])('a list command %s', async (_name, before, command, value, after) => {
  await load(before)
  await run(command, value)
  await type('!')
  expect(await content()).toBe(after)
})

test.each([
  ['Bold', undefined],
  ['InsertQnoteFont', 'clear'],
])('%s takes all of its weight from one item of a bold list', async (command, value) => {
  await load(ul(`[a${ul('b')}`, 'c]'))
  await run('Bold')
  // Only the nested item is selected. It sits inside an item that stays bold, so its own weight
  // has to be reset against what it would inherit.
  await page.evaluate(() => void editor.selection.select(editor.dom.select('li li')[0]!, true))
  await run(command, value)
  // The computed weight is read because the markup of the item alone would not show weight that
  // comes from the item around it.
  expect(await frame.evaluate(`getComputedStyle(document.querySelector('li li')).fontWeight`)).toBe('400')
})

test('a paragraph that was a to-do for a while is as it was', async () => {
  await load('<p>a^</p>')
  // The same command twice: the first run makes the to-do, the second takes it away, and no
  // leftover attribute may remain on the paragraph.
  await run('InsertTodoList')
  await run('InsertTodoList')
  expect(await content()).toBe('<p>a</p>')
})

test('a block between selected paragraphs stays, and one undo takes the lists back', async () => {
  await load(`<p>[a</p>${UNKNOWN}<p>b</p><p>c]</p>`)
  await run('InsertUnorderedList')
  // The unknown block can't be part of a list, so the selection yields two lists with the block
  // between them, yet both belong to one undo step.
  expect(await content()).toBe(ul('a') + UNKNOWN + ul('b', 'c'))
  await press('Control+z')
  expect(await content()).toBe(`<p>a</p>${UNKNOWN}<p>b</p><p>c</p>`)
})

// Joining keeps the block that comes first: Delete in "a^" before a list pulls its item into the
// paragraph. With a selection, what is left decides: if the whole to-do list is covered, a plain
// paragraph remains, but if an item follows the selection, the line joins the list. Nested items
// move as lists of their own.
test.each([
  ['Backspace', ul('a', '^b'), ul('a!b')],
  ['Backspace', ul('a', '^'), ul('a!')],
  ['Backspace', ul('a', '<strong>b^c</strong>'), ul('a', '<strong>!c</strong>')],
  ['Backspace', ul(`a${ul('b')}`, '^c'), ul(`a${ul('b!c')}`)],
  ['Backspace', ul(`a${ul('^b')}`), ul('a', '!b')],
  ['Backspace', ul('^a', 'b'), `<p>!a</p>${ul('b')}`],
  ['Backspace', `<p>x</p>${ul('<em>^a</em>')}`, '<p>x</p><p><em>!a</em></p>'],
  ['Backspace', `${ul('a')}<p>^</p>${ul('b')}`, ul('a!', 'b')],
  ['Backspace', ul('a[b', 'c]d'), ul('a!d')],
  ['Delete', ul('a^', `b${ul('c')}`), ul(`a!b${ul('c')}`)],
  ['Delete', ul(`a^${ul('b')}`), ul('a!b')],
  ['Delete', ul(`a${ul('b^')}c`), ul(`a${ul('b!c')}`)],
  ['Backspace', ul(`a${ul('b')}^c`), ul(`a${ul('b!c')}`)],
  ['Delete', ul('^', 'b'), ul('!b')],
  ['Delete', `${ul('a^')}<p>${marked('b')}</p>${ul('c')}`, ul(`a!${marked('b')}`, 'c')],
  ['Delete', `<p>a^</p>${ul(marked('b'))}`, `<p>a!${marked('b')}</p>`],
  ['Backspace', `${ul('a')}<p>${marked('^b')}</p>`, ul(`a!${marked('b')}`)],
  ['Enter', todos(todo('a^', true)), todos(todo('a', true), todo('!'))],
  ['Enter', todos(todo('a'), todo('^')), `${todos(todo('a'))}<p>!</p>`],
  ['Enter', ol('a^b'), ol('a', '!b')],
  ['Delete', `<p>[a</p>${todos(todo('b', true), todo('c]'))}`, '<p>!</p>'],
  ['Delete', todos(todo('[a'), todo('b]', true)), todos(todo('!'))],
  ['Delete', `<p>[a</p>${todos(todo(']'), todo('b'))}`, todos(todo('!'), todo('b'))],
  ['x', `<p>a[b</p>${todos(todo('c]d', true))}`, '<p>ax!d</p>'],
  ['x', `<p><strong>[a</strong></p>${ul('b]c')}`, '<p><strong>x!</strong>c</p>'],
])('%s in %s', async (key, before, after) => {
  await load(before)
  await press(key)
  await type('!')
  expect(await content()).toBe(after)
})

test.each([
  ['1. ', ol('x'), '13'],
  ['a. ', `<ol ${ALPHA}><li>x</li></ol>`, '18'],
  ['*. ', ul('x'), '12'],
])('typing "%s" starts a list', async (typed, after, task) => {
  // The blank after the mark turns the line into a list, and "x" then has to land in its first
  // item. The host is told of it exactly once, with a number per kind of list.
  await load('<p>^</p>')
  await type(`${typed}x`)
  expect(await content()).toBe(after)
  expect(await heard('sendTask')).toEqual([{ name: 'SHORTCUT_FINISH', params: { type: task } }])
})

test('the check box ticks a to-do, its text does not', async () => {
  await load(todos(todo('some words')))
  // The check box takes up the left edge of the item: 12 pixels in hits it, 50 pixels in hits the
  // text and must change nothing.
  const box = (await (await frame.$('dl li'))!.boundingBox())!
  await page.mouse.click(box.x + 50, box.y + 12)
  expect(await content()).toBe(todos(todo('some words')))
  await page.mouse.click(box.x + 12, box.y + 12)
  expect(await content()).toBe(todos(todo('some words', true)))
})

test('nested to-dos are written once, and a second class leaves an item done', async () => {
  // A note can also arrive in the editor's own form. The class list is searched for "done" among
  // other classes, and the nested item is stored once, beside its parent and not done.
  await load(`<dl data-qnote-tag="qnote-todo"><li class="done other">a${ul('b')}</li></dl>`)
  expect(await content()).toBe(todos(todo('a', true), todo('b')))
})

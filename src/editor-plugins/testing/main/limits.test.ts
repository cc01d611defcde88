/*
 * Fills a note close to a limit of 30 characters and checks what typing, composing and pasting can
 * still add, and which message appears. The title and the lines of a single element have limits of
 * their own.
 */
import { expect, test } from 'vitest'
import { compose, content, frame, load, messages, openEditor, paste, press, savedNote, type } from './open-editor'

openEditor({ options: { qnote_word_limit_count: 30 } })

const words = (count: number) => 'a'.repeat(count)

test.each([
  ['typing', 28, () => type('xyz'), 'xy'],
  ['fast typing from far below', 5, () => type('x'.repeat(30)), 'x'.repeat(25)],
  ['typing in a note that came too long', 40, () => type('x'), ''],
  ['composing', 28, () => compose('你好吗'), '你好'],
  ['composing an emoji', 29, () => compose('😀'), ''],
  ['typing after composing', 1, () => compose('你').then(() => type('x'.repeat(30))), `你${'x'.repeat(28)}`],
])('%s stops at the limit of the note', async (_name, count, enter, kept) => {
  // With 28 letters there is room for two, so "xyz" leaves "xy". At 29 an emoji does not fit into
  // the one place left and is refused whole.
  await load(`<p>${words(count)}^</p>`)
  await enter()
  expect(await content()).toBe(`<p>${words(count)}${kept}</p>`)
  expect(await messages()).toContain('已达最大字数')
})

test('the limit holds again after a word was composed while a symbol is selected', async () => {
  await load(`<p><qnote-symbol type="dot" size="1" vcolor="red"></qnote-symbol>${words(28)}^</p>`)
  await frame.click('.plugin-symbol')
  await compose('你')
  await frame.click('p')
  await press('End')
  await type('xyz')
  expect(await content()).toMatch(/axy<\/p>$/)
})

test('pasted text is cut before it is encoded', async () => {
  await load(`<p>${words(27)}^</p>`)
  // Each "<" counts as one character although it is stored as four, so 27 letters leave room for
  // three.
  await paste({ text: '<<<<' })
  expect(await content()).toBe(`<p>${words(27)}&lt;&lt;&lt;</p>`)
  expect(await messages()).toEqual(['字数超过上限'])
})

test('the title has a limit of its own', async () => {
  await load('<p>b</p>', `<qnote-title>${words(63)}^</qnote-title><qnote-config/>`)
  // The first character brings the title to 64; the second and the "x" are refused.
  await compose('你好')
  await type('x')
  expect(await savedNote()).toContain(`>${words(63)}你</qnote-title>`)
})

test('Enter is refused in an element that has all its lines', async () => {
  await load('<p data-qnote-wordlimitline="1">a^</p>')
  await press('Enter')
  expect(await content()).toBe('<p data-qnote-wordlimitline="1">a</p>')
  expect(await messages()).toEqual(['已达最大行数'])
})

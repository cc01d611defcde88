/** Each key is pressed in every kind of line, and in a plain `contenteditable` beside the editor: the text must agree. */
import type { KeyInput } from 'puppeteer-core'
import { beforeAll, expect, test } from 'vitest'
import { load, openEditor, page, pause, press, savedNote } from './open-editor'

openEditor()

/** "^" is the caret. */
const PLACES = [
  ['^one two', 'three four', 'five six'],
  ['one t^wo', 'three four', 'five six'],
  ['one two', '^three four', 'five six'],
  ['one two', 'three four^', 'five six'],
]
/**
 * These 19 keys and the four places make 76 cases for each kind of line, less those that the rules
 * below exempt.
 */
const KEYS = [
  ...['Home', 'End', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Control+ArrowLeft', 'Control+ArrowRight'],
  ...['Shift+Home', 'Shift+End', 'Shift+ArrowUp', 'Shift+ArrowDown', 'Control+Shift+ArrowLeft'],
  ...['Backspace', 'Delete', 'Control+Backspace', 'Control+Delete', 'Enter', 'Control+End'],
]

/**
 * The caret mark is part of the line, so it ends up inside the wrapping tags: "^three four" as a
 * link puts the caret just within the link, not before it.
 */
const inParagraphs = (before: string, after: string) => (lines: string[]) =>
  lines.map((line) => `<p>${before}${line}${after}</p>`).join('')
const MARKER = '<qnote-font type="border" vcolor="red" position='
const KINDS: Record<string, (lines: string[]) => string> = {
  plain: inParagraphs('', ''),
  bold: inParagraphs('<strong>', '</strong>'),
  link: inParagraphs('<a href="https://example.com/">', '</a>'),
  decorated: inParagraphs(
    `${MARKER}"0"></qnote-font><qnote-underline vcolor="red" outer="border" height="2"><strong><span>`,
    `</span></strong></qnote-underline>${MARKER}"1"></qnote-font>`,
  ),
  symbol: inParagraphs('<qnote-symbol type="dot" size="1" vcolor="red"></qnote-symbol>', ''),
  list: (lines) => `<ul>${lines.map((line) => `<li>${line}</li>`).join('')}</ul>`,
  'to-do': (lines) =>
    `<qnote-todo>${lines.map((line) => `<todo-item done="false">${line}</todo-item>`).join('')}</qnote-todo>`,
}

/** What the note does on purpose, by kind, key and place of the caret. */
const OWN_RULES = [
  // The first press leaves the link or decoration, so that plain text can be written beside it.
  /^(link|decorated) .*(Left|Right|Backspace|Delete) in .*(\^three|four\^)/,
  /^decorated ArrowLeft in \^one/,
  // A symbol counts as a character, which Left selects and Backspace deletes.
  /^symbol .*(Left|Backspace) in .*\^(one|three)/,
  // These lines are indented, and the title isn't.
  /^(decorated|symbol|list|to-do) ArrowUp in \^one/,
]

/** Types "!" where the key has left the caret. */
async function pressAndType(key: string) {
  const keys = key.split('+') as KeyInput[]
  const presses = keys.map((each) => page.keyboard.down(each))
  // Nothing waits between the events, and the releases run in reverse, so Control+Shift+ArrowLeft
  // lets go of the arrow first and both modifiers are down while it acts.
  await Promise.all([...presses, ...keys.toReversed().map((each) => page.keyboard.up(each))])
  await pause()
  await page.keyboard.type('!')
}

/**
 * An opening tag of a paragraph, list item or to-do starts a line and other tags vanish, which
 * makes the kinds comparable. Text ahead of the first such tag, such as the title, becomes line
 * one.
 */
const linesOf = (note: string) =>
  note
    .replace(/<(p|li|todo-item)\b[^>]*>/g, '\n')
    .replace(/<[^>]+>/g, '')
    .split('\n')
/**
 * Both sides go through here, so a no-break space or a U+FEFF equals a plain blank, and blanks at
 * the ends of a line are not compared.
 */
const shown = (lines: string[]) => lines.map((line) => line.replace(/\uFEFF|&nbsp;/g, ' ').trim()).join(' | ')

/**
 * Names look like "Home in ^one two | three four | five six", and the rules above are matched
 * against them with the kind in front. The expected text stays empty until beforeAll has read it
 * from the plain page.
 */
const cases = KEYS.flatMap((key) =>
  PLACES.map((lines) => ({ key, lines, name: `${key} in ${shown(lines)}`, expected: '' })),
)

beforeAll(async () => {
  await load('')
  await page.evaluate(() => probe.addPlainPage())
  for (const each of cases) {
    await page.evaluate((lines) => probe.plainPage!.load(lines), each.lines)
    await pressAndType(each.key)
    each.expected = shown(await page.evaluate(() => probe.plainPage!.read()))
  }
})

test.each(Object.keys(KINDS))('%s lines', async (kind) => {
  const differences: string[] = []
  const compared = cases.filter(({ name }) => !OWN_RULES.some((rule) => rule.test(`${kind} ${name}`)))
  for (const { key, lines, name, expected } of compared) {
    await load(KINDS[kind]!(lines))
    await pressAndType(key)
    const found = shown(linesOf(await savedNote()))
    if (found !== expected) differences.push(`${name}: ${found}, not ${expected}`)
  }
  expect(differences).toEqual([])
})

test.each(['decorated', 'symbol'])('Down stays in its column in a line with a %s word', async (kind) => {
  // Only the first paragraph tag is replaced, so "alpha " stands before the special word. The
  // caret has three letters to its left and must have three on the next line too.
  await load(`<p>alp^ha</p>${KINDS[kind]!(['beta']).replace('<p>', '<p>alpha ')}`)
  await pressAndType('ArrowDown')
  expect(shown(linesOf(await savedNote()))).toBe('T | alpha | alp!ha beta')
})

test('no key empties the selection on its way, which would cost an input method the word that it has begun', async () => {
  await page.evaluate(() => {
    const selection = editor.selection.getSel()!
    // The original needs the selection as its receiver. The range count is read right after it, so
    // a selection that is emptied and filled again at once is still noted on the body.
    const { removeAllRanges } = selection
    selection.removeAllRanges = () => {
      removeAllRanges.call(selection)
      if (!selection.rangeCount) editor.getBody().title = 'was empty'
    }
  })
  for (const kind of Object.values(KINDS)) {
    await load(kind(['one t^wo']))
    await press('Enter', 'ArrowLeft', 'Backspace')
  }
  expect(await page.evaluate(() => editor.getBody().title)).toBe('')
})

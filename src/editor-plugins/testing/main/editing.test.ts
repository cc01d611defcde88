/*
 * Drives a note editor inside a browser frame with real keys, clicks, drags and input method
 * composition, and compares the note it saves with expected markup. Tests usually begin with load,
 * whose markup carries the caret as ^ or a selection as [ and ], then act through press, type,
 * compose or run, and read the result back with content or, with the title included, savedNote.
 * Many type a final ! so that the expected markup also shows where the caret ended up. Page and
 * frame are shared by the tests, so each one opens its own note before acting.
 */
import { expect, test } from 'vitest'
import {
  compose,
  content,
  fire,
  frame,
  HEAD,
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
  typeThroughInputMethod,
} from './open-editor'
import { clickOn } from './styles'

openEditor({ events: ['TypingUndo', 'QnoteOpenUrl', 'ImageViewEsc', 'ImageViewKey'] })

/**
 * The tests use this as a block that isn't a paragraph, so a caret beside it has no text line of
 * its own to sit in.
 */
const UNKNOWN = '<qnote-unknown>x</qnote-unknown>'
const SYMBOL = '<qnote-symbol type="dot" size="1" vcolor="red"></qnote-symbol>'
/**
 * A line whose text is wrapped in nested elements between two empty border elements. The caret
 * mark is part of it, so a second copy has to drop it with replace('^', ''), or the note would
 * hold two carets.
 */
const DECORATED =
  '<p><qnote-font type="border" vcolor="red" position="0"></qnote-font>' +
  '<qnote-underline vcolor="red" outer="border" height="2"><strong><span>a^</span></strong></qnote-underline>' +
  '<qnote-font type="border" vcolor="red" position="1"></qnote-font></p>'
/**
 * The head with the caret behind the T of the title. It is passed to load as second argument, in
 * place of the plain head, when a test begins in the title.
 */
const IN_TITLE = HEAD.replace('>T<', '>T^<')
/**
 * Gives the matches in document order, one entry per element, so a text that is split over two
 * elements counts as two entries.
 */
const texts = (selector: string) => frame.$$eval(selector, (found) => found.map((element) => element.textContent))

// Each row gives the note, the keys, and the note after a ! was typed. In 'deleting nearly so',
// Control+Shift+Home selects abc backwards, Shift+ArrowRight moves the moving end one letter right
// so that bc is left, and Backspace leaves a!d. Where the kind of block that remains is left open,
// the row holds a pattern: 'deleting everything' accepts any nest of plain tags around a single !.
test.each([
  ['Backspace at the start', '<p>^a</p>', ['Backspace'], '<p>!a</p>'],
  ['Backspace in an empty note', '<p>^</p>', ['Backspace', 'Backspace', 'Delete'], '<p>!</p>'],
  ['Control+a in an empty note', '<p>^</p>', ['Control+a', 'Backspace', 'Delete'], '<p>!</p>'],
  ['Delete at the start', '<p>^ab</p>', ['Delete'], '<p>!b</p>'],
  ['Delete in an empty line', '<p>^</p><p>a</p>', ['Delete'], '<p>!a</p>'],
  ['typing over everything', `<p>a^</p>${UNKNOWN}<p>b</p>`, ['Control+a'], '<p>!</p>'],
  ['typing over everything between blocks', `${UNKNOWN}<p>a^</p>${UNKNOWN}`, ['Control+a'], '<p>!</p>'],
  ['typing over decorated lines', DECORATED + DECORATED.replace('^', ''), ['Control+a'], '<p>!</p>'],
  [
    'typing over a to-do that ends in a symbol',
    `<qnote-todo><todo-item done="false">a^${SYMBOL}</todo-item></qnote-todo>`,
    ['Control+a'],
    '<qnote-todo><todo-item done="false">!</todo-item></qnote-todo>',
  ],
  ['leaving everything as it is', `${UNKNOWN}<p>a^</p>`, ['Control+a', 'ArrowLeft'], `<p>!</p>${UNKNOWN}<p>a</p>`],
  ['Control+Home', '<p>a</p><p>b^</p>', ['Control+Home'], '<p>!a</p><p>b</p>'],
  ['deleting up to the start', `${UNKNOWN}<p>ab^c</p>`, ['Control+Shift+Home', 'Backspace'], '<p>!c</p>'],
  [
    'deleting up to the start of a table cell',
    '<p>a</p><qnote-table filename="T"><table-tr><table-td>b^c</table-td></table-tr></qnote-table>',
    ['Control+Shift+Home', 'Backspace'],
    '<p>a</p><qnote-table filename="T"><table-tr><table-td>!c</table-td></table-tr></qnote-table>',
  ],
  ['deleting nearly so', '<p>abc^d</p>', ['Control+Shift+Home', 'Shift+ArrowRight', 'Backspace'], '<p>a!d</p>'],
  ['deleting nothing at the end', '<p>ab^</p>', ['Control+Shift+End', 'Control+x'], '<p>ab!</p>'],
  ['Enter at the end', '<p>ab^</p>', ['Control+Shift+End', 'Enter'], '<p>ab</p><p>!</p>'],
  [
    'deleting everything',
    `<ul><li>a</li></ul><p>b^</p>`,
    ['Control+a', 'Backspace'],
    expect.stringMatching(/^(<\w+>)+!(<\/\w+>)+$/),
  ],
  ['cutting everything', '<p>a^</p><p>b</p>', ['Control+a', 'Control+x'], '<p>!</p>'],
  ['Shift+Enter', '<p>a^</p>', ['Shift+Enter'], '<p>a!</p>'],
  ['Tab', '<p>^a</p>', ['Tab'], expect.stringMatching(/^<p>&nbsp;(&nbsp;| )!a<\/p>$/)],
])('%s leaves title and configuration alone', async (_name, before, keys, after) => {
  await load(before)
  await press(...keys)
  await type('!')
  // Has to be toEqual, because some rows hold expect.stringMatching, which toBe would compare by
  // identity and never accept.
  expect(await content()).toEqual(after)
  // The saved head is compared character by character, and the configuration is also looked up in
  // the live document, so neither may be lost while the content is replaced.
  expect((await savedNote()).slice(0, HEAD.length)).toBe(HEAD)
  expect(await frame.$('.plugin-qnoteconfig')).not.toBeNull()
})

// The edits are functions because they may run only after the note is loaded, not while the table
// is built. In the second word's row the two compositions are chained, so that they are two steps:
// one undo takes back 好 and keeps 你.
test.each([
  ['typing', () => type('hello'), ['Control+z'], 'alpha !beta'],
  ['a deleted letter', () => press('Backspace', 'Backspace'), ['Control+z'], 'alpha!beta'],
  ['a second word', () => compose('你').then(() => compose('好')), ['Control+z'], 'alpha 你!beta'],
  ['a typed word that was deleted', () => type('hello '), ['Control+Backspace', 'Control+z'], 'alpha hello !beta'],
])('undoing %s puts the caret where it was', async (_name, edit, keys, after) => {
  await load('<p>alpha ^beta</p>')
  await edit()
  await press(...keys)
  await type('!')
  expect(await content()).toBe(`<p>${after}</p>`)
})

// The ! shows which selection the undo restored. In the second row ab is typed in bold, b is
// selected and replaced by x. The undo brings back ab with b selected, so ! replaces b and a!
// remains. In the third row the selected a comes back selected and gives way to the ! too.
test.each([
  ['a word in a chosen format', '<p>^b</p>', () => press('Control+b', 'x'), '<p>!b</p>'],
  [
    'a change of a word in a chosen format',
    '<p>^</p>',
    () => press('Control+b', 'a', 'b', 'Shift+Home', 'Shift+ArrowRight', 'x'),
    '<p><strong>a!</strong></p>',
  ],
  ['a text style', '<p>[a] b</p>', () => run('InsertQnoteFont', 'border'), '<p>! b</p>'],
  ['the deletion of a word by a symbol', `<p>${SYMBOL}a^</p>`, () => press('Control+Backspace'), `<p>${SYMBOL}a!</p>`],
])('after undoing %s, typing goes on where it would have before', async (_name, before, edit, after) => {
  await load(before)
  await edit()
  await press('Control+z')
  await type('!')
  expect(await content()).toBe(after)
})

test('redo leaves what was typed since the undo', async () => {
  await load('<p>^</p>')
  await type('a')
  await press('Control+z')
  await type('b')
  // Typing b after the undo ends what could be redone, so this must neither bring back a nor
  // remove b.
  await press('Control+y')
  expect(await content()).toBe('<p>b</p>')
})

/** The middle of the word, on the page. */
const placeOf = (word: string) =>
  page.evaluate((word) => {
    // An outer list item comes before its sub-items in document order and its text starts with its
    // own word, so the outer one is found. The word comes in as an argument because the function
    // runs in the page and can't reach variables of the test.
    const line = [...editor.getBody().querySelectorAll('p, li')].find(({ textContent }) =>
      textContent.startsWith(word),
    )!
    const range = editor.getDoc().createRange()
    // Measures the first child alone. For an item with sub-items the whole element would be
    // taller, and its middle would lie on a sub-item.
    range.selectNode(line.firstChild!)
    // Positions inside the frame count from the frame's own corner, while the mouse works in page
    // coordinates, so the frame's position is added below.
    const [text, frame] = [range.getBoundingClientRect(), editor.iframeElement!.getBoundingClientRect()]
    return { x: frame.x + text.x + text.width / 2, y: frame.y + text.y + text.height / 2, bottom: frame.bottom }
  }, word)

test('a triple click on a list item leaves its sub-items', async () => {
  await load('<ul><li>shopping<ul><li>milk</li><li>eggs</li></ul></li></ul>')
  const { x, y } = await placeOf('shopping')
  // A browser's own triple click may select a whole block up to the start of the next one; here
  // the word typed next must replace shopping and keep milk and eggs.
  await page.mouse.click(x, y, { count: 3 })
  await type('new')
  expect(await content()).toBe('<ul><li>new<ul><li>milk</li><li>eggs</li></ul></li></ul>')
})

test.each(['<p>c</p>', '<qnote-location loc="x"></qnote-location>'])(
  'a drag from the paper upwards takes all that it passes, behind %s',
  async (last) => {
    await load(`<p>ab</p>${last}`)
    const { x, y, bottom } = await placeOf('ab')
    // The drag begins 50 pixels above the frame's lower edge, below the short note, and ends in
    // the middle of ab. So b and the whole last block are selected, and the ! leaves a!.
    await page.mouse.move(x, bottom - 50)
    await page.mouse.down()
    await page.mouse.move(x, y, { steps: 5 })
    await page.mouse.up()
    await type('!')
    expect(await content()).toBe('<p>a!</p>')
  },
)

test('a drag up into the title selects the content only, also before an input method begins', async () => {
  await load('<p>one</p><p>two</p>')
  const { x, y } = await placeOf('two')
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Without a window the browser's own drag stops below the title.
  await page.evaluate(() => editor.selection.getSel()!.extend(editor.dom.select('.plugin-title')[0]!, 3))
  await page.mouse.up()
  // Read without any key in between: the selection has to be corrected by the time the button is
  // released, since an input method would start from it as it stands.
  expect(await page.evaluate(() => editor.selection.getStart().textContent)).toBe('one')
})

test('an input method replaces everything, also between blocks', async () => {
  await load(`${UNKNOWN}<p>a^</p>${UNKNOWN}`)
  await press('Control+a')
  await compose('你好')
  expect(await savedNote()).toBe(`${HEAD}<p>你好</p>`)
  // One undo has to bring back both blocks and the paragraph together, so removing them and
  // writing the word count as a single step.
  await run('Undo')
  expect(await content()).toBe(`${UNKNOWN}<p>a</p>${UNKNOWN}`)
})

test.each([
  ['over several lines', '<p>a[b</p><p>c</p><p>d]e</p>', '', compose, '<p>a你e</p>'],
  ['over several lines, without a word', '<p>a[b</p><p>c]</p>', '', typeThroughInputMethod, '<p>a你</p>'],
  [
    'below a bold line',
    '<p>a^</p>',
    'Control+b b Enter',
    compose,
    '<p>a<strong>b</strong></p><p><strong>你</strong></p>',
  ],
  ['right behind a symbol', `<p>${SYMBOL}[a]b</p>`, '', compose, `<p>${SYMBOL}你b</p>`],
  ['over a symbol and its line', `<p>${SYMBOL}a^</p>`, 'Control+a', compose, '<p>你</p>'],
  [
    'in an empty last line behind a symbol',
    `<p>a^</p><p>${SYMBOL}<br></p>`,
    'Control+End',
    compose,
    `<p>a</p><p>${SYMBOL}你</p>`,
  ],
  ['below a line break', '<p>a^</p><p>b<br><br></p>', 'Control+End', compose, '<p>a</p><p>b<br>你</p>'],
])('an input method writes %s, as one undo step', async (_name, before, keys, write, after) => {
  await load(before)
  // An empty string means no keys. It has to be skipped, because splitting it would give one empty
  // key name.
  if (keys) await press(...keys.split(' '))
  // Taken after the keys, since they may change the note themselves, as Control+b b Enter does.
  // The undo must return to this state, not to the loaded one.
  const start = await content()
  await write('你')
  expect(await content()).toBe(after)
  await run('Undo')
  expect(await content()).toBe(start)
})

test('Ctrl+Z within a word of the input method brings back what the word replaces', async () => {
  await load('<p>[ab</p><p>c]</p>')
  const session = await page.createCDPSession()
  // Sets a composition through the browser's debugging protocol and doesn't commit it, so that
  // Control+z arrives in the middle of the word, when the two selected lines are already being
  // replaced.
  await session.send('Input.imeSetComposition', { text: 'p', selectionStart: 0, selectionEnd: 0 })
  await press('Control+z')
  await session.detach()
  expect(await content()).toBe('<p>ab</p><p>c</p>')
})

test('the toolbar is told that typing over several lines can be undone', async () => {
  await load('<p>a^</p><p>b</p>')
  await type('x')
  await press('Control+a')
  await type('y')
  // One report for x and one for y, although y replaced two paragraphs instead of just adding a
  // letter.
  expect(await heard('TypingUndo')).toHaveLength(2)
})

test('a selected block takes neither letters nor a composed word, and stays selected', async () => {
  const note = '<p>a</p><qnote-divider type="line" size="1" vcolor="red"></qnote-divider><p>b</p>'
  await load(note)
  await frame.click('.plugin-divider')
  await type('x')
  // Composed twice, because the first word could leave the block unselected and the second would
  // then get into the note.
  await compose('你好')
  await compose('吗')
  expect(await content()).toBe(note)
  // Removes just the divider, which shows that it was still the selection after all the rejected
  // input.
  await press('Delete')
  expect(await content()).toBe('<p>a</p><p>b</p>')
})

test('a format that is chosen before the note was clicked adds nothing to it', async () => {
  // The note is opened without a caret mark, and no click or key comes before the command, so Bold
  // meets an editor that nobody has put a caret into.
  await page.evaluate((xml) => probe.open(xml), `${HEAD}<p>a</p>`)
  await run('Bold')
  expect(await savedNote()).toBe(`${HEAD}<p>a</p>`)
})

test('a click behind a format that was chosen, but not used, puts the caret there', async () => {
  // The 999 repeats make the paragraph long, so a click on it lands far from the caret behind a.
  // The pattern below wants a b on both sides of x, which an x typed at the old caret, next to a,
  // would not have.
  await load(`<p>a^${' b'.repeat(999)}</p>`)
  await press('Control+b')
  await clickOn('p')
  await type('x')
  expect(await content()).toMatch(/b ?x ?b/)
})

// Shift+Home has to select 'a ' and Shift+End just b, so x replaces exactly that part. The x isn't
// bold either: the format chosen at the caret is dropped once a selection is made.
test.each([
  ['Shift+Home', '<p>xb</p>'],
  ['Shift+End', '<p>a x</p>'],
])('%s from a format that was chosen, but not used, selects no other text', async (key, after) => {
  await load('<p>a ^b</p>')
  await press('Control+b', key, 'x')
  expect(await content()).toBe(after)
})

test('each key extends a selection of words in chosen formats', async () => {
  await load('<p>^</p>')
  await press('Control+b')
  await type('ab')
  // Shift+Home selects ab and Shift+ArrowRight shrinks that to b, so c gives ac. Below, two steps
  // to the left select both letters again, and d takes the bold of what it replaces, not the
  // italic that was chosen but not used.
  await press('Shift+Home', 'Shift+ArrowRight', 'c')
  expect(await content()).toBe('<p><strong>ac</strong></p>')
  await press('Control+i', 'Shift+ArrowLeft', 'Shift+ArrowLeft', 'd')
  expect(await content()).toBe('<p><strong>d</strong></p>')
})

test('a bold word that was deleted comes back with one undo, also after a click elsewhere', async () => {
  const note = '<p>a <strong>b</strong></p><p>c</p>'
  // A string pattern replaces the first match only, and no tag before the word contains a b, so
  // the marks land around the bold letter.
  await load(note.replace('b', '[b]'))
  await press('Delete')
  await clickOn('p + p')
  await type('x')
  // The first undo takes back x and the second the deletion, so the click in between must not add
  // a step of its own.
  await press('Control+z', 'Control+z')
  expect(await content()).toBe(note)
})

test('no key of the engine makes a heading or another block', async () => {
  await load('<p>a^</p>')
  await press('Alt+Shift+Digit1', 'Alt+Shift+Digit8')
  // The selector asks for a paragraph directly in the body, so both a changed tag and a wrapper
  // around the line would fail.
  expect(await texts('body > p')).toEqual(['a'])
})

test('a new line gets no id of another', async () => {
  await load('<p vid="v">a^b</p>')
  await press('Enter')
  // The first half keeps the vid and the new line has none, so the same id never stands on two
  // lines.
  expect(await content()).toBe('<p vid="v">a</p><p>b</p>')
})

test('a format that is chosen behind a block holds for what is pasted there', async () => {
  await load(`<p>a^</p>${UNKNOWN}`)
  // The note ends with a block, so the caret goes where there is no paragraph yet. One appears
  // with the pasted text, and the chosen bold must carry over into it.
  await press('Control+End')
  await run('Bold')
  await paste({ text: 'b' })
  expect(await content()).toBe(`<p>a</p>${UNKNOWN}<p><strong>b</strong></p>`)
})

test('a word below a bold line keeps the italic that is switched off behind it', async () => {
  await load('<p><strong>a^</strong></p>')
  await press('Enter', 'Control+i', 'b', 'Control+i', 'c')
  // The new line inherits bold from the line above. Italic is on for b and off again for c, so c
  // keeps the bold alone.
  expect(await content()).toBe('<p><strong>a</strong></p><p><em><strong>b</strong></em><strong>c</strong></p>')
})

test('what was typed behind a block goes with one undo', async () => {
  await load(`<p>a^</p>${UNKNOWN}`)
  await press('Control+End')
  await type('bcd')
  expect(await content()).toBe(`<p>a</p>${UNKNOWN}<p>bcd</p>`)
  // The three letters and the paragraph that was made for them form one step; an empty paragraph
  // left behind would fail.
  await press('Control+z')
  expect(await content()).toBe(`<p>a</p>${UNKNOWN}`)
})

test('a word whose deletion has emptied its line comes back with one undo', async () => {
  await load('<p>a</p><p>word^</p>')
  await press('Control+Backspace', 'Control+z')
  expect(await content()).toBe('<p>a</p><p>word</p>')
})

test('Delete behind a block goes on to what follows', async () => {
  await load(`<p>a^</p>${UNKNOWN}${UNKNOWN}<p>b</p>`)
  // The arrows lead from a past the first block. The two Deletes then remove the second block and
  // nothing more: the first one stays and b keeps its letter.
  await press('ArrowRight', 'ArrowRight', 'ArrowRight', 'Delete', 'Delete')
  await type('!')
  expect(await content()).toBe(`<p>a</p>${UNKNOWN}<p>!b</p>`)
})

test.each(['', '<qnote-divider type="smile" vcolor="yellow"></qnote-divider>'])(
  'when the first block is deleted, the next word takes its place, before "%s"',
  async (rest) => {
    const before = `<qnote-divider type="smile" vcolor="red"></qnote-divider>${rest}`
    await load(before)
    await frame.click('[data-qnote-tag="qnote-divider"]')
    await press('Backspace')
    await compose('你')
    expect(await content()).toBe(`<p>你</p>${rest}`)
    // The first undo takes back the word and the second restores the deleted block, without an
    // empty paragraph remaining from either step.
    await press('Control+z', 'Control+z')
    expect(await content()).toBe(before)
  },
)

test('a block goes with the second Backspace', async () => {
  await load(`<p>a^</p>${UNKNOWN}`)
  await press('ArrowRight', 'ArrowRight', 'ArrowRight', 'Backspace')
  // The first Backspace leaves the saved note unchanged; it takes a second one to remove the
  // block.
  expect(await content()).toBe(`<p>a</p>${UNKNOWN}`)
  await press('Backspace')
  expect(await content()).toBe('<p>a</p>')
})

// Where the caret goes depends on the first block: the end of a paragraph, the start of a list
// item, or a new paragraph in front of a block that can't take text.
test.each([
  ['<p>a</p>', '<p>a!</p>'],
  ['<ul><li>a</li></ul>', '<ul><li>!a</li></ul>'],
  [UNKNOWN, `<p>!</p>${UNKNOWN}`],
])('Enter in the title goes on to %s', async (before, after) => {
  await load(before, IN_TITLE)
  // The next key doesn't wait for a slow page.
  await Promise.all([page.keyboard.press('Enter'), type('!')])
  expect(await savedNote()).toBe(HEAD + after)
})

test.each(['InsertOrderedList', 'Indent', 'JustifyCenter'])('%s leaves the title as it is', async (command) => {
  await load('<p>a</p>', IN_TITLE)
  await run(command)
  // The live title is searched for a style as well, so formatting that showed on the page without
  // reaching the saved note would still be noticed.
  expect(await frame.$eval('.plugin-title', (title) => title.firstElementChild!.outerHTML)).not.toContain('style')
  expect(await savedNote()).toBe(`${HEAD}<p>a</p>`)
})

test('the first click into a note that was just opened can go into the title', async () => {
  await page.evaluate((xml) => {
    // Focus is taken away before the note opens and the selection is emptied afterwards, so the
    // click has no earlier caret to fall back on.
    editor.iframeElement!.blur()
    probe.open(xml)
    editor.selection.getSel()!.empty()
  }, `${HEAD}<p>a</p>`)
  await frame.click('h1')
  await type('x')
  // The click lands somewhere on the letter, so x may end up on either side of T.
  expect(await savedNote()).toMatch(/>(Tx|xT)<.*<p>a<\/p>/)
})

test('Delete at the end of the title stays there', async () => {
  await load('<p>a</p>')
  await frame.click('h1')
  await press('End', 'Delete')
  await type('x')
  expect(await savedNote()).toMatch(/>Tx<.*<p>a<\/p>/)
})

// The first pattern allows a single ! and wants it directly between two tags, so the whole title
// was selected and replaced, and nothing of it is left beside the !.
test.each([
  [['End', 'Shift+Home'], /^[^!]*>!<[^!]*$/],
  [['Home', 'Shift+End'], /^[^!]*>!<[^!]*$/],
  [['Control+End'], /<p>a!<\/p>$/],
])('%j in the title', async (keys, after) => {
  await load('<p>a</p>', IN_TITLE)
  await press(...keys)
  await type('!')
  expect(await savedNote()).toMatch(after)
})

test('a changed title is reported once it is left', async () => {
  await load('<p>a</p>', IN_TITLE)
  await pause(350)
  await press('Home')
  await type('x')
  await press('Enter')
  // Polled because the report may come some time after Enter. Exactly one entry is expected, so
  // the keys pressed inside the title must not add reports.
  await expect.poll(() => heard('sendTask')).toEqual([{ name: 'TITLE_FINISH', params: {} }])
})

test.each([
  ['Control+Backspace', 'alpha beta', '!'],
  ['Control+Delete', '', '!'],
  ['Backspace', SYMBOL, '!'],
  ['Backspace', '<a href="https://example.com/">a</a>', '!'],
])('%s goes no further than the table cell with "%s"', async (key, before, after) => {
  const noteWith = (text: string) =>
    `<p>text above</p><qnote-table filename="T"><table-tr><table-td>a</table-td><table-td>${text}</table-td></table-tr></qnote-table><p>below</p>`
  await load(noteWith(before))
  await clickOn('td + td')
  // Four presses are more than the cell's content needs: alpha beta is gone after two. The rest
  // push against the edge of the cell, and the neighbouring cell and both paragraphs must stay as
  // they are.
  await press(key, key, key, key)
  await type('!')
  expect(await content()).toBe(noteWith(after))
})

test('an emptied note keeps its title', async () => {
  await load('<p>a^</p>')
  await page.evaluate(() => editor.setContent(''))
  await type('b')
  expect(await savedNote()).toMatch(/>T<\/qnote-title>.*<p>b<\/p>$/)
})

test('the keys belong to the picture viewer while it is open', async () => {
  await load('<p>a^</p>')
  // Given as a string, so the property isn't checked against the editor's type. The flag is reset
  // below before the note is read, so it doesn't carry over.
  await page.evaluate('editor.isPreviewStatus = true')
  await press('x', 'Minus', 'Backspace', 'Escape')
  await page.evaluate('editor.isPreviewStatus = false')
  expect(await content()).toBe('<p>a</p>')
  // Four keys were pressed, yet each kind of event is expected once, so not every key is passed on
  // to the viewer.
  expect(await page.evaluate(() => ['ImageViewKey', 'ImageViewEsc'].map((name) => probe.heard(name).length))).toEqual([
    1, 1,
  ])
})

test('the tip on unsupported content stays closed for that note only', async () => {
  const isShown = async () => Boolean(await frame.$('.plugin-qnoteconfig-notype.active'))
  await load(UNKNOWN)
  await frame.locator('.plugin-qnoteconfig-notype__close').click()
  await load(UNKNOWN)
  expect(await isShown()).toBe(false)
  // Changes the quoted g in the head, which makes it another note to the editor, so the tip shows
  // again although the content is the same.
  await load(UNKNOWN, HEAD.replace('"g"', '"other"'))
  expect(await isShown()).toBe(true)
  // The x inside the unsupported element doesn't count as a word.
  expect(await fire('getQnoteWordCount', {}, 'count')).toBe(0)
})

test('search hits are marked across formats, and never saved', async () => {
  const note = '<p>a.<strong>b</strong> axb a.b</p>'
  await load(note)
  await fire('QnoteAddSearchTag', { keyword: 'a.b' })
  // The dot is taken literally, so axb is no hit. The first hit crosses into the bold letter and
  // is therefore marked in two pieces, 'a.' and 'b'.
  expect(await texts('qnote-search')).toEqual(['a.', 'b', 'a.b'])
  // Read while the marks are still in the live document, so it is the saving that leaves them out.
  expect(await content()).toBe(note)
  await run('QnoteRemoveSearchTag')
  expect(await texts('qnote-search')).toEqual([])
})

test('a link is handed to the host', async () => {
  await load('<p><a href="https://example.com/">link</a></p>')
  await frame.click('a')
  expect(await heard('QnoteOpenUrl')).toEqual([{ url: 'https://example.com/' }])
})

/**
 * The markup that an applied underline is saved as. The RemoveFormat rows also use it as input,
 * with selection marks inside the text.
 */
const body = (text: string) =>
  `<qnote-underline scolor="red" vcolor="red" outer="border" height="2"><strong><span>${text}</span></strong></qnote-underline>`

// A command on part of a formatted text splits its wrapper: clearing b in abc leaves a and c each
// with a complete underline of its own. Without a value, qnotehilitecolor marks in yellow, but
// takes the mark away when the selected text already has one.
test.each([
  [
    'AddQnoteColor',
    'blue',
    '<span vcolor="red">a[b]</span>',
    '<span vcolor="red">a</span><span vcolor="blue">b</span>',
  ],
  [
    'qnoteApplyMark',
    { key: 'red' },
    '<qnote-mark vcolor="blue">a[b]</qnote-mark>',
    '<qnote-mark vcolor="blue">a</qnote-mark><qnote-mark vcolor="red">b</qnote-mark>',
  ],
  ['qnotehilitecolor', undefined, 'a[b]', 'a<qnote-mark vcolor="yellow">b</qnote-mark>'],
  ['qnotehilitecolor', undefined, '<qnote-mark vcolor="blue">[a]</qnote-mark>', 'a'],
  ['qnoteApplyUnderline', { key: 'red', vcolor: 'red', height: '2', outer: 'border' }, 'a[b]', `a${body('b')}`],
  ['RemoveFormat', undefined, body('a[b]c'), `${body('a')}b${body('c')}`],
  ['RemoveFormat', undefined, `${body('[a')}<qnote-mark vcolor="red">b]</qnote-mark>`, 'ab'],
])('%s %j on %s', async (command, value, before, after) => {
  await load(`<p>${before}</p>`)
  await run(command, value)
  expect(await content()).toBe(`<p>${after}</p>`)
})

test('clearing formats keeps the cells of a table, a tick and the kind of a list', async () => {
  const blocks =
    '<qnote-table filename="t"><table-tr><table-td>cell</table-td></table-tr></qnote-table>' +
    '<qnote-todo><todo-item done="true">done</todo-item></qnote-todo>' +
    '<ol style="list-style-type: lower-alpha;"><li>lettered</li></ol>'
  // The selection runs across all blocks from a to b. The italic and the centring must go, while
  // the list's style has to stay, because it sets the kind of numbering.
  await load(`<p><em>[a</em></p><p style="text-align: center;">c</p>${blocks}<p>b]</p>`)
  await run('RemoveFormat')
  expect(await content()).toBe(`<p>a</p><p>c</p>${blocks}<p>b</p>`)
})

test('a note is exported with its title and colours, and with words for what other programs can’t draw', async () => {
  const todos = '<todo-item done="true">done</todo-item><todo-item done="false">open</todo-item>'
  await load(
    `<p><span vcolor="red">a</span></p><p><qnote-symbol type="period"></qnote-symbol>first</p><qnote-todo>${todos}</qnote-todo>` +
      '<qnote-divider type="smile"></qnote-divider><qnote-layout type="border"><layout-title>b</layout-title></qnote-layout>',
  )
  // The command answers through a global callback, which has to be set before the command runs.
  // The promise resolves with the markup and the plain text of the same result.
  const [html, text] = (await page.evaluate(`new Promise((done) => {
    ExportTransformDomCallback = (root) => done([root.querySelector('body').innerHTML, root.querySelector('div').textContent])
    editor.execCommand('ExportTransformDom', false, { editor, dom: editor.getBody(), type: 'word' })
  })`)) as [string, string]
  expect(html).toContain(
    '<h2 style="text-align: center;">T</h2><div><p><span vcolor="red" style="color: rgb(228, 76, 85);">a</span></p>',
  )
  // The boxes are matched inside the li tags, that is in their attributes, with a line through the
  // finished item; the divider becomes a plain rule.
  expect(html).toMatch(/<li[^>]*☑[^>]*line-through[^>]*>done<.*<li[^>]*☐[^>]*>open<.*<hr>/)
  expect(text.replaceAll('\uFEFF', '')).toBe('a01. firstdoneopenb')
})

test('a format chosen at the caret leaves alone what was inserted under the format before', async () => {
  await load('<p>a ^</p>')
  await run('Italic')
  // Puts text right behind the node that holds the caret and moves the caret to its end, offset 4
  // in 'one '. The outer braces keep the constant local to this script.
  await page.evaluate(`{
    const text = editor.getDoc().createTextNode('one ')
    editor.selection.getRng().startContainer.after(text)
    editor.selection.setCursorLocation(text, 4)
  }`)
  await run('Bold')
  await type('two')
  // Only what is typed after Bold becomes bold; 'one ' stays merely italic. The space may be saved
  // as a non-breaking one, hence the replacement.
  expect((await content()).replaceAll('&nbsp;', ' ')).toBe('<p>a <em>one <strong>two</strong></em></p>')
})

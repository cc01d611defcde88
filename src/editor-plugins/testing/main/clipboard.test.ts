/*
 * Checks what copying, cutting and pasting do to a note, and how foreign HTML turns into the
 * note's XML. A case loads a note whose text marks the selection or the caret, acts by keys, a
 * paste or an event, and compares what is then saved, what lies on the clipboard or which messages
 * came up. Several cases load a second note between a copy and its paste, so the clipboard has to
 * outlive the first note. Browser functions that a case replaces are put back on first use or
 * before it ends.
 */
import { expect, test } from 'vitest'
import {
  clipboardText,
  content,
  fire,
  HEAD,
  heard,
  load,
  messages,
  openEditor,
  page,
  paste,
  press,
  savedNote,
  type,
} from './open-editor'
import { clickOn } from './styles'

openEditor()

const convert = (html: string) => fire('HtmlToQnoteXml', { html }, 'xml')
const body = (text: string) =>
  `<qnote-underline scolor="red" vcolor="red" outer="border" height="2"><strong>${text}</strong></qnote-underline>`
/**
 * Position 0 opens a decoration and 1 closes it. A whole one is written as `marker(0)`,
 * `body(...)`, `marker(1)`.
 */
const marker = (position: number) => `<qnote-font type="border" vcolor="red" position="${position}"></qnote-font>`

// Each row gives the HTML and the exact XML. Text survives where its tags do not: nested lists
// become one flat list, a raised 2 behind an x becomes `x2`, and a table in an item becomes words
// with blanks between. In the code row, four blanks at the start are saved as three `&nbsp;` and
// an ordinary one, and a tab counts as four blanks. Scripts and style sheets go with their
// content, while a link with a `javascript:` address loses the address and keeps its text.
test.each([
  ['inline text', 'a <b>b</b>', 'a <strong>b</strong>'],
  [
    'text after a paragraph',
    '<p style="text-align: center; color: red">a</p>b',
    '<p style="text-align: center;">a</p><p style="text-align: center;">b</p>',
  ],
  ['line breaks', '<br><br>a<br>b', '<p><br></p><p>a</p><p>b</p>'],
  [
    'colours',
    '<span style="color: red">a</span><strong style="background-color: red">b</strong>',
    'a<span type="1" style="background-color: red;">b</span>',
  ],
  ['blocks in a bold element', '<b id="docs-internal-guid-1"><p>a</p><h1>b</h1></b>', '<p>a</p><p>b</p>'],
  [
    'text of an online word processor',
    '<b style="font-weight: normal"><span style="font-weight: 700">a</span> b <i style="font-style: normal">c</i></b>',
    '<strong>a</strong> b c',
  ],
  [
    'coloured code',
    '<pre><b>a</b>:\n    <i>b</i>\tc\n</pre>',
    '<p><strong>a</strong>:</p><p>&nbsp;&nbsp;&nbsp; <em>b</em>&nbsp;&nbsp;&nbsp; c</p>',
  ],
  ['other tags in a run', '<b>x<sup>2</sup></b>', '<strong>x2</strong>'],
  [
    'nested lists',
    '<ul class="x"><li><p>a</p><ol><li>b</li></ol></li><ul><li>c</li></ul></ul>',
    '<ul><li>a</li><li>b</li><li>c</li></ul>',
  ],
  ['lines of a bold run', 'a<br><b>b<br>c</b>', 'a<p><strong>b</strong></p><p><strong>c</strong></p>'],
  ['lines of a list item', '<ul><li>a<br>1<p>2</p><div>3</div></li></ul>', '<ul><li>a 1 2 3</li></ul>'],
  [
    'text beside list items',
    '<ul>a<li>b<ol><li>c</li></ol>d</li></ul><span>e</span>',
    '<ul><li>a</li><li>b</li><li>c</li><li>d</li></ul><p>e</p>',
  ],
  [
    'other blocks',
    '<dl><dt>a</dt><dd>b</dd></dl><form>c<pre>d\ne</pre></form>',
    '<p>a</p><p>b</p><p>c</p><p>d</p><p>e</p>',
  ],
  [
    'lines that begin with other tags',
    '<p>a</p><p><a name="x"></a>b</p><p><sup>1</sup> c</p><p>&nbsp;</p>d<hr>e',
    '<p>a</p><p>b</p><p>1 c</p><p>&nbsp;</p><p>d</p><p>e</p>',
  ],
  [
    'lines of a style sheet',
    '<a href="https://a.example/" style="display: block">a</a><p>b <span style="display: block">c</span>d</p>' +
      '<x-card style="display: block">e</x-card><div style="display: flex"><i>f</i><b>g</b></div>',
    '<p><a href="https://a.example/">a</a></p><p>b</p><p>c</p><p>d</p><p>e</p><p><em>f</em> <strong>g</strong></p>',
  ],
  ['form fields', 'a<select><option>b<option selected>c</select>d<input>e', 'a c d e'],
  ['active content', 'a<script>b</script><style>c</style><a href="javascript:d" onclick="e">f</a>', 'a<a>f</a>'],
  ['a table in a list item', '<ul><li>a<table><td>b<td>c</ul>', '<ul><li>a b c</li></ul>'],
  ['a stray end tag', '<p>a</p></div><p>b</p>', '<p>a</p><p>b</p>'],
  [
    'a picture',
    '<p><img src="https://example.com/a.png" alt="a"></p>',
    '<qnote-image src="https://example.com/a.png"></qnote-image>',
  ],
  [
    'half a decoration',
    body('a'),
    `<qnote-font vcolor="red" type="border" position="0"></qnote-font>${body('a')}<qnote-font vcolor="red" type="border" position="1"></qnote-font>`,
  ],
])('%s is converted', async (_name, html, xml) => {
  await load('<p>^</p>')
  expect(await convert(html)).toBe(xml)
})

test('a table keeps all its text, and a sixth table or picture is refused', async () => {
  await load('<p>^</p>')
  const table =
    '<table><caption>t</caption><tr><td>a &lt;<br>b</td><td rowspan="9">c</td><td>d</td></tr>' +
    '<tr><td>1<table><tr><td>2</td></tr></table></td><td>f</td></tr></table>'
  const xml = (await convert(table.repeat(6) + '<img src="a.png">'.repeat(6))) as string
  const row = (...cells: string[]) =>
    `<table-tr>${cells.map((text) => `<table-td>${text}</table-td>`).join('')}</table-tr>`
  // Splitting gives one part more than there are matches, so 6 stands for five tables. The cell
  // `c` spans 9 rows where only two exist, and is repeated in the second one. The inner table is
  // reduced to the words `1 2`.
  expect(xml.split(row('a &lt; b', 'c', 'd') + row('1 2', 'c', 'f'))).toHaveLength(6)
  // Seven parts, thus six captions: the refused table keeps its caption too.
  expect(xml.split('<p>t</p>')).toHaveLength(7)
  // The text of the sixth table as a single line. `c` comes once here, since no row has to be
  // filled up.
  expect(xml).toContain('<p>a &lt; b c d 1 2 f </p>')
  expect(await messages()).toEqual(['插入表格数量不可超过5个', '图片数量不可超过5张'])
})

// Each paste starts behind the `x`, so the first pasted line joins it. In the first row the
// clipboard holds plain text, where `&lt;` is four ordinary characters and is saved as `&amp;lt;`.
// The empty line between becomes a paragraph of its own.
test.each([
  ['lines', { text: 'a <b>\r\n\r\n&lt;' }, '<p>xa &lt;b&gt;</p><p><br></p><p>&amp;lt;</p>'],
  ['an address', { text: 'www.example.com' }, '<p>x<a href="http://www.example.com">www.example.com</a></p>'],
  ['a mail address', { text: 'a@example.com' }, '<p>x<a href="mailto:a@example.com">a@example.com</a></p>'],
  [
    'HTML',
    { text: 'a', html: '<html><body><!--StartFragment--><i>a</i><!--EndFragment--></body></html>' },
    '<p>x<em>a</em></p>',
  ],
  ['a word from an office program', { text: 'a', html: '<p>a</p>' }, '<p>xa</p>'],
])('a paste of %s is one step', async (_name, clipboard, after) => {
  await load('<p>x^</p>')
  await paste(clipboard)
  expect(await content()).toBe(after)
  // A single step back must remove the text along with the link or the lines that were made of it.
  await press('Control+z')
  expect(await content()).toBe('<p>x</p>')
})

// The line in which the selection starts survives and takes in the rest of the last one: `a`, the
// pasted `x` and `d` make `axd`, and the to-do is gone.
test.each([
  ['into a done to-do', '<p>a[b</p><qnote-todo><todo-item done="true">c]d</todo-item></qnote-todo>', '<p>axd</p>'],
  ['over a whole list', '<ul><li>[a</li><li>b]</li></ul>', '<ul><li>x</li></ul>'],
])('text replaces a selection from one line %s', async (_name, before, after) => {
  await load(before)
  await paste({ text: 'x' })
  expect(await content()).toBe(after)
})

// An item is parted at the caret: `a`, `b` and the lines `x`, `y` give `ax`, `y`, `b`. Behind a
// done to-do the pasted lines become items of their own that are not done.
test.each([
  ['an item', { text: 'x\ny' }, '<ul><li>a^b</li></ul>', '<ul><li>ax</li><li>y</li><li>b</li></ul>'],
  [
    'a done to-do',
    { text: 'x\ny', html: '<p>x</p><p>y</p>' },
    '<qnote-todo><todo-item done="true">a^</todo-item></qnote-todo>',
    '<qnote-todo><todo-item done="true">a</todo-item><todo-item done="false">x</todo-item><todo-item done="false">y</todo-item></qnote-todo>',
  ],
  ['a whole list', { text: 'x\ny' }, '<ul><li>[a</li><li>b]</li></ul>', '<ul><li>x</li><li>y</li></ul>'],
])('lines pasted into %s become items', async (_name, clipboard, before, after) => {
  await load(before)
  await paste(clipboard)
  expect(await content()).toBe(after)
  await press('Control+z')
  expect(await content()).toBe(before.replace(/[[\]^]/g, ''))
})

test('text from a terminal keeps its blanks, and is copied as it was', async () => {
  const text = 'ls  -la\n    a  1 \n b    c\n'
  await load('<p>^</p>')
  // A tab goes in where `text` has four blanks, and four blanks are what the later copy gives
  // back.
  await paste({ text: text.replace('b    c', 'b\tc') })
  const saved = await content()
  await load(saved.replace('>ls', '>[ls').replace('c<', 'c]<'))
  expect(await content()).toBe(saved)
  await press('Control+c')
  await expect.poll(clipboardText).toBe(text)
})

test('text from the phone keeps its lines', async () => {
  await load('<p>a^b</p>')
  // The `1` joins `a`, the empty line stays, and `b` moves to a line of its own after the last
  // one.
  await fire('QnoteInsertPureContent', { text: '1\n\n2 <' })
  expect(await content()).toBe('<p>a1</p><p><br></p><p>2 &lt;</p><p>b</p>')
})

test('a paste of 5 MB is cut at the word limit', async () => {
  await load('<p>^</p>')
  // 1700 paragraphs of 1000 characters with three bytes each in UTF-8 come to 5.1 MB. Of these 1.7
  // million characters, 10,000 stay.
  await paste({ html: `<p>${'字'.repeat(1000)}</p>`.repeat(1700) })
  expect(await fire('getQnoteWordCount', {}, 'count')).toBe(10_000)
  expect(await messages()).toEqual(['字数超过上限'])
})

// Patterns that read on to the end from each place would take minutes.
test.each([
  ['tags without an end', `<p>a</p>${'<font '.repeat(200_000)}`],
  ['bodies without an end', `<p>a</p>${'<body '.repeat(200_000)}`],
  ['formats without an end', `<p>a</p>${'<b><i>'.repeat(40_000)}`],
  ['a tag name without an end', `<p>a</p><${'a'.repeat(400_000)}`],
  ['a style of blanks', `<p style="${' '.repeat(200_000)}">a</p>`],
])('a paste of %s does not freeze the window', { timeout: 60_000 }, async (_name, html) => {
  await load('<p>^</p>')
  // The browser would tidy up what a page writes to the clipboard.
  await page.evaluate(`{
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', ${JSON.stringify(html)})
    editor.getBody().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }`)
  // The letter `a` is the only text in each case, as the rest is unfinished tags or blanks in an
  // attribute.
  expect(await content()).toBe('<p>a</p>')
})

test('one line takes on the look of the decoration that it is pasted into, several lines keep theirs', async () => {
  await load(`<p>${marker(0)}${body('<span>a^b</span>')}${marker(1)}</p>`)
  await paste({ text: 'y z', html: '<p>y</p><p>z</p>' })
  expect(await content()).toContain('<p>y</p><p>z</p>')
  await press('Control+z')
  await paste({ text: 'x', html: '<p>x</p>' })
  const saved = await content()
  expect(saved.replace(/<[^>]+>/g, '')).toBe('axb')
  expect(saved).toMatch(/<qnote-underline[^>]*outer="border"[^>]*><strong><span[^>]*>x</)
  expect(saved.match(/<qnote-font/g)).toHaveLength(2)
})

test('HTML pasted into an empty decoration takes its place, between new markers', async () => {
  await load(`<p>a${marker(0)}${body('<span>\uFEFF^</span>')}${marker(1)}b</p>`)
  await paste({ text: 'x', html: '<p>x</p>' })
  const saved = await content()
  // Markers become `|` and other tags vanish, so `a|x|b` means one marker on each side of the
  // pasted text.
  expect(saved.replace(/<qnote-font[^>]*>/g, '|').replace(/<[^>]+>/g, '')).toBe('a|x|b')
})

test('what is copied reads as text, and comes back as it was', async () => {
  const note =
    '<p>a <span vcolor="red">b</span></p><ol style="list-style-type: lower-alpha;"><li>c<ul><li>1</li></ul></li><li>2</li></ol>' +
    '<qnote-todo><todo-item done="true">d</todo-item><todo-item done="false">e</todo-item></qnote-todo><p>f</p>'
  await load(note.replace('a ', '[a ').replace('>f', '>f]'))
  await press('Control+c')
  // A nested item has no indent in the plain text, and it does not disturb the count: `2` is still
  // `b.` after `c`. Done to-dos show as `[x]`, the others as `[ ]`.
  await expect.poll(clipboardText).toBe('a b\na. c\n* 1\nb. 2\n[x] d\n[ ] e\nf\n')
  await load('<p>^</p>')
  await press('Control+v')
  // The colour and the nesting come back as well, which the plain text alone could not carry.
  expect(await content()).toBe(note)
})

test.each([
  ['Delete', 'li'],
  ['Delete', 'p'],
  ['Control+x', 'p'],
])('%s after a double click in a %s deletes the word alone', async (key, line) => {
  await load(line === 'li' ? '<ul><li>fresh <em>milk</em></li></ul>' : '<p>fresh <em>milk</em></p>')
  await clickOn(`${line} em`, 'left', 2)
  await press(key)
  await type('x')
  expect(await content()).toContain('>fresh x<')
})

test.each([{ text: 'x' }, { text: 'x', html: 'x' }])('a paste over a block is one step: %o', async (clipboard) => {
  const note = '<p>a</p><qnote-unknown></qnote-unknown><p>b</p>'
  await load(note)
  await page.evaluate(`editor.selection.select(editor.dom.select('.plugin-qnoteunknown')[0])`)
  await paste(clipboard)
  expect(await content()).toBe('<p>a</p><p>x</p><p>b</p>')
  await press('Control+z')
  expect(await content()).toBe(note)
})

const todo = (text: string) => `<todo-item done="false">${text}</todo-item>`
const table = '<qnote-table filename="t"><table-tr><table-td>a</table-td></table-tr></qnote-table>'

// Cutting or copying and then pasting in the same place must give back the note. The last row is
// filled to the brim: 9994 characters, five cells with one letter and the final `b` make 10,000,
// and there are five tables. A paste that still counted the selected text it replaces would go
// over both limits.
test.each([
  ['several lines in an item', '<ul><li>[milk<br>eggs<br>bread]</li></ul>'],
  ['a word in an item', '<qnote-todo><todo-item done="true">a [b] c</todo-item></qnote-todo>'],
  ['a nested list', '<ol><li>[a<ul><li>b</li></ul></li><li>c]</li></ol>'],
  ['the end of a line and the start of the next', '<p>a[b</p><ul><li>c</li></ul><p>d]e</p>'],
  ['a decorated line', `<p>[a</p><p>${marker(0)}${body('<span>b]</span>')}${marker(1)}</p>`],
  ['a list and a line in it', '<ul><li>a[b</li><li>c</li></ul><p>d]e</p>'],
  ['parts of to-dos', `<qnote-todo>${todo('a[b')}${todo('c')}${todo('d]e')}</qnote-todo>`],
  ['an item up to the next', '<ul><li>[a</li><li>]b</li></ul>'],
  ['the break between two items', '<ul><li>a[</li><li>]b</li></ul>'],
  ['a list up to the next line', '<ul><li>[a</li></ul><p>]b</p>'],
  ['a word with its blank', '<p>a [b ]c</p>'],
  ['a bold word', '<p>a-<strong>[b]</strong></p>'],
  ['lines between two blanks', '<p>a[ b</p><p>c ]d</p>'],
  ['words of two lines', '<p>first [milk</p><p>and] bread</p>'],
  ['a note that ends in a list', '<p>[a</p><ol><li>b]</li></ol>'],
  ['a note that is full', `<p>[${'字'.repeat(9994)}</p>${table.repeat(5)}<p>b]</p>`],
])('%s comes back whole after a cut', async (_name, note) => {
  // Pasted tables may have got other file names, which are no part of this comparison.
  const withoutFiles = async () => (await content()).replace(/filename="[^"]*"/g, 'filename="t"')
  await load(note)
  await press('Control+c', 'Control+v')
  await expect.poll(withoutFiles).toBe(note.replace(/[[\]]/g, ''))
  await load(note)
  await press('Control+x', 'Control+v')
  await expect.poll(withoutFiles).toBe(note.replace(/[[\]]/g, ''))
  expect(await messages()).toEqual([])
})

// The words meet in the first line with one blank on either side of the typed one. In the third
// row `cream` must not take over the bold look of `milk`.
test.each([
  ['Control+x', '<p>first [milk</p><p>and] bread</p>'],
  ['Shift+Delete', '<p>first [milk</p><p>and] bread</p>'],
  ['Control+x', '<p>first <strong>[milk</strong></p><p>and] bread</p>'],
])('%s across two lines leaves the blanks beside the next word: %s', async (key, before) => {
  await load(before)
  await press(key)
  await type('cream')
  expect(await content()).toBe('<p>first cream bread</p>')
})

test('the blank between two words shows that are typed over a pasted one', async () => {
  await load('<p>a</p><p>[b</p><p>c]</p>')
  await paste({ text: 'jacket' })
  // From the end of `jacket` this reaches up to the end of the short line above, so typing
  // replaces the break and the pasted word.
  await press('Shift+ArrowUp')
  await type('red kettle')
  expect(await content()).toBe('<p>ared kettle</p>')
})

test('to-dos are pasted where the caret is in a list', async () => {
  await load('<qnote-todo><todo-item done="true">[x</todo-item><todo-item done="false">y]</todo-item></qnote-todo>')
  await press('Control+c')
  await load(`<qnote-todo>${todo('a^b')}</qnote-todo>`)
  await press('Control+v')
  const pasted = `<todo-item done="true">x</todo-item>${todo('y')}`
  expect(await content()).toBe(`<qnote-todo>${todo('a')}${pasted}${todo('b')}</qnote-todo>`)
  // The clipboard still holds the to-dos of the first copy. In a plain list they become ordinary
  // items and lose their ticks.
  await load('<ul><li>a^b</li></ul>')
  await press('Control+v')
  expect(await content()).toBe('<ul><li>a</li><li>x</li><li>y</li><li>b</li></ul>')
})

test('where a read asks the user, as in Firefox, only the paste reads the clipboard', async () => {
  // The first clipboard event made by script lacks its data, the permission query fails, and reads
  // are counted. The event class and `read` restore themselves on first use; only the query has to
  // be removed at the end.
  await page.evaluate(`navigator.clipboard.writeText('b').then(() => {
    const { ClipboardEvent } = globalThis
    globalThis.ClipboardEvent = function (type, { clipboardData, ...init }) {
      globalThis.ClipboardEvent = ClipboardEvent
      return new ClipboardEvent(type, init)
    }
    globalThis.reads = 0
    navigator.permissions.query = () => Promise.reject(new TypeError('unknown'))
    navigator.clipboard.read = () => (reads++, delete navigator.clipboard.read, navigator.clipboard.read())
  })`)
  await load('<p>a^</p>')
  await clickOn('p', 'right')
  const item = page.locator('.tox-menu [aria-label="粘贴"]:not([aria-disabled=true])')
  await item.wait()
  expect(await page.evaluate('reads')).toBe(0)
  await item.click()
  await expect.poll(content).toBe('<p>ab</p>')
  await page.evaluate('delete navigator.permissions.query')
})

test('a copy in the title, where nothing is selected, leaves the clipboard as it is', async () => {
  await load('<p>[a]</p>')
  await press('Control+c')
  await expect.poll(clipboardText).toBe('a')
  await load('', HEAD.replace('>T<', '>T^<'))
  await press('Control+c')
  expect(await clipboardText()).toBe('a')
})

test('a copy that fails says so', async () => {
  await load('<p>[a]</p>')
  // Fails once: the replacement removes itself before it rejects, so later copies work again.
  await page.evaluate(
    `navigator.clipboard.write = () => (delete navigator.clipboard.write, Promise.reject(new Error('busy')))`,
  )
  await press('Control+c')
  await expect.poll(messages).toEqual(['复制失败，请重试'])
  expect(await heard('_log')).toEqual([{ message: '[copy failed] busy' }])
})

test('what does not fit into the title goes to the start of the content', async () => {
  await load('<p><br></p>', '<qnote-title>^</qnote-title><qnote-config/>')
  // The emoji takes two UTF-16 units and is not cut in half: it goes down whole, together with the
  // text behind it.
  await paste({ text: `${'a'.repeat(63)}😀<b>` })
  expect(await savedNote()).toMatch(/^<qnote-title>a{63}<\/qnote-title>.*<p>😀&lt;b&gt;<\/p>$/)
  expect(await messages()).toEqual(['已达最大字数'])
})

test('a selected block is copied whole', async () => {
  const block = '<qnote-unknown alt="a"><new-tag>b</new-tag></qnote-unknown>'
  await load(`<p>^</p>${block}`)
  await page.evaluate(`editor.selection.select(editor.dom.select('.plugin-qnoteunknown')[0])`)
  await press('Control+c')
  await expect.poll(clipboardText).toContain('请升级至最新版本')
  await load('<p>x^</p>')
  await press('Control+v')
  expect(await content()).toContain(`<p>x</p>${block}`)
})

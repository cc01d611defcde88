/*
 * Loads notes in many forms, some of them malformed or foreign, and compares what the editor saves
 * with an exact string. Where title and configuration matter, savedNote reads the whole note;
 * elsewhere content reads the body alone. Two tests change the document directly after loading, to
 * reach states that loading itself would have tidied. All tests share one page, and the last one
 * checks that a newly loaded note keeps nothing of its predecessor.
 */
import { expect, test } from 'vitest'
import { ALL_ELEMENTS, content, frame, load, openEditor, page, pause, savedNote, type } from './open-editor'

openEditor()

test('a note with every element is saved as it was loaded', async () => {
  // The empty head replaces load's default one, so the editor gets exactly the text that is
  // compared below.
  await load(ALL_ELEMENTS, '')
  expect(await savedNote()).toBe(ALL_ELEMENTS)
})

test.each([
  '<qnote-unknown alt="a" fooBar="1"><item/><item/><tr><td>b</td></tr><![CDATA[c < d]]><style name="e"/></qnote-unknown><p>f</p>',
  '<p>a <qnote-inline-unknown Kind="b">c <item Level="1"/><item/><td>d</td></qnote-inline-unknown> e</p>',
  '<qnote-layout type="new" vColor="a"><layout-part/><layout-part Level="1"><item/><item/><tr><td>b</td></tr></layout-part></qnote-layout><p>f</p>',
  '<p>a</p><qnote-unknown><b>without an end',
  '<qnote-image filename="a\uFEFFb.png" updatetime="" type="" rinfo=""></qnote-image>',
])('%s comes back letter for letter', async (unknown) => {
  await load(`<p>^</p>${unknown}`)
  // Makes the unknown part survive an edit elsewhere in the note, and not just loading and saving.
  await type('x')
  expect(await content()).toBe(`<p>x</p>${unknown}`)
})

test('the page repairs a note', async () => {
  expect(await page.evaluate(`repair('<qnote-title>t</qnote-title><qnote-config/><p><s>a</s></p>')`)).toBe(
    '<p><span style="text-decoration: line-through;">a</span></p>',
  )
})

// A font colour becomes a named vcolor where there is one, as #F03C46 becomes red, and otherwise
// an empty one. An underline tag wins over a "none" in its own style. A strong left open is closed
// with its line and opened again in the next. A line break is kept only where it is all that the
// line holds.
test.each([
  [
    'a font',
    '<p><font color="#F03C46" face="x">a</font><font color="#123456">b</font></p>',
    '<p><span vcolor="red">a</span><span vcolor="">b</span></p>',
  ],
  [
    'an underline',
    '<p><u style="color: red; text-decoration: none;">a</u></p>',
    '<p><span style="color: red; text-decoration: underline;">a</span></p>',
  ],
  ['a search mark', '<p>a<qnote-search>b</qnote-search></p>', '<p>ab</p>'],
  ['missing end tags', '<p>a<strong>b<p>c', '<p>a<strong>b</strong></p><p><strong>c</strong></p>'],
  [
    'foreign blocks',
    '<h1>a</h1><div><p>b</p>c</div><table><tr><td>d</td></tr></table>',
    '<p>a</p><p>b</p><p>c</p><p>d</p>',
  ],
  [
    'an embedded page',
    '<p>a<embed src="https://a.example/"><object data="https://a.example/">b</object>c</p>',
    '<p>ac</p>',
  ],
  ['empty lines', '<p></p><p><br></p><p>a<br></p>', '<p><br></p><p><br></p><p>a</p>'],
])('%s is saved in the form of a note', async (_name, loaded, saved) => {
  await load(loaded)
  expect(await content()).toBe(saved)
})

test.each([
  ['that shows behind a filler is kept', '<strong>\uFEFF</strong> a', '&nbsp;a'],
  ['that shows before a filler is kept', '<strong>a \uFEFF</strong>', '<strong>a&nbsp;</strong>'],
  ['that never shows is dropped', '<strong></strong> a<em>\uFEFF</em> <br>', 'a'],
  ['inside a format stays as it is', '<strong> a </strong>', '<strong> a </strong>'],
])('a blank at the edge of a line %s', async (_name, edited, saved) => {
  await load('<p>a</p>')
  // Writing into the line directly bypasses loading, so fillers (U+FEFF) and empty formats reach
  // the save step. There a blank that shows at the line's edge becomes a non-breaking one, as an
  // ordinary one would collapse once the filler is gone.
  await page.evaluate((html) => void (editor.getBody().lastElementChild!.innerHTML = html), edited)
  expect(await content()).toBe(`<p>${saved}</p>`)
})

test('active content neither runs nor is saved', async () => {
  // Sets a global on the topmost window, so that a run inside any nested frame is noticed by the
  // check at the end. The alt text uses a second name, because as plain attribute text it may be
  // saved and must merely not run.
  const attack = 'top.attacked=1'
  const active =
    `<script>${attack}</script><img src="x" onerror="${attack}"><a href=" javascript:${attack}">a</a>` +
    `<span onclick="${attack}" id="s">b</span><iframe srcdoc="<script>${attack}</script>"></iframe>` +
    `<svg><svg></svg></svg><img src="y" onerror="${attack}">`
  await load(
    `<p onmouseover="${attack}">${active}</p><qnote-todo><todo-item>${active}</todo-item></qnote-todo>` +
      `<qnote-unknown onclick="${attack}" alt="<img src=x onerror=top.alt=1>">${active}</qnote-unknown>` +
      `<p><qnote-inline-unknown><new-tag onclick="${attack}">${active}</new-tag></qnote-inline-unknown></p>` +
      `<p><qnote-share link="javascript:${attack}">c</qnote-share></p>`,
    `<qnote-title>t${active}</qnote-title><qnote-config></qnote-config>`,
  )
  // Gives failing images and the inner frame time to run their handlers before anything is
  // checked.
  await pause(100)
  expect(await savedNote()).not.toContain(attack)
  expect(await frame.evaluate('document.body.innerHTML')).not.toContain(attack)
  expect(await page.evaluate(() => 'attacked' in globalThis || 'alt' in globalThis)).toBe(false)
})

test('text that strays to the top level is saved as lines', async () => {
  await load('<p>a</p>')
  // Loose text and inline elements next to each other share one line, so "c" and "d" stay
  // together. Each block starts a new line, and the rule leaves none.
  await frame.evaluate(`document.body.insertAdjacentHTML('beforeend', '<h1>b</h1>c <i>d</i><div><p>e</p>f</div><hr>')`)
  expect(await content()).toBe('<p>a</p><p>b</p><p>c <em>d</em></p><p>e</p><p>f</p>')
})

test('a note takes nothing over from the one before', async () => {
  await load(
    '',
    '<qnote-title guid="a" qnotetype="100" orientation="1">A</qnote-title><qnote-config data-image-mode="1"/>',
  )
  // This head has no configuration, so the image mode saved below must be 0 and not the 1 of the
  // note before.
  await load('<p>b</p>', '<qnote-title guid="b">B</qnote-title>')
  expect(await savedNote()).toBe(
    '<qnote-title guid="b">B</qnote-title><qnote-config data-image-mode="0"></qnote-config><p>b</p>',
  )
})

import { beforeAll, expect, test } from 'vitest'
import { ALL_ELEMENTS, compose, load, openEditor, page, paste, press, run, savedNote, type } from './open-editor'

openEditor()
beforeAll(() => page.evaluate(() => probe.holdTimers()))

const passTime = (ms: number) => page.evaluate((ms) => probe.passTime(ms), ms)

const STEPS = 40
/** Longer than any plug-in holds its undo level back. */
const SETTLE_MS = 1000
/** Between two edits: some come before the timers of the edit before, some after. */
const GAPS_MS = [20, 120, SETTLE_MS]

const EDITS: Record<string, () => Promise<unknown>> = {
  type: () => type('x y'),
  compose: () => compose('你好'),
  ...Object.fromEntries(
    ['Enter', 'Backspace', 'Delete', 'Tab', 'Shift+ArrowLeft', 'Shift+ArrowDown'].map((key) => [key, () => press(key)]),
  ),
  ...Object.fromEntries(
    [
      ...['border', 'quote', 'background', 'clear'].map((kind) => ['InsertQnoteFont', kind] as const),
      ['InsertSymbol', 'angle'] as const,
      ['InsertDivider', 'xxoo'] as const,
      ['InsertLayout', 'symbol'] as const,
    ].map(([command, kind]) => [`${command} ${kind}`, () => run(command, kind)]),
  ),
  pasteText: () => paste({ text: 'one\ntwo <' }),
  pasteHtml: () => paste({ text: 'h', html: '<h1>h</h1><ul><li><b>i</b></li></ul>j' }),
  ...Object.fromEntries(
    [
      'Bold',
      'RemoveFormat',
      'qnotehilitecolor',
      'InsertTodoList',
      'InsertOrderedList',
      'InsertUnorderedList',
      'Indent',
      'InsertQnoteTable',
    ].map((command) => [command, () => run(command)]),
  ),
}

function seeded(seed: number) {
  return () => (seed = (seed * 48271) % 2147483647) / 2147483647
}

/** Puts the caret into the note's running text, that share of the way through. */
const moveCaret = (share: number) =>
  page.evaluate(`{
    const texts = []
    const walker = document.createTreeWalker(editor.getBody(), NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) if (!walker.currentNode.parentElement.closest('[contenteditable=false]')) texts.push(walker.currentNode)
    const text = texts[Math.floor(${share} * texts.length)]
    editor.getBody().focus()
    editor.selection.setCursorLocation(text, Math.round(${share} * 100) % 2 ? text.length : 0)
  }`)

/** Loading gives a decoration's text its weight, and its type's slant, again. Any other format must come back as it was. */
function withoutOwnLook(body: string) {
  const ownTags = /outer="(slash|angle)"/.test(body) ? /<\/?(strong|em|span)>/g : /<\/?(strong|span)>/g
  return body.replace(ownTags, '')
}

/** Loading makes one list of neighbours of the same kind and style. */
function withListsJoined(xml: string) {
  const open: string[] = []
  return xml.replace(
    /<\/(?:ol|ul|qnote-todo)>(<(?:ol|ul|qnote-todo)\b[^>]*>)?|<(?:ol|ul|qnote-todo)\b[^>]*>/g,
    (tags, next?: string) => {
      const closed = tags.startsWith('</') ? open.pop() : undefined
      const opened = closed ? next : tags
      if (opened) open.push(opened)
      return opened === closed ? '' : tags
    },
  )
}

const seeds = process.env.EDIT_SEEDS?.split(',').map(Number) ?? [1, 2, 3, 20, 31]

test.each(seeds)('random edits %i throw nothing, are saved as they load, and can be undone', async (seed) => {
  const random = seeded(seed * 7919)
  const done: string[] = []
  await passTime(SETTLE_MS)
  await load(ALL_ELEMENTS, '')
  await passTime(SETTLE_MS)
  for (let step = 0; step < STEPS; step++) {
    if (!step || random() < 0.4) await moveCaret(random())
    const names = Object.keys(EDITS)
    done.push(names[Math.floor(random() * names.length)]!)
    await EDITS[done.at(-1)!]!()
    await passTime(GAPS_MS[Math.floor(random() * GAPS_MS.length)]!)
  }
  await passTime(SETTLE_MS)
  const edited = await savedNote()
  expect(edited).not.toBe(ALL_ELEMENTS)

  await page.evaluate(() => {
    for (let left = 500; left && editor.undoManager.hasUndo(); left--) editor.undoManager.undo()
  })
  expect(await savedNote(), done.join()).toBe(ALL_ELEMENTS)

  await load(edited, '')
  // The line break in an empty line is invisible, and loading settles it.
  const meaning = (xml: string) =>
    xml
      .replace(/(?<=<(?:p|table-td)\b[^>]*>)<br>(?=<\/)/g, '')
      .replace(/<qnote-underline.*?<\/qnote-underline>/g, withoutOwnLook)
  const again = await savedNote()
  expect(meaning(again), done.join()).toBe(meaning(withListsJoined(edited)))
  await load(again, '')
  expect(await savedNote(), done.join()).toBe(again)
})

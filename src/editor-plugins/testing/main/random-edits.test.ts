/*
 * Makes random edits to the ALL_ELEMENTS note and checks after each that no text is left unsaved.
 * At the end it undoes everything, which must restore the first note, and then loads the edited
 * note twice to see that it keeps its meaning and settles. All choices of one run draw from a
 * single seeded generator, so a failing seed can be repeated. The page's timers are held, so time
 * moves for the plug-ins only through passTime.
 */
import type { KeyInput } from 'puppeteer-core'
import { beforeAll, expect, test } from 'vitest'
import {
  ALL_ELEMENTS,
  compose,
  load,
  messages,
  openEditor,
  page,
  paste,
  press,
  run,
  savedNote,
  type,
} from './open-editor'

openEditor()
// Must stay below openEditor, whose own hook opens the page.
beforeAll(() => page.evaluate(() => probe.holdTimers()))

const passTime = (ms: number) => page.evaluate((ms) => probe.passTime(ms), ms)

const STEPS = 40
/** Longer than any plug-in holds its undo level back. */
const SETTLE_MS = 1000
/** Between two edits: some come before the timers of the edit before, some after. */
const GAPS_MS = [20, 120, SETTLE_MS]

type Random = () => number
/**
 * The draw is below 1, so the index stays inside the list, which must not be empty.
 */
const oneOf = <T>(random: Random, list: readonly T[]) => list[Math.floor(random() * list.length)]!

const MODIFIERS = ['Control', 'Shift', 'Alt'] as const
/**
 * A plus sign can't be listed here, because press splits its chords at that character.
 */
const KEYS = [
  ...['Enter', 'Backspace', 'Delete', 'Tab', 'Escape', 'Space', 'Home', 'End', 'PageUp', 'PageDown', 'Insert', 'F2'],
  ...['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', ...'abcdeilnpruxyz', ...'1234567890-=['],
] as KeyInput[]

async function pressAny(random: Random) {
  // Modifiers come first, as press holds the keys down in this order. Each has a chance of 0.3, so
  // about a third of the chords (0.7 cubed) have none.
  const chord = [...MODIFIERS.filter(() => random() < 0.3), oneOf(random, KEYS)].join('+')
  await press(chord)
  return chord
}

/** Other programs' HTML, with "§" for a word that occurs nowhere else. */
const FOREIGN = [
  '<h1>§</h1><ul><li><b>§</b></li></ul>§',
  '§<br>§',
  '<div>§<p>§</p>§</div><span>§</span>',
  '<ul>§<li>§<ul><li>§</li></ul></li></ul>',
  '<ol><li><p>§</p><p>§</p></li></ol><pre>§\n§</pre>',
  '<table><caption>§</caption><tr><th>§</th><td>§<br>§</td></tr></table>',
  '<article><blockquote>§</blockquote><dl><dt>§</dt><dd>§</dd></dl></article>',
  '<b>§<br>§</b><i><u>§</u></i><a href="https://example.com">§</a>',
  '<section><unknown-tag>§</unknown-tag><label>§</label></section>',
]

async function pasteForeign(random: Random) {
  const words: string[] = []
  // Runs once for each sign, so every place gets its own word and the list is complete before the
  // paste.
  const html = oneOf(random, FOREIGN).replaceAll('§', () => {
    words.push(`w${Math.floor(random() * 1e9).toString(36)}`)
    return words.at(-1)!
  })
  const told = (await messages()).length
  await paste({ text: words.join('\n'), html })
  const note = await savedNote()
  const lost = words.filter((word) => !note.includes(word))
  // Words may be missing only if the editor showed a message during this paste.
  if ((await messages()).length === told) expect(lost, html).toEqual([])
  return html
}

/** Anywhere on the page: across texts, from a block to another place, or on a button. */
async function drag(random: Random) {
  const point = () => [60 + random() * 850, 180 + random() * 550] as const
  const way = [point(), point()] as const
  await page.mouse.move(...way[0])
  await page.mouse.down()
  await page.mouse.move(...way[1], { steps: 3 })
  await page.mouse.up()
  return `drag ${way.flat().map(Math.round).join()}`
}

/**
 * Each entry is equally likely, so the numbered copies are weights: "any key" has 4 of the 32
 * entries. Adding or moving an entry changes what every seed does.
 */
const EDITS: Record<string, (random: Random) => Promise<unknown>> = {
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
  ...Object.fromEntries([1, 2, 3, 4].map((share) => [`any key ${share}`, pressAny])),
  ...Object.fromEntries([1, 2].map((share) => [`paste ${share}`, pasteForeign])),
  ...Object.fromEntries([1, 2].map((share) => [`drag ${share}`, drag])),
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

function seeded(seed: number): Random {
  // The product stays far below 2 to the 53rd, so it is exact. A state of 0 would stay 0 for good,
  // so the seed must not be 0.
  return () => (seed = (seed * 48271) % 2147483647) / 2147483647
}

/** Unlike `load` it takes no character for a sign. */
const open = (xml: string) => page.evaluate((xml) => probe.open(xml), xml)

/** Puts the caret into the note's running text, that share of the way through. */
const moveCaret = (share: number) =>
  page.evaluate(`{
    const texts = []
    const walker = document.createTreeWalker(editor.getBody(), NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) if (!walker.currentNode.parentElement.closest('[contenteditable=false]')) texts.push(walker.currentNode)
    const text = texts[Math.floor(${share} * texts.length)]
    editor.getBody().focus()
    if (text) editor.selection.setCursorLocation(text, Math.round(${share} * 100) % 2 ? text.length : 0)
  }`)

/** Loading gives a decoration's text its weight, and its type's slant, again. Any other format must come back as it was. */
function withoutOwnLook(body: string) {
  // Opening tags with attributes don't match, so a span's style is still compared. Slanted text is
  // ignored only for the types slash and angle.
  const ownTags = /outer="(slash|angle)"/.test(body) ? /<\/?(strong|em|span)>/g : /<\/?(strong|span)>/g
  return body.replace(ownTags, '')
}

/** Loading makes one list of neighbours of the same kind and style. */
function withListsJoined(xml: string) {
  const open: string[] = []
  return xml.replace(
    /<\/(?:ol|ul|qnote-todo)>(<(?:ol|ul|qnote-todo)\b[^>]*>)?|<(?:ol|ul|qnote-todo)\b[^>]*>/g,
    (tags, next?: string) => {
      // The stack holds the opening tag of each list still open. If a list ends and the next tag
      // opens one with exactly the same text, both tags go and the lists become one; a differing
      // attribute keeps them apart.
      const closed = tags.startsWith('</') ? open.pop() : undefined
      const opened = closed ? next : tags
      if (opened) open.push(opened)
      return opened === closed ? '' : tags
    },
  )
}

/**
 * EDIT_SEEDS set to "4,5" runs those two seeds instead.
 */
const seeds = process.env.EDIT_SEEDS?.split(',').map(Number) ?? [1, 2, 3, 20, 31]

test.each(seeds)('random edits %i throw nothing, are saved as they show and load, and can be undone', async (seed) => {
  // Small seeds alone would all start near 0, seed 1 with 0.00002 and seed 31 with 0.0007.
  // Multiplied, seed 1 starts with 0.178.
  const random = seeded(seed * 7919)
  const done: unknown[] = []
  // Lets timers left from the seed before run out, so that they can't touch the new note.
  await passTime(SETTLE_MS)
  await load(ALL_ELEMENTS, '')
  await passTime(SETTLE_MS)
  for (let step = 0; step < STEPS; step++) {
    // The first step draws no chance, only the caret's place. For seed 1 that is 0.178, rounded to
    // 18 of 100, which is even and so means the start of a text.
    if (!step || random() < 0.4) await moveCaret(random())
    const [name, edit] = oneOf(random, Object.entries(EDITS))
    done.push(name)
    done.push(await edit(random))
    await passTime(oneOf(random, GAPS_MS))
    expect(await page.evaluate(() => probe.unsavedText()), done.filter(Boolean).join()).toBe('')
  }
  // The last edit's undo level may still be held back.
  await passTime(SETTLE_MS)
  const edited = await savedNote()
  // Edits without effect would make the checks below pass for nothing.
  expect(edited).not.toBe(ALL_ELEMENTS)

  await page.evaluate(() => {
    // The limit ends the loop even if undoing never runs out.
    for (let left = 500; left && editor.undoManager.hasUndo(); left--) editor.undoManager.undo()
  })
  expect(await savedNote(), done.join()).toBe(ALL_ELEMENTS)

  await open(edited)
  // The line break in an empty line is invisible, and loading settles it.
  const meaning = (xml: string) =>
    xml
      .replace(/(?<=<(?:p|table-td)\b[^>]*>)<br>(?=<\/)/g, '')
      .replace(/<qnote-underline.*?<\/qnote-underline>/g, withoutOwnLook)
  const again = await savedNote()
  // The first load may still join lists and settle looks, so only the meaning is compared. The
  // second must change nothing, hence the exact comparison below.
  expect(meaning(again), done.join()).toBe(meaning(withListsJoined(edited)))
  await open(again)
  expect(await savedNote(), done.join()).toBe(again)
})

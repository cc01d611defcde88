/** A note of 10,000 words in the editor with all its plug-ins, beside the bare engine. */
import type { Browser } from 'puppeteer-core'
import { serveEditor } from '../../src/editor-plugins/testing/main/serve-editor.ts'
import { inTurns, medianOf } from '../bench-rounds.ts'
import type { BenchRow } from './database.ts'

const ROUNDS = 5
const KEYS = 40
const OPENINGS = 15
const SLOWEST_SHARE = 1.5
/**
 * 30 + 9 + 10 = 49 characters. 203 lines make 9,947, and the 40 typed keys bring them to 9,987,
 * still within 10,000.
 */
const LINE = `<p>${'字'.repeat(30)}<strong>${'词'.repeat(9)}</strong>${'句'.repeat(10)}</p>`
/** Leaves room for the keys. */
const NOTE = LINE.repeat(203)
/** The same words in 200 decorations, every fifth of them a highlight. */
const DECORATED_NOTE =
  LINE.repeat(3) + (['border', 'slash', 'angle', 'quote'].map(decoratedLine).join('') + highlightedLine()).repeat(40)
const SLOWEST_DECORATED_SHARE = 2

/**
 * The strong part stays in place: $& puts the matched text back inside the underline, between a
 * marker for its start and one for its end.
 */
function decoratedLine(type: string) {
  const marker = (position: number) => `<qnote-font type="${type}" vcolor="red" position="${position}"></qnote-font>`
  return LINE.replace(
    /<strong>.*<\/strong>/,
    `${marker(0)}<qnote-underline scolor="red" vcolor="red" outer="${type}" height="2">$&</qnote-underline>${marker(1)}`,
  )
}

function highlightedLine() {
  return LINE.replace(/<strong>.*<\/strong>/, '<qnote-mark vcolor="yellow">$&</qnote-mark>')
}

/** From each key to the end of the frame that shows it. */
const WATCH_KEYS = `{
  globalThis.keyTimes = []
  editor.getWin().addEventListener('keydown', () => {
    const start = performance.now()
    requestAnimationFrame(() => setTimeout(() => keyTimes.push(performance.now() - start)))
  }, true)
}`

/**
 * Each call uses a fresh page, opens the note repeatedly and then types into the last opening. The
 * bare page gets the plain NOTE whatever note is passed.
 */
async function measure(browser: Browser, address: string, isBare: boolean, note = NOTE) {
  const page = await browser.newPage()
  await page.goto(isBare ? `${address}bare.html` : address)
  await page.waitForFunction(isBare ? 'globalThis.editor' : 'globalThis.probe')
  const open = isBare
    ? `editor.resetContent(${JSON.stringify(NOTE)})`
    : `probe.open(${JSON.stringify(`<qnote-title>T</qnote-title><qnote-config></qnote-config>${note}`)})`
  const openings: number[] = []
  while (openings.length < OPENINGS) {
    // The clock runs inside the page, so the round trip to the browser is not counted. The timeout
    // set in the animation frame fires after that frame's work, which brings layout and paint into
    // the time.
    const timed = `new Promise((done) => {
      const start = performance.now()
      ${open}
      requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
    })`
    openings.push((await page.evaluate(timed)) as number)
  }
  // Index 3 is the fourth paragraph: in DECORATED_NOTE the first decorated one, after three plain
  // lines. Offset 1 counts child nodes, so the cursor stands behind the leading text. The key
  // listener comes last, once the cursor is set.
  await page.evaluate(
    `editor.focus(); editor.selection.setCursorLocation(editor.dom.select('body > p')[3], 1); ${WATCH_KEYS}`,
  )
  // The delay gives a key's frame time to finish before the next key, so that keys don't queue up
  // and lengthen each other's times.
  await page.keyboard.type('x'.repeat(KEYS), { delay: 70 })
  const keys = (await page.evaluate('keyTimes')) as number[]
  await page.close()
  return { opening: medianOf(openings), key: medianOf(keys) }
}

/**
 * A median of the rounds' medians, so that one slow round does not move the result.
 */
const typical = (rounds: { opening: number; key: number }[]) => ({
  opening: medianOf(rounds.map(({ opening }) => opening)),
  key: medianOf(rounds.map(({ key }) => key)),
})

export async function benchEditor(): Promise<BenchRow[]> {
  const { browser, address, close } = await serveEditor()
  const rounds = await inTurns(ROUNDS, {
    bare: () => measure(browser, address, true),
    ours: () => measure(browser, address, false),
    decorated: () => measure(browser, address, false, DECORATED_NOTE),
  })
  await close()
  const [bare, ours, decorated] = [typical(rounds.bare), typical(rounds.ours), typical(rounds.decorated)]
  // The bare rows have no target of their own but set the others: a bare key of 8 ms allows 12 ms
  // for the editor and 16 ms with decorations.
  return [
    { name: 'Bare engine, 10,000 words: key to paint (ms)', value: bare.key, target: Number.NaN },
    { name: 'Editor, 10,000 words: key to paint (ms)', value: ours.key, target: bare.key * SLOWEST_SHARE },
    {
      name: 'Editor, 10,000 words, 200 decorations: key to paint (ms)',
      value: decorated.key,
      target: bare.key * SLOWEST_DECORATED_SHARE,
    },
    { name: 'Bare engine, 10,000 words: opening (ms)', value: bare.opening, target: Number.NaN },
    { name: 'Editor, 10,000 words: opening (ms)', value: ours.opening, target: bare.opening * SLOWEST_SHARE },
  ]
}

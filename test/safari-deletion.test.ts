/** Deletion keys in Safari's engine, which deletes across the fields of a note, and fires other events than the rest. */
import { expect, onTestFinished, test } from 'vitest'
import { HEAD } from '../src/editor-plugins/testing/main/open-editor'
import { serveEditor } from '../src/editor-plugins/testing/main/serve-editor'
import { hasWebKit, startWebKit } from './webkit'

const SYMBOL = '<qnote-symbol type="dot" size="1" vcolor="red"></qnote-symbol>'
const table = (cell: string) =>
  `<p>above</p><qnote-table filename="T"><table-tr><table-td>${cell}</table-td></table-tr></qnote-table><p>below</p>`

test('a deletion key reaches into no other field', async ({ skip }) => {
  skip(!hasWebKit(), 'WebKitGTK is not installed')
  const served = await serveEditor()
  onTestFinished(served.close)
  const browser = await startWebKit()
  await browser.open(served.address)
  // The address may be open before the page's script has set up `probe`, which the loop below
  // needs.
  await expect.poll(() => browser.evaluate(`'probe' in globalThis`)).toBe(true)

  // Each row has a note with `^` at the cursor, the keys to press, and the note expected after a
  // final `x`. In the second row two deletions at the start of a cell must change nothing, so `x`
  // lands just before the symbol.
  for (const [note, keys, left] of [
    ['<ul><li>^</li></ul>', ['Control+a', 'Backspace', 'Backspace'], '<ul><li>x</li></ul>'],
    [table(`^${SYMBOL}`), ['Control+Backspace', 'Control+Backspace'], table(`x${SYMBOL}`)],
    [table(`${SYMBOL}^`), ['Control+Delete'], table(`${SYMBOL}x`)],
  ] as const) {
    await browser.evaluate(`probe.load(${JSON.stringify(HEAD + note)})`)
    for (const key of [...keys, 'x']) {
      await browser.press(key)
      // Lets the page's own timers run.
      await browser.evaluate('new Promise((done) => setTimeout(done, 20))')
    }
    // Compares the whole note, so a loss in the paragraphs around the table shows as well.
    expect(await browser.evaluate('probe.read()')).toBe(HEAD + left)
  }
})

/*
 * Drives the editor with real keys, mouse buttons, wheel turns and drag events, and compares the
 * saved note, the selection, the clipboard and the recorded events with expected values. The tests
 * share one page, so each begins with load, which sets the text and the caret or selection. Events
 * that the editor sends out are read back with heard, which is why two more are named when the
 * editor is opened. The drag tests first tell the editor which tool is under way and then send the
 * browser's drag events over chosen elements.
 */
import { describe, expect, test } from 'vitest'
import {
  clipboardText,
  content,
  fire,
  frame,
  heard,
  load,
  openEditor,
  page,
  pause,
  press,
  run,
  type,
} from './open-editor'
import { centreOf, clickOn, settle, shortContent, undoesTo } from './styles'

openEditor({ events: ['PageZoomChange', 'CancelDeviceAction'] })

/**
 * Gives only the parameters of the tasks with this name, so an exact list also proves that nothing
 * was reported twice.
 */
const reports = async (name: string) =>
  (await heard('sendTask')).filter((task) => task.name === name).map(({ params }) => params)

describe('shortcuts', () => {
  test.each([
    ['Control+b', '7', '<p><strong>a</strong></p>'],
    ['Control+Shift+E', '10', '<p><span style="text-decoration: line-through;">a</span></p>'],
    ['Control+r', '17', '<p style="text-align: right;">a</p>'],
    ['Control+x', '2', '<p><br></p>'],
  ])('%s acts and is reported', async (keys, type, after) => {
    await load('<p>[a]</p>')
    await press(keys)
    expect(await content()).toBe(after)
    expect(await reports('SHORTCUT_FINISH')).toEqual([{ type }])
  })

  test('Shift+Delete cuts, also in a list', async () => {
    await load('<ul><li>a[b]c</li></ul>')
    await press('Shift+Delete')
    expect(await content()).toBe('<ul><li>ac</li></ul>')
    // Polled, because the clipboard may be filled only after the key press has returned.
    await expect.poll(clipboardText).toContain('b')
    expect(await reports('SHORTCUT_FINISH')).toEqual([{ type: '2' }])
  })

  test.each([
    ['Control+x', '<p>a^</p>'],
    [
      'Control+b',
      '<qnote-layout type="border" vcolor="red"><layout-title>[a]</layout-title><layout-desc></layout-desc></qnote-layout>',
    ],
  ])('%s changes nothing in %s', async (keys, note) => {
    await load(note)
    await press(keys)
    // The signs for caret and selection are not part of the note: "a^" in the first row has to
    // come back as "a".
    expect(await content()).toBe(note.replace(/[[\]^]/g, ''))
  })
})

test('a right-click on the selection keeps it, also on a link and beside the text', async () => {
  await load('<p>^see <a href="https://example.org/">this</a></p><p>end</p><qnote-divider></qnote-divider>')
  const selected = () => frame.evaluate('getSelection().toString().trim()')
  await press('Control+a')
  const all = await selected()
  // Without this, the comparisons below would also hold if Control+a had selected nothing.
  expect(all).toMatch(/^see this\s+end$/)
  await frame.click('a', { button: 'right' })
  expect(await selected()).toBe(all)
  await press('Escape')
  await page.mouse.click(300, 500, { button: 'right' })
  expect(await selected()).toBe(all)
})

test('keys and wheel zoom between 1 and 2.5, and a new note starts at 1', async () => {
  await load('<p>^a</p>')
  // Control+- at 1 gives no event. Of the seven Control+= six step from 1.25 to 2.5 and the last
  // gives none. The wheel counts only while Control is down, and then steps back to 2.25.
  await press('Control+-', ...Array<string>(7).fill('Control+='))
  await page.mouse.move(300, 300)
  await page.mouse.wheel({ deltaY: 120 })
  // Lets the plain wheel turn be handled before Control goes down.
  await pause(200)
  await page.keyboard.down('Control')
  await page.mouse.wheel({ deltaY: 120 })
  await page.keyboard.up('Control')
  await expect
    .poll(async () => (await heard('PageZoomChange')).map(({ zoom }) => zoom))
    .toEqual([1.25, 1.5, 1.75, 2, 2.25, 2.5, 2.25])
  // The zoom is 2.25 at this point, so the 1 below comes from loading.
  await load('<p>a</p>')
  expect(await frame.evaluate('document.documentElement.style.zoom')).toBe('1')
})

test('the right-click menu cuts and pastes', async () => {
  async function pick(text: string) {
    // A disabled item doesn't match, so picking one fails by timeout instead of clicking without
    // effect.
    const item = await page.waitForSelector(`.tox-collection__item[aria-disabled="false"] ::-p-text(${text})`)
    await item!.click()
  }
  await load('<p><em>[some words]</em></p><p><u>end</u></p>')
  await clickOn('em', 'right')
  await pick('剪切')
  await expect.poll(clipboardText).toContain('some words')
  expect(await shortContent()).not.toContain('some')
  await clickOn('body > p:last-of-type', 'right')
  // With only a caret, copying is disabled while pasting is still offered.
  await page.waitForSelector('.tox-collection__item[aria-disabled="true"] ::-p-text(复制)')
  await pick('粘贴')
  await expect.poll(shortContent).toContain('endsome words')
  // Cutting reports 3 and pasting 4, in the order of the picks.
  expect(await reports('CONTEXTMENU_CLICK')).toEqual([3, 4].map((btn_name) => ({ type: 4, btn_name })))
})

test('the bubble stands below the caret, is never saved, and hands its parameter back', async () => {
  await load('<p>a^</p>')
  await fire('ShowBubble', { params: { info: '<b>拍照', param: { id: 3 } } })
  await settle()
  const [line, bubble] = [await centreOf('body > p'), await centreOf('.plugin-bubble')]
  expect(bubble.y - line.y).toBeGreaterThan(225 / 2)
  await clickOn('.plugin-bubble__btn')
  expect(await heard('CancelDeviceAction')).toEqual([{ param: { id: 3 } }])
  // Read before HideBubble is fired, so the bubble's absence here is not due to its removal.
  expect(await content()).toBe('<p>a</p>')
  await fire('HideBubble')
  expect(await frame.$('.plugin-bubble')).toBeNull()
})

describe('a dragged tool', () => {
  const NOTE = '<p>one</p><ul><li>two</li></ul><p>three</p>'

  /** Moves the tool over the elements, with the browser's own drag events. */
  async function drag(cmd: string, type: string, way: string[], end: 'drop' | 'dragCancel' = 'drop') {
    const session = await page.createCDPSession()
    const data = { items: [{ mimeType: 'text/plain', data: 'tool' }], dragOperationsMask: 1 }
    // Must precede the drag events: their data says only "tool", so the command and its type are
    // known from here alone.
    await run('dragStartInfo', { cmd, type, from: 'sub' })
    let place = await centreOf(way[0]!)
    await session.send('Input.dispatchDragEvent', { type: 'dragEnter', data, ...place })
    for (const selector of way) {
      // Measured anew for each element, since the page may have shifted during the drag.
      place = await centreOf(selector)
      // The first event over another element only enters it.
      for (const _each of [1, 2]) await session.send('Input.dispatchDragEvent', { type: 'dragOver', data, ...place })
      await pause(60)
    }
    await session.send('Input.dispatchDragEvent', { type: end, data, ...place })
    // Fired after a drop and after a cancelled drag alike.
    await fire('qnoteDragEnd')
    await session.detach()
  }

  test.each([
    ['InsertQnoteFont', 'quote', '3', '<p>one</p><ul><li>two</li></ul><p>({three})</p>'],
    ['qnotehilitecolor', '', '11', '<p>one</p><ul><li>two</li></ul><p>*three*</p>'],
    ['bold', '', '6', '<p>one</p><ul><li>two</li></ul><p>three</p>'],
    ['InsertSymbol', 'dot', '1', '<p>one</p><ul><li>two</li></ul><p>three§</p>'],
    ['InsertDivider', 'line', '4', '<p>one</p><ul><li>two</li></ul><p>three</p>—'],
  ])('%s acts only where it is dropped, as one undo step', async (cmd, type, code, after) => {
    await load(NOTE)
    await drag(cmd, type, ['body > p', 'li', 'ul + p'])
    await settle()
    expect(await shortContent()).toBe(after)
    // An empty type leaves the hyphen at the end, as in "bold-".
    expect(await reports('SUBTOOL_DRAG_FINISH')).toEqual([{ type: code, btn_name: `${cmd}-${type}` }])
    await undoesTo(NOTE)
  })

  test.each([
    ['InsertQnoteFont', 'border', ['body > p', 'li', 'h1'], 'drop'],
    ['italic', '', ['body > p', 'li'], 'dragCancel'],
  ] as const)('%s leaves text and caret as they were when it is dropped on no line', async (cmd, value, way, end) => {
    // The caret gets an empty line of its own, away from the dragged path, so the "x" typed later
    // shows whether it stayed there.
    await load(`${NOTE}<p>^</p>`)
    await drag(cmd, value, [...way], end)
    await settle()
    // Has to be checked before typing, which makes an undo level itself.
    expect(await page.evaluate(() => editor.undoManager.hasUndo())).toBe(false)
    await type('x')
    expect(await content()).toBe(`${NOTE}<p>x</p>`)
  })
})

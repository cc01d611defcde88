/*
 * Drives layout blocks through insertion, typing, the popover, the clipboard and picture framing,
 * and compares the stored markup after each step. Small helpers build that markup as strings, so
 * what is loaded and what is expected come from the same source. A fake FileManager in the page
 * answers for stored pictures, uploads and copies; tests steer it through the globals isOtherNote
 * and finishCopy. Many steps wait for the popover, the clipboard or the cropper before the next
 * one, and that order has to stay.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { clipboardText, content, frame, load, messages, openEditor, page, pause, press, run, type } from './open-editor'
import { centreOf, choose, clickOn, settle, undoesTo } from './styles'

/**
 * Twice as wide as high; the canvases in the tests below, 800 by 400 and 632 by 316, keep this
 * shape.
 */
const PICTURE = await sharp({ create: { width: 1000, height: 500, channels: 3, background: 'teal' } })
  .png()
  .toBuffer()
const folder = await mkdtemp(join(tmpdir(), 'layout-'))
afterAll(() => rm(folder, { recursive: true }))

/** Knows the picture "old" until `isOtherNote` is set, and stores every file but "refused.png". */
const FILE_MANAGER = `globalThis.FileManager = {
  IS_PC: true,
  getResourceMap: () => (globalThis.isOtherNote ? {} : { old: { metaId: 'old' } }),
  getPeviewUrl: async () => ({ origin: 'data:image/png;base64,${PICTURE.toString('base64')}', thumb: '' }),
  CopyFile: class {
    constructor({ metaInfos: [{ metaId }], onFinish }) {
      this.start = () => (globalThis.finishCopy = (status) => onFinish({ status, metaId: 'copy of ' + metaId, domain: 'd' }))
    }
  },
  FileUpload: class {
    constructor({ files: [file], onFinish }) {
      this.start = async () => onFinish({ status: file.name === 'refused.png' ? 'fail' : 'success', metaId: 'new', domain: 'd' })
    }
  },
}`

// The script runs before any script of the page, so the fake is there when the editor starts. Its
// uploads finish by themselves, but a copy waits until a test calls finishCopy, which lets the
// state in between be looked at.
openEditor({ options: { qnote_word_limit_count: 60 }, prepare: (page) => page.evaluateOnNewDocument(FILE_MANAGER) })

/**
 * Expected markup is compared as a whole string, so the order of the attributes here has to be the
 * order in which the editor stores them.
 */
const layout = (kind: string, parts: string, color = 'red') =>
  `<qnote-layout type="${kind}" vcolor="${color}">${parts}</qnote-layout>`
const part = (name: string, text = '') => `<layout-${name}>${text}</layout-${name}>`
const cards = (...texts: string[]) => part('title', 't') + texts.map((text) => part('paragraph', text)).join('')

/**
 * The click on the title comes first because it puts the caret into the layout whose edit button
 * is clicked next.
 */
async function openPopover() {
  await clickOn('.plugin-layout [data-qnote-key="title"]')
  await clickOn('.plugin-layout-edit')
}

async function count(direction: 'minus' | 'plus') {
  await choose(`.plugin-popover-count-${direction}`)
  await settle()
}

test.each([
  ['image', /^<layout-title><\/layout-title><layout-desc><\/layout-desc><layout-image cropper=""><\/layout-image>$/],
  ['border', /^<layout-title>x<\/layout-title><layout-desc><\/layout-desc>$/],
  ['quote', /^<layout-title>x<\/layout-title><layout-date date="(\w{3}, \d{4})">\1<\/layout-date><layout-paragraph1>/],
  ['waterfall', /^<layout-title>x<\/layout-title>(<layout-paragraph><\/layout-paragraph>){5}$/],
  [
    'symbol',
    /^<layout-title>x<\/layout-title><layout-date>\d{4}<\/layout-date>(<layout-paragraph><\/layout-paragraph>){2}$/,
  ],
])('a new %s layout is one undo step, and takes the caret', async (kind, parts) => {
  // The note is loaded twice: the first round ends with the layout undone, so the second inserts
  // it afresh to see where a typed "x" lands. An image layout keeps an empty title, since the
  // caret does not go there.
  await load('<p>a^</p>')
  await run('InsertLayout', kind)
  await undoesTo('<p>a</p>')
  await load('<p>a^</p>')
  await run('InsertLayout', kind)
  await settle()
  await type('x')
  expect(/<qnote-layout.*?>(.*)<\/qnote-layout>/.exec(await content())![1]).toMatch(parts)
})

test('Delete in an emptied date leaves its line and the next text', async () => {
  // The loaded quote has no first paragraph, yet the check expects one behind the date: the
  // missing part is added on loading.
  await load(layout('quote', '<layout-title>t</layout-title><layout-date date="May, 2024">May, 2024</layout-date>'))
  await clickOn('[data-qnote-key="date"]')
  // The first Delete empties the date; the other two have nothing left to remove and must not pull
  // the following paragraph up into its line.
  await press('Control+a', 'Delete', 'Delete', 'Delete')
  await type('x')
  expect(await content()).toContain('>x</layout-date><layout-paragraph1>')
})

test('at the word limit only a layout without text is inserted', async () => {
  // Sixty letters use up the whole limit. A symbol layout brings the digits of its date along and
  // is refused, while a border layout starts empty and fits.
  await load(`<p>${'a'.repeat(60)}^</p>`)
  await run('InsertLayout', 'symbol')
  expect(await messages()).toEqual(['字数超过上限'])
  await run('InsertLayout', 'border')
  expect((await content()).match(/type="\w+"/g)).toEqual(['type="border"'])
})

test('a part that is emptied shows its placeholder again, and Backspace stays in it', async () => {
  await load(layout('border', part('title', 'a^') + part('desc', 'b')))
  await settle()
  await press('Backspace')
  // Held this long, the key is released when no update of the marks is waiting.
  await page.keyboard.press('Backspace', { delay: 100 })
  // The empty title is polled for because the marks are updated some time after the key.
  await expect.poll(() => frame.$('.plugin-layout [data-qnote-key="title"]:empty')).not.toBeNull()
  await type('c')
  expect(await content()).toBe(layout('border', part('title', 'c') + part('desc', 'b')))
})

test('a date takes no list and no table', async () => {
  const dated = (date: string) => layout('symbol', part('title', 't') + part('date', date) + part('paragraph', 'a'))
  // The caret is inside the date, so both commands aim at it, and the markup must come out
  // unchanged.
  await load(dated('03^21'))
  await run('InsertOrderedList')
  await run('InsertQnoteTable')
  expect(await content()).toBe(dated('0321'))
})

test('the counter takes a card away and gives it back; the cards never overlap', async () => {
  await load(layout('waterfall', cards('a', 'long<br>long<br>long<br>long', 'c')))
  await settle()
  await openPopover()
  // Two cards are the least: the first click goes from three to two, the second changes nothing.
  // Of the two clicks on "plus", the first brings "c" back with its text and the second adds an
  // empty card.
  await count('minus')
  await count('minus')
  expect(await content()).toBe(layout('waterfall', cards('a', 'long<br>long<br>long<br>long')))
  await count('plus')
  await count('plus')
  await choose('[data-color="green"]')
  expect(await content()).toBe(layout('waterfall', cards('a', 'long<br>long<br>long<br>long', 'c', ''), 'green'))
  const boxes = (await frame.evaluate(
    `[...document.querySelectorAll('body > .plugin-layout .plugin-layout-waterfall-item')].map((item) => item.getBoundingClientRect().toJSON())`,
  )) as Record<'left' | 'right' | 'top' | 'bottom', number>[]
  // Two cards overlap only if they intersect both across and down. The comparisons are strict, so
  // cards whose edges merely touch pass.
  const overlaps = boxes.filter((a) =>
    boxes.some((b) => a !== b && a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom),
  )
  expect(overlaps).toEqual([])
  await run('Undo')
  expect(await content()).toContain('vcolor="red"')
})

test('the popover cuts a layout, and a paste brings it back whole', async () => {
  const block = layout(
    'symbol',
    part('title', 'a&lt;b') + part('date', '0321') + part('paragraph', '<strong>item</strong>'),
    'blue',
  )
  await load(`<p>a</p>${block}<p>b</p>`)
  await settle()
  await openPopover()
  await choose('[data-command="cut"]')
  expect(await content()).toBe('<p>a</p><p>b</p>')
  // The clipboard is written asynchronously; pasting before it holds the layout would insert
  // whatever was there earlier.
  await expect.poll(clipboardText).toContain('item')
  await press('Control+v')
  expect(await content()).toContain(block)
})

/**
 * The position and size of the picture travel as URI-encoded JSON in the cropper attribute, which
 * storedCanvas decodes again.
 */
const framed = (guid: string, canvas: object) =>
  layout(
    'image',
    `${part('title', 't') + part('desc')}<layout-image guid="${guid}" filename="a.png" cropper="${encodeURIComponent(JSON.stringify(canvas))}"></layout-image>`,
  )
const storedCanvas = async () =>
  JSON.parse(decodeURIComponent(/cropper="(.*?)"/.exec(await content())![1]!)) as Record<string, number>
const cropperIsReady = () => frame.waitForSelector('.image-editor-progress .finish')

test('a picture is moved and zoomed in its slot, and stored so on "done"', async () => {
  const start = framed('old', { left: -100, top: -20, width: 800, height: 400 })
  await load(start)
  await cropperIsReady()
  await clickOn('.image-editor-mask', 'left', 2)
  const { x, y } = await centreOf('.image-editor')
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Dragging 40 pixels to the right takes left from -100 to -60. The stored note must stay as it
  // was until "finish" is clicked.
  await page.mouse.move(x + 40, y, { steps: 4 })
  await page.mouse.up()
  expect(await content()).toBe(start)
  await clickOn('.finish')
  expect(await storedCanvas()).toMatchObject({ left: -60, top: -20, width: 800 })
  await undoesTo(start)

  await cropperIsReady()
  await clickOn('.image-editor-mask', 'left', 2)
  await clickOn('.bar')
  await clickOn('.finish')
  // The slider stood at 21, the per cent by which the picture was higher than its slot.
  expect((await storedCanvas()).width).toBeCloseTo(800 * 1.29, -1)
})

test('a new picture covers its slot; one that fails leaves the old one', async () => {
  async function pick(name: string) {
    await writeFile(join(folder, name), PICTURE)
    await clickOn('.plugin-layout [data-qnote-key="title"]')
    // The wait for the chooser has to begin before the click that opens it, or the chooser could
    // appear unnoticed.
    const [chooser] = await Promise.all([page.waitForFileChooser(), clickOn('.image-editor-add')])
    await chooser.accept([join(folder, name)])
  }
  const start = framed('old', { left: 0, top: 0, width: 632, height: 316 })
  await load(start)
  await cropperIsReady()
  await pick('refused.png')
  await expect.poll(messages).toEqual(['图片添加失败'])
  expect(await content()).toBe(start)
  expect(await frame.$('.cropper-container')).not.toBeNull()

  await pick('new.png')
  await frame.waitForSelector('.image-editor-container.active .cropper-container')
  // The backreference demands that the guid inside the file name is the one in the attribute.
  const [, guid, name] = /guid="(\w+)" filename="(IMG_\d+_\d+_guid\(\1\)\.png)"/.exec(await content())!
  // At a height of 316 the picture is 632 wide, and left -150 moves 150 pixels of it out of the
  // slot on that side.
  expect(await storedCanvas()).toEqual({ left: -150, top: 0, width: 632, height: 316 })
  expect(await page.evaluate('editor.metaSourceMap')).toMatchObject({ [guid!]: { metaId: 'new' }, [name!]: guid })
  await pause(100)
  await undoesTo(start)
})

test('a layout that is pasted into another note brings a copy of its picture', async ({ onTestFinished }) => {
  // The page is shared by the tests, so the flag must be put back even if this one fails;
  // otherwise the picture "old" would stay unknown.
  onTestFinished(() => page.evaluate('isOtherNote = false').then(() => undefined))
  await load(framed('old', { left: 0, top: 0, width: 632, height: 316 }))
  await cropperIsReady()
  // An emptied clipboard keeps the poll below from being satisfied by text that an earlier test
  // left.
  await page.evaluate(`navigator.clipboard.writeText('')`)
  await openPopover()
  await choose('[data-command="copy"]')
  await expect.poll(clipboardText).toContain('t')

  await page.evaluate('isOtherNote = true')
  await load('<p>a^</p>')
  await press('Control+v')
  // While the copy is pending the slot is stored without a guid; finishCopy then fills in the
  // guid, file name and canvas. A copy that fails leaves the layout with its empty slot.
  await expect.poll(content).toContain('<layout-image cropper="">')
  await page.evaluate(`finishCopy('success')`)
  await cropperIsReady()
  const [, guid, name] = /<layout-image guid="(\w+)" filename="([^"]+)" cropper="[^"]+">/.exec(await content())!
  expect(await page.evaluate('editor.metaSourceMap')).toMatchObject({
    [guid!]: { metaId: 'copy of old' },
    [name!]: guid,
  })
  await undoesTo('<p>a</p>')

  await load('<p>a^</p>')
  await press('Control+v')
  await expect.poll(content).toContain('<layout-image')
  await page.evaluate(`finishCopy('fail')`)
  await expect.poll(messages).toEqual(['图片添加失败'])
  expect(await content()).toContain('<layout-image cropper="">')
})

test('the popover works by keyboard, and gives the caret back', async () => {
  await load(layout('border', part('title', 'a^b') + part('desc')))
  await settle()
  // Alt+Enter opens the popover, and Tab, Tab, Enter picks green. Backspace is pressed while it is
  // open and must not reach the text: "a" is still there when "c" is typed at the old caret.
  await press('Alt+Enter', 'Tab', 'Tab', 'Enter', 'Backspace', 'Escape')
  await type('c')
  expect(await content()).toBe(layout('border', part('title', 'acb') + part('desc'), 'green'))
})

test('typing goes on behind a layout, however the caret leaves it', async () => {
  const LAYOUT =
    '<qnote-layout type="border" vcolor="red"><layout-title>t</layout-title><layout-desc></layout-desc></qnote-layout>'
  await load('<p>a^</p>')
  await run('InsertLayout', 'image')
  await settle()
  await type('b')
  expect(await content()).toMatch(/^<p>a<\/p><qnote-layout .*<\/qnote-layout><p>b<\/p>$/)

  await load(`<p>a^</p>${LAYOUT}`)
  const { x, y } = await centreOf('.plugin-layout')
  // A point 300 pixels below the middle of the layout lies beneath it, so the click has to open a
  // line behind the block.
  await page.mouse.click(x - 100, y + 300)
  await type('b')
  expect(await content()).toBe(`<p>a</p>${LAYOUT}<p>b</p>`)

  await load(`<p>a</p>${LAYOUT.replace('>t<', '>t^<')}`)
  // The first ArrowDown goes from the title to the description, the second out of the layout.
  await press('ArrowDown', 'ArrowDown')
  await type('b')
  expect(await content()).toBe(`<p>a</p>${LAYOUT}<p>b</p>`)
})

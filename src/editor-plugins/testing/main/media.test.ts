/*
 * Puts pictures, videos and other files into notes by drop, picker, paste and command, and follows
 * each block until its file is stored, has failed or is missing. The page holds a fake file store,
 * files, through which tests hold back and release uploads, make them fail and read what was
 * opened or downloaded. A block appears in the page first and in the saved note only when its file
 * is stored, so most tests wait for settled() before they read the content.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import {
  ALL_ELEMENTS,
  content,
  fire,
  frame,
  heard,
  load,
  messages,
  openEditor,
  page,
  paste,
  pause,
  press,
  run,
  savedNote,
  type,
} from './open-editor'

// The limits are small so that they can be reached with few files: two pictures in a note, and
// 100,000 bytes for one file.
openEditor({
  fakeFiles: true,
  options: { qnote_image_limit_count: 2, qnote_single_file_limit: 100_000 },
  morePlugins: ['qnotehdw', 'modemanager'],
  events: ['QnoteImageViewer'],
})
// Tests leave failures and held uploads in the store, and the page is shared, so it has to start
// afresh each time.
beforeEach(() => page.evaluate(() => files.reset()))

const folder = mkdtempSync(join(tmpdir(), 'editor-files-'))
afterAll(() => rmSync(folder, { recursive: true }))

function makeFile(name: string, size: number) {
  writeFileSync(join(folder, name), Buffer.alloc(size))
  return join(folder, name)
}

const PICTURE = resolve('src/data/files/fixtures/orientation-1.jpg')
const VIDEO = resolve('test/fixtures/red-then-blue.mp4')
const SONG = makeFile('song.mp3', 1536)
/**
 * Matches blocks that are still busy: those whose data-file-done has a value other than 1, and
 * those that are still hidden.
 */
const WAITING = '[data-file-done]:not([data-file-done="1"]), .prehide'

async function drop(dropped: { files?: string[]; text?: string; html?: string }) {
  // Kinds without data are left out, so a drop of files alone carries no text items.
  const items = Object.entries({ 'text/plain': dropped.text, 'text/html': dropped.html })
    .filter(([, data]) => data)
    .map(([mimeType, data]) => ({ mimeType, data: data! }))
  const data = { items, files: dropped.files, dragOperationsMask: 1 }
  // Where the caret is.
  const point = await page.evaluate(() => {
    // Caret positions are relative to the editor's frame, while the mouse works in the outer page,
    // so the place of the frame is added.
    const place = editor.getContentAreaContainer().getBoundingClientRect()
    // In an empty paragraph the caret has no rectangle of its own, and the box of the element
    // stands in for it.
    const caret = editor.selection.getRng().getClientRects()[0] ?? editor.selection.getNode().getBoundingClientRect()
    return { x: place.left + caret.left + 1, y: place.top + caret.top + caret.height / 2 }
  })
  await page.mouse.dragEnter(point, data)
  await page.mouse.dragOver(point, data)
  await page.mouse.drop(point, data)
  await pause()
}

/**
 * A selected block also has a copy in the offscreen selection, which would otherwise be counted a
 * second time.
 */
const count = async (selector: string) => (await frame.$$(`:is(${selector}):not(.mce-offscreen-selection *)`)).length
const settled = () => expect.poll(() => count(WAITING)).toBe(0)
/**
 * The blank before the name keeps "name" from matching inside "filename".
 */
const attributes = async (name: string) =>
  [...(await content()).matchAll(new RegExp(` ${name}="([^"]*)"`, 'g'))].map(([, value]) => value)

test('dropped files become blocks, which are saved once their files are stored', async () => {
  await load('<p>a^b</p>')
  // Held uploads freeze the state in between: three blocks wait, the PDF is refused, and the saved
  // note shows only the paragraph split at the caret.
  await page.evaluate(() => files.hold())
  await drop({ files: [PICTURE, makeFile('paper.pdf', 1), VIDEO, SONG] })
  expect(await count('.prehide')).toBe(3)
  expect(await content()).toBe('<p>a</p><p>b</p>')
  await page.evaluate(() => files.release())
  await settled()

  expect(await content()).toMatch(
    new RegExp(
      '^<p>a</p><qnote-image filename="IMG_\\d{8}_\\d+_guid\\(\\w+\\).jpg" updatetime="" type="" rinfo=""></qnote-image>' +
        '<qnote-video duration="[1-9]\\d+" type="mp4" filename="VIDEO_.*mp4" name="red-then-blue.mp4" width="[1-9]\\d+" .*' +
        '<qnote-audio2 name="song.mp3" type="mp3" size="1536" duration="0" updatetime="\\d+" filename="AUDIO_.*<p>b</p>$',
    ),
  )
  expect(await count('.load-error')).toBe(0)
  expect(await messages()).toEqual(['不支持此文件类型'])
  // The number of files includes the refused PDF, hence 4, whereas only three types are listed.
  expect((await heard('sendTask')).map(({ params }) => params)).toMatchObject([
    { from: '2', type: 3 },
    { file_type: 'jpg#mp4#mp3', file_ct: 4 },
    { oper_type: '1&2&3' },
  ])
})

// Too many pictures and a file that is too large are handled differently: of three pictures the
// first two go in, but one file of 100,001 bytes keeps out the whole batch, with the picture in
// it.
test.each([
  ['more pictures than there is room for', [PICTURE, PICTURE, PICTURE], 2, '图片数量不可超过2张'],
  ['a batch with a file that is too large', [PICTURE, makeFile('large.mp4', 100_001)], 0, '单个视频限制大小200M'],
  ['an empty file', [makeFile('empty.png', 0)], 0, '图片为空，请检查图片信息'],
])('%s', async (_name, files, inserted, message) => {
  await load('<p>^</p>')
  await drop({ files })
  await settled()
  expect([await count('[data-file-uid]'), await messages()]).toEqual([inserted, [message]])
})

// When a drop offers both HTML and text, the HTML wins, without its script. Plain text is encoded,
// its line breaks start paragraphs, and inside a highlight it stays highlighted.
test.each([
  ['text', '<p>a^</p>', { text: '1 <b\n  2' }, '<p>a1 &lt;b</p><p>&nbsp; 2</p>'],
  ['HTML', '<p>a^</p>', { text: 'x', html: '<b>x</b><script>1</script>' }, '<p>a<strong>x</strong></p>'],
  [
    'text in a highlight',
    '<p><qnote-mark vcolor="red">a^b</qnote-mark></p>',
    { text: '<i>' },
    '<p><qnote-mark vcolor="red">a&lt;i&gt;b</qnote-mark></p>',
  ],
])('a drop of %s', async (_name, loaded, dropped, saved) => {
  await load(loaded)
  await drop(dropped)
  await settled()
  expect(await content()).toBe(saved)
})

test.each([
  ['InsertQnoteImage', PICTURE, 'qnote-image'],
  ['InsertQnoteVideo', VIDEO, 'qnote-video'],
  ['InsertQnoteDoc', SONG, 'qnote-audio2'],
])('the picker of %s inserts what is chosen', async (command, file, element) => {
  await load('<p>^</p>')
  const [chooser] = await Promise.all([page.waitForFileChooser(), run(command)])
  await chooser.accept([file])
  await expect.poll(content).toContain(`<${element} `)
  await settled()
})

test('a failed upload removes its block, says why, and lets editing go on', async () => {
  await load('<p>a^</p>')
  await page.evaluate(() => (files.failure = { status: 'fail', errcode: 'EACCES' }))
  await drop({ files: [VIDEO] })
  await settled()
  expect(await messages()).toEqual(['视频添加失败,请开启读写权限'])
  // The block may be gone while the editor still believes that an upload is running, so its flag
  // is read as well.
  expect(await page.evaluate(() => [files.progressCalls, Reflect.get(editor, 'UploadFile')])).toEqual([1, false])
})

test('an undo during an upload takes only the block, and a redo after it brings the block back whole', async () => {
  await load('<p>a^</p>')
  // The typed "b" is an undo step of its own, so an undo that took more than the block would show
  // as a missing letter.
  await type('b')
  await page.evaluate(() => files.hold())
  await drop({ files: [VIDEO] })
  await run('Undo')
  await expect.poll(messages).toEqual(['视频“red-then-blue.mp4”添加失败'])
  await page.evaluate(() => files.release())
  // The released upload gets time to finish; it must not bring back a block that was undone.
  await pause(400)
  expect(await content()).toBe('<p>ab</p>')

  await run('Redo')
  // The redone block has to complete its file again, and the duration shows that it did.
  await settled()
  expect(await content()).toMatch(/<qnote-video duration="[1-9]/)
})

test('a file whose note is left says so, and leaves the next note alone', async () => {
  await load('<p>a^</p>')
  await page.evaluate(() => files.hold())
  await drop({ files: [PICTURE] })
  // The note changes while the upload is held, so its result arrives when the block no longer
  // exists.
  await load('<p>next</p>')
  await page.evaluate(() => files.release())
  await pause(400)
  expect([await messages(), await content()]).toEqual([['图片“orientation-1.jpg”添加失败'], '<p>next</p>'])
  // A late result may not leave an undo step in the new note either, as that step would belong to
  // the old one.
  expect(await page.evaluate(() => editor.undoManager.hasUndo())).toBe(false)
})

test.each([
  ['picture', PICTURE, '.plugin-image'],
  ['video', VIDEO, '.plugin-video'],
  ['audio file', SONG, '.plugin-doc'],
])('a pasted copy of a %s gets a file of its own', async (_name, file, block) => {
  await load('<p>^</p><p>end</p>')
  await drop({ files: [file] })
  await settled()
  await frame.click(block, { offset: { x: 12, y: 12 } })
  // A known text in the clipboard shows when the copy has really arrived; without the wait the
  // paste could insert something older.
  await page.evaluate(`navigator.clipboard.writeText('old')`)
  await press('Control+c')
  await expect.poll(() => page.evaluate('navigator.clipboard.readText()')).not.toBe('old')
  await frame.click('body > p:last-of-type:not([data-mce-bogus])')
  await press('Control+v')
  // Original and copy first share one file name. Two different names mean that the copy has its
  // own file, after which the mark "copy" has to go.
  await expect.poll(async () => new Set(await attributes('filename')).size).toBe(2)
  await settled()
  expect(await content()).not.toContain('copy=')
})

test('a picture that is dragged within the note moves, and keeps its file', async () => {
  await load('<p>one^</p><p>two</p><p>three</p>')
  await drop({ files: [PICTURE] })
  await settled()
  const names = await attributes('filename')
  await frame.hover('.plugin-image')
  await page.mouse.down()
  const { x, y } = await (await frame.$('body > p:last-of-type'))!.clickablePoint()
  // The mouse moves in small steps, since a drag starts only after some movement with the button
  // down.
  await page.mouse.move(x, y, { steps: 8 })
  await pause(100)
  await page.mouse.up()
  await expect.poll(content).toContain('three</p><qnote-image')
  // Unlike a pasted copy, a moved picture keeps its file name, so no second file is stored.
  expect(await attributes('filename')).toEqual(names)
})

test('a picture from a web page is fetched, and a copy without a source ends at once', async () => {
  await load('<p>^</p>')
  const address = await page.evaluate(`document.createElement('canvas').toDataURL()`)
  // The picture carries its data in the address. The audio names a file that cannot be found and
  // has no source, so its block has to fail at once instead of waiting.
  await paste({ html: `<img src="${address}"><qnote-audio copy="1" filename="RECD_x"></qnote-audio>` })
  await settled()
  expect(await attributes('filename')).toEqual([expect.stringMatching(/^IMG_.*\.png$/)])
  expect(await messages()).toEqual(['音频添加失败'])
  await run('Undo')
  expect(await attributes('filename')).toEqual([])
})

test('missing files show as such and stay in the note, through undo too', async () => {
  // Takes the file names that have exactly one character other than "s" in brackets. Those ending
  // in the bracket get ".mp3" added below and are listed as "gone".
  const names = [...ALL_ELEMENTS.matchAll(/filename="((?:IMG|VIDEO|AUDIO|DOC|RECD)[^"]*\([^s]\)[^"]*)"/g)].map(
    ([, name]) => name!,
  )
  await page.evaluate((names) => {
    files.resources = Object.fromEntries(names.map((name) => [name.replace(/\)$/, ').mp3'), 'gone']))
    Reflect.set(editor, 'noResourceLoadPendingTime', 300)
  }, names)
  await load(ALL_ELEMENTS.replace('>End<', '>End^<'), '')
  await type('x')
  await press('Control+z')
  await settled()
  expect([await count('.load-error.canrecover'), await count('.load-error:not(.canrecover)')]).toEqual([5, 1])
  expect(await savedNote()).toBe(ALL_ELEMENTS)
  // A redo survives only as long as no new undo step is added, so this shows that marking the
  // missing files adds none.
  expect(await page.evaluate(() => editor.undoManager.hasRedo())).toBe(true)

  await frame.click('.plugin-attach .plugin-doc-null-retry')
  expect(await page.evaluate(() => files.opened)).toEqual(['recover 文档 5'])
})

test('the wait for a file without an address ends with its note', async () => {
  await page.evaluate(() => Reflect.set(editor, 'noResourceLoadPendingTime', 1000))
  await load('<qnote-image filename="a"></qnote-image><qnote-image filename="a"></qnote-image>')
  await load('<p>next</p>')
  // Waits just past the 1000 milliseconds set above; a timer that outlived its note would have
  // logged something by then.
  await pause(1100)
  expect(await heard('_log')).toEqual([])
})

test('a picture opens in the viewer, a video and an attachment with the system', async () => {
  await load('<p>^</p>')
  await drop({ files: [PICTURE, VIDEO, SONG] })
  await settled()
  await frame.click('.plugin-image', { count: 2 })
  expect(await heard('QnoteImageViewer')).toMatchObject([{ src: expect.stringMatching(/^blob:/), mode: '0' }])
  for (const [index, block] of ['.plugin-video-play span', '.plugin-doc'].entries()) {
    await frame.click(block, { count: 2 })
    await pause(300)
    expect(await page.evaluate(() => files.opened.length)).toBe(index + 1)
  }
  // The audio block that was clicked last is still selected, so the download applies to it.
  await run('QnoteDocDownload')
  expect(await page.evaluate(() => files.downloads)).toMatchObject([{ filename: 'song.mp3' }])
  expect(await messages()).not.toContain('保存失败')
  await page.evaluate(() => (files.failure = { status: 'fileerror' }))
  await run('QnoteDocDownload')
  expect(await messages()).toContain('保存失败')
})

test('the host learns which of its files fit', async () => {
  await load('<qnote-image filename="a"></qnote-image><p>^</p>')
  // One picture is already in the note and two are allowed, so the first PNG passes and the second
  // does not. The video fits, and the PDF is of no accepted type.
  const data = ['image/png', 'image/png', 'video/mp4', 'application/pdf'].map((mimeType) => ({
    filePath: 'f',
    mimeType,
  }))
  expect(await fire('InsertBeforeCheck', { res: { data } }, 'res')).toEqual({ data: [data[0], data[2]] })
  expect(await messages()).toEqual(['图片数量不可超过2张'])
})

test('a doodle is stored with its drawing data', async () => {
  await load('<p>^</p>')
  // The files are made inside the page, because a File object can't be handed over from the test
  // process.
  await page.evaluate(
    `editor.execCommand('InsertQnoteTuyaFiles', false, { file: new File(['x'], 'a.png'), tuyafile: new File(['x'], 'a.gft') })`,
  )
  await settled()
  const [name] = await attributes('filename')
  expect(name).toMatch(/^IMG_.*_tuya\.png$/)
  // The drawing is filed under a name derived from the picture's: the ending ".png" becomes
  // "_sd.gft".
  expect(await page.evaluate('Object.keys(editor.metaSourceMap)')).toContain(name!.replace('.png', '_sd.gft'))
})

test('a handwriting page opens in the viewer', async () => {
  await load('<qnote-hdw name="page"></qnote-hdw>')
  await frame.click('.plugin-qnotehdw', { count: 2 })
  expect(await heard('QnoteImageViewer')).toMatchObject([{ naturalWidth: 200 }])
})

test('the floating toolbar switches every picture, and deletes one', async () => {
  await load('<qnote-image filename="a"></qnote-image><qnote-image filename="b"></qnote-image><p>^</p>')
  // Starts the first picture as small, so that the switch to big has something to change; the
  // click on one picture must affect both.
  await frame.evaluate(`document.querySelector('.plugin-mode').dataset.modeType = 'small'`)
  await frame.click('.plugin-image')
  await page.locator('.tox-pop ::-p-text(大图模式)').click()
  expect(await count('.plugin-image[data-mode-type="big"]')).toBe(2)
  await frame.click('.plugin-image + .plugin-image')
  await page.locator('.tox-pop ::-p-text(删除)').click()
  expect(await attributes('filename')).toEqual(['a'])
})

test.each([
  [4000, 3000],
  [800, 6000],
])('on paper a picture of %d by %d pixels keeps its shape and fits on a page', async (width, height) => {
  await load('<qnote-image filename="a.png"></qnote-image>')
  await page.emulateMediaType('print')
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`
  // As an export leaves it.
  const exported = { src: `data:image/svg+xml,${encodeURIComponent(svg)}`, width, height }
  // Decoding is awaited before measuring, since the picture has no reliable size until then. The
  // height is divided by that of the window, so a value below 1 means that it fits on a page.
  const size = (await frame.evaluate(`(async () => {
    const picture = document.querySelector('.plugin-image img')
    Object.assign(picture, ${JSON.stringify(exported)})
    picture.closest('div').className = 'plugin-image plugin-mode'
    await picture.decode()
    return { shape: picture.clientWidth / picture.clientHeight, pages: picture.clientHeight / innerHeight }
  })()`)) as { shape: number; pages: number }
  // Print mode is left before the checks, so a failing one doesn't pass it on to the next test.
  await page.emulateMediaType()
  expect(size.shape).toBeCloseTo(width / height, 1)
  expect(size.pages).toBeLessThan(1)
})

test('the caret stays beside a picture that grows when it is there', async () => {
  await load('<p>^</p>')
  await drop({ files: [PICTURE] })
  await settled()
  // Both values are pixel strings, the caret's left and the picture's right edge. A set of size 1
  // means that they agree; it is polled because the caret follows only after the picture has
  // grown.
  const places = () =>
    frame.evaluate(`[
      document.querySelector('.mce-visual-caret').style.left,
      document.querySelector('.plugin-image').getBoundingClientRect().right + 'px',
    ]`) as Promise<string[]>
  await expect.poll(async () => new Set(await places()).size).toBe(1)
})

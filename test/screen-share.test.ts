/** The phone's screen in the web build's page, against the stand-in phone's mirror service. */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { startPhone, type StandInPhone } from '../stand-ins/phone.ts'
import { clipFrames } from '../stand-ins/phone/mirror.ts'
import { normalBehaviour } from '../stand-ins/phone/state.ts'
import { SUITE } from '../tools/web-host.ts'
import { dropOnPicture, shareScreen, untilPlaying } from './screen-share.ts'
import { startWebSite, type WebSite } from './web-site.ts'

const UPLOAD = '/upload/web_drop_file_to_phone'

const folder = mkdtempSync(join(tmpdir(), 'tolvane-drop-'))
let site: WebSite
let phone: StandInPhone
let page: Page

// Site, phone and page are started once for the whole file. Tests therefore build on the state
// that earlier ones leave: the first expects the picture to be docked already.
beforeAll(async () => {
  ;[site, phone] = await Promise.all([startWebSite(), startPhone({ servesBrowsers: true })])
  page = await site.open(`${SUITE}#/screenshare`)
  await shareScreen(page, phone.host)
})

afterAll(async () => {
  await Promise.all([site?.stop(), phone?.close()])
  rmSync(folder, { recursive: true, force: true })
})

// Empties the records in place and undoes changes to the phone's behaviour. The copy keeps a test
// from altering `normalBehaviour` itself. Vitest runs the returned function after the test;
// `splice` takes the page's errors out, so that they fail this test and not the next one too.
beforeEach(() => {
  phone.frames.length = phone.requests.length = 0
  Object.assign(phone.behaviour, structuredClone(normalBehaviour))
  return () => expect(site.errors.splice(0)).toEqual([])
})

/**
 * Makes a file of the given size without writing its content, as `truncateSync` fills up with zero
 * bytes. A file of the same name is replaced.
 */
function file(name: string, size: number): string {
  writeFileSync(join(folder, name), '')
  truncateSync(join(folder, name), size)
  return join(folder, name)
}

/**
 * Gives what follows the prefix and its colon, in order of arrival: `TEXT_EVENT:{"text":"a"}`
 * becomes `{"text":"a"}`.
 */
const heard = (prefix: string) =>
  phone.frames.filter((frame) => frame.startsWith(`${prefix}:`)).map((frame) => frame.slice(prefix.length + 1))
const posts = () => phone.requests.filter(({ method }) => method === 'POST')
/**
 * Pairs each upload's index with its body, such as `['0', { size: 1000 }]`. The announcement is
 * also a POST, but goes to another path and is left out.
 */
const uploads = () => posts().flatMap(({ path, query, body }) => (path === UPLOAD ? [[query.index, body]] : []))
const toast = (text: string) => page.waitForSelector(`.el-message ::-p-text(${text})`)
/**
 * Also met when no batch has been shown at all, so the wait alone doesn't prove that anything was
 * sent.
 */
const untilSent = () => page.waitForSelector('.upload', { hidden: true })
/**
 * Browsers offer an element with an id as a global variable of that name.
 */
const padding = () => page.evaluate('main_content_wrapper.style.paddingRight')
const box = async () => (await (await page.$('video'))!.boundingBox())!
/**
 * Reaches only the screens connected at this moment, so the view must be open first.
 */
const showFrames = (...frames: Buffer[]) => phone.mirror.screens.forEach((to) => frames.forEach((one) => to.send(one)))

test('the picture docks at the right, and mouse, wheel, keys and composed text reach the phone', async () => {
  expect(await padding()).toBe('356.4px')
  const { x, y, width, height } = await box()
  await page.mouse.click(x + width / 2, y + height / 2)
  await page.mouse.wheel({ deltaY: -100 })
  await page.mouse.click(x + 3, y + 100)
  await page.mouse.click(x + 100, y + 100, { button: 'right' })
  for (const [held, key] of [
    ['Shift', 'A'],
    ['Control', 'c'],
  ] as const) {
    await page.keyboard.down(held)
    await page.keyboard.press(key)
    await page.keyboard.up(held)
  }
  // `sendCharacter` enters text without key events. The same text twice must arrive twice, and its
  // quotation marks must survive the JSON.
  for (const text of ['"好"', '"好"']) await page.keyboard.sendCharacter(text)
  await page.click('.screen-share [aria-label=Home]')
  // The release of Home is the last thing sent. Once it is there the earlier events are too, and
  // the checks below need no waiting.
  await expect.poll(() => heard('KEYCODE_EVENT').at(-1)).toBe('{"action":1,"keycode":3,"metastate":0}')

  const mouse = heard('MOUSE_EVENT').map((text) => JSON.parse(text))
  expect(mouse.map(({ action }) => action)).toEqual([2, 0, 1, 1, 1, 1, 2])
  // The middle of the phone's screen, 1080 by 2400. A precision of -1 allows a difference of less
  // than 5, which takes up the rounding of a scaled picture.
  const position = { point_x: expect.closeTo(540, -1), point_y: expect.closeTo(1200, -1), screen_width: 1080 }
  expect(mouse[1]).toMatchObject({ position })
  // The wheel turns where the first click was. Its direction is reversed: -100 in the page is 1 on
  // the phone.
  expect(heard('SCROLL_EVENT').map((text) => JSON.parse(text))).toMatchObject([{ position, vscroll: 1 }])
  expect(heard('COMMAND_EVENT')).toEqual(Array(2).fill('{"action":0,"id":16263904}'))
  // Shift is sent as a state without a keycode, and A follows with the same state. Control+c
  // arrives as the single key 278 with no state left, and the last entry is the Home button.
  expect(heard('KEYCODE_EVENT').filter((key) => key.includes('"action":0'))).toEqual([
    '{"action":0,"metastate":1,"shiftKey":true}',
    '{"action":0,"keycode":29,"metastate":1,"shiftKey":true}',
    '{"action":0,"metastate":0}',
    '{"action":0,"keycode":278,"metastate":0}',
    '{"action":0,"keycode":3,"metastate":0}',
  ])
  expect(heard('TEXT_EVENT')).toEqual(Array(2).fill('{"text":"\\"好\\""}'))
})

test('signs of an input method and letters of other alphabets arrive as text, without a key', async () => {
  const { x, y } = await box()
  await page.mouse.click(x + 100, y + 100)
  // The protocol is used directly because it sets key, code, key number and text independently,
  // even in combinations that no keyboard layout of Puppeteer's has.
  const browser = await page.createCDPSession()
  const keys: [key: string, code: string, keyCode: number, text: string][] = [
    // Ends a word, and the key is the input method's own.
    ['Process', 'Comma', 229, '，'],
    // Typed on its own.
    ['.', 'Period', 190, '。'],
    ['ф', 'KeyA', 65, 'ф'],
    ['ü', 'BracketLeft', 186, 'ü'],
    // Shift and 7 on a German keyboard.
    ['/', 'Digit7', 55, '/'],
  ]
  for (const [key, code, windowsVirtualKeyCode, text] of keys) {
    await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', key, code, windowsVirtualKeyCode, text })
    await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', key, code, windowsVirtualKeyCode })
  }
  await expect.poll(() => heard('TEXT_EVENT')).toEqual(keys.map(([, , , text]) => JSON.stringify({ text })))
  // Looked at once all five texts have arrived, so a key sent along with one of them would show.
  expect(heard('KEYCODE_EVENT')).toEqual([])
})

test('copy, paste and cut reach the phone from every keyboard', async () => {
  const { x, y } = await box()
  await page.mouse.click(x + 100, y + 100)
  const browser = await page.createCDPSession()
  // The protocol's bits for held keys.
  const [ctrl, command] = [2, 4]
  const keys: [key: string, code: string, keyCode: number, modifiers: number][] = [
    // As Firefox reports them: its code for the second one is that of a sign.
    ['с', 'KeyC', 0, ctrl],
    ['ر', 'KeyV', 174, ctrl],
    ['x', 'KeyX', 88, command],
  ]
  for (const [key, code, windowsVirtualKeyCode, modifiers] of keys) {
    for (const type of ['keyDown', 'keyUp'] as const) {
      await browser.send('Input.dispatchKeyEvent', { type, key, code, windowsVirtualKeyCode, modifiers })
    }
  }
  const keycodes = () => heard('KEYCODE_EVENT').map((text) => JSON.parse(text).keycode)
  // Each key counts twice, for press and release. The Cyrillic letter on `KeyC` still gives 278
  // for copy, so the key's position decides and not its sign.
  await expect.poll(keycodes).toEqual([278, 278, 279, 279, 277, 277])
})

test('no key stays down on the phone, whatever is released first or takes the focus', async () => {
  const { x, y } = await box()
  await page.mouse.click(x + 100, y + 100)
  await page.keyboard.down('Control')
  await page.keyboard.down('v')
  // Control goes up before v. The release of v must still be sent as 279, the key that was
  // pressed, although Control is no longer held by then.
  await page.keyboard.up('Control')
  await page.keyboard.up('v')
  await page.keyboard.down('a')
  // The focus leaves while a is down, so its release goes to the text field. The phone has to get
  // `[1, 29]` all the same, and only once.
  await page.focus('#phone-address')
  await page.keyboard.up('a')
  const keys = () => heard('KEYCODE_EVENT').map((text) => JSON.parse(text))
  await expect
    .poll(() => keys().map(({ action, keycode }) => [action, keycode]))
    .toEqual([
      [0, undefined],
      [0, 279],
      [1, undefined],
      [1, 279],
      [0, 29],
      [1, 29],
    ])
})

test('a pointer that crosses the picture leaves the keyboard to a text field, and a click takes it', async () => {
  const { x, y } = await box()
  await page.focus('#phone-address')
  await page.mouse.move(x + 100, y + 100)
  // Pressed while the pointer rests on the picture, but meant for the text field. The exact list
  // below, with just the press and release of 2, proves that the phone never hears of it.
  await page.keyboard.press('End')
  await page.mouse.click(x + 100, y + 100)
  await page.keyboard.press('2')
  await expect
    .poll(() => heard('KEYCODE_EVENT'))
    .toEqual([0, 1].map((action) => `{"action":${action},"keycode":9,"metastate":0}`))
})

test('a drop is announced and sent in order, without its folders and empty files', async () => {
  // Two of the four can be sent. The message says that folders can't be uploaded by dragging.
  await dropOnPicture(page, [file('a.txt', 1000), folder, file('empty', 0), file('b.bin', 3000)])
  await toast('不能拖拽上传文件夹')
  // The index counts only the files that are sent: `b.bin` is dropped fourth and gets 1.
  await expect.poll(uploads).toEqual([
    ['0', { size: 1000 }],
    ['1', { size: 3000 }],
  ])
  // The first POST announces the batch, under the id that the uploads then carry. Its totals leave
  // out the folder and the empty file: 1000 + 3000 = 4000.
  expect(posts()[0]!.body).toMatchObject({
    id: posts()[1]!.query.id,
    dropFileItems: [{ fileName: 'a.txt', fileSize: 1000, mimeType: 'text/plain' }, { fileName: 'b.bin' }],
    totalSize: 4000,
    totalCount: 2,
    y: expect.closeTo(1200, -1),
  })
  expect(JSON.parse(heard('COMMAND_MOUSE_DRAG')[0]!).text).toMatchObject({ type: 'dragEnter', screen_h: 2400 })
  // A batch still running would refuse the drop of the next test.
  await untilSent()
})

test('a running batch refuses a drop; a cancelled or failed one ends, and the next drop is taken', async () => {
  const files = [file('a', 10), file('b', 20)]
  // Keeps the batch open, so that the second drop meets a running one and is refused with the
  // message that files are being uploaded.
  phone.behaviour.silent = true
  await dropOnPicture(page, files)
  await page.waitForSelector('.upload')
  await dropOnPicture(page, files)
  await toast('有正在上传的文件')
  phone.mirror.cancelUpload()
  await untilSent()

  Object.assign(phone.behaviour, { silent: false, status: { [UPLOAD]: 500 } })
  await dropOnPicture(page, files)
  await page.waitForSelector('.upload ::-p-text(Transfer failed)')
  phone.behaviour.status = {}
  await dropOnPicture(page, [file('c', 30)])
  await untilSent()
  // Three drops of both files leave one upload of `a` and none of `b`. The batch after the failure
  // starts at index 0 again.
  expect(uploads()).toEqual([
    ['0', { size: 10 }],
    ['0', { size: 30 }],
  ])
})

test('the picture comes back after rubbish, and starts with a key frame in a stream that begins anywhere', async () => {
  const [key, ...others] = clipFrames()
  // 500 equal bytes, either bare or behind a short head, so that the picture has to recover from
  // three kinds of rubbish.
  const noise = (...head: number[]) => Buffer.concat([Buffer.of(...head), Buffer.alloc(500, 0xe7)])
  for (const rubbish of [noise(), noise(0, 0, 1, 0x65), noise(0, 0, 1, 0x67)]) {
    showFrames(rubbish)
    // Waits for 20 further frames instead of the usual 3, so a few that were still on their way
    // don't pass for a recovery.
    await untilPlaying(page, 20)
  }

  phone.mirror.isStill = true
  await page.click('.screen-share [aria-label="Turn off Screen Mirroring"]')
  await page.click('.share-page form button')
  await expect.poll(padding).toBe('356.4px')
  // A still screen is one frame with none after it.
  showFrames(key!.subarray(50), others[3]!, key!)
  // Only one whole key frame comes, after a cut one and one from the middle of the clip.
  // `untilPlaying` waits for several frames and would hang here.
  await page.waitForFunction(`document.querySelector('video').readyState >= HTMLMediaElement.HAVE_CURRENT_DATA`)
  // The hook before each test resets `behaviour` but not this.
  phone.mirror.isStill = false
})

test('a quick off and on leaves one session; a lost phone ends the view and its drop, and the next try works', async () => {
  await page.click('.share-page form button', { count: 2 })
  // The hook has emptied the record, so this counts only sessions begun in this test.
  await expect.poll(() => heard('SCREEN_START')).toHaveLength(1)
  await untilPlaying(page)
  // One connection of each kind shows that the first session's were closed and not just replaced.
  expect([phone.mirror.screens.size, phone.mirror.controls.size]).toEqual([1, 1])

  await page.click('[aria-label="Full screen"]')
  await page.waitForFunction(`document.querySelector('video').height === innerHeight - 92`)
  phone.behaviour.silent = true
  await dropOnPicture(page, [file('a', 10)])
  await page.waitForSelector('.upload')
  // The phone goes while the picture fills the screen and a batch is open. All three must end: the
  // drop with its message, the full screen, and the room kept for the picture.
  await phone.close()
  await toast('Transfer failed')
  await page.waitForFunction('!document.fullscreenElement')
  expect(await padding()).toBe('0px')
  await page.click('.share-page form button')
  await toast('start Screen Mirroring')
  // A blank address, and one whose last part is above 255, must both lead to the hint and not to
  // an endless try.
  for (const address of [' ', '192.168.1.999']) {
    await page.locator('#phone-address').fill(address)
    await page.click('.share-page form button')
    await page.waitForSelector('.share-page ::-p-text(Check the phone)')
  }

  phone.behaviour.silent = false
  await phone.joinNetwork()
  await page.reload()
  // No address is typed after the reload, so the page itself has to come up with one that works.
  await page.locator('.share-page form button').click()
  await untilPlaying(page)
})

test('the picture plays with the managed kind of media source too, the only one on iPhones', async () => {
  // Runs before the page's own scripts, but only on later loads, hence the reload. The class is
  // kept under the managed name before the usual one goes. This holds for the page from now on, so
  // tests that need the usual kind belong above.
  await page.evaluateOnNewDocument('globalThis.ManagedMediaSource = MediaSource; delete globalThis.MediaSource')
  await page.reload()
  await page.locator('.share-page form button').click()
  await untilPlaying(page)
})

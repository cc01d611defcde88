/** What a note and the clipboard can make the built program read, ask and store: only what their blocks are for. */
import { once } from 'node:events'
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { extname, join, resolve } from 'node:path'
import type { Frame, Page } from 'puppeteer-core'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { PORTS } from '../src/base/common/ports.ts'
import { localAddress, readableAddress } from '../src/platform/common/local-address.ts'
import { putRow } from '../stand-ins/sync-service/note-tables.ts'
import { testInTurn } from './in-turn.ts'
import { startWithNotes, type NotesProgram } from './notes-program.ts'
import { until } from './program.ts'

const PICTURE = 'src/data/files/fixtures/orientation-1.jpg'
const SERVICE = `http://127.0.0.1:${PORTS.localServer}/relayClose`

const folder = mkdtempSync(join(tmpdir(), 'tolvane-test-'))
const secret = join(folder, 'secret.txt')
/**
 * A picture that exists and can be decoded: if the page did follow the redirect to it, its width
 * would not be 0.
 */
const MOVED = `http://tolvane.localhost${readableAddress(localAddress(resolve(PICTURE)))}`
/**
 * What has reached the web site, as opposed to what the page has tried.
 */
const asked: string[] = []
/** What the page has tried to load. */
const requests: string[] = []
/** A web site that calls everything a batch file, and sends the browser on to a local picture. */
const site = createServer(({ url }, response) => {
  // The content type is wrong for every answer, pictures included. A stored '.jpg' therefore shows
  // that the type came from somewhere other than this header.
  asked.push(url!)
  if (url === '/moved') return void response.writeHead(302, { location: MOVED }).end()
  response.setHeader('content-type', 'image/bat')
  response.end(url!.startsWith('/picture') ? readFileSync(PICTURE) : 'MZ')
})
// Port 0 lets the system choose a free one. `web` can give an address only once the server
// listens, as there is no port before that.
await once(site.listen(0, '127.0.0.1'), 'listening')
afterAll(() => void site.close())
const web = (path: string) => `http://127.0.0.1:${(site.address() as AddressInfo).port}${path}`

let notes: NotesProgram
let page: Page

async function start() {
  writeFileSync(secret, 'a secret')
  const local = localAddress(secret)
  // Each entry names an address in another way: block sources, plain images, a table cell,
  // `srcset`, `poster`, styles and SVG. In CSS, `u\72l` reads as `url`, because 72 is the
  // hexadecimal code of 'r', and the custom property reaches `background` only through `var`. The
  // `&amp;` turns into `&`, so the site is asked for '/picture?a=1&srctype=image/hta'.
  const markup = [
    `<qnote-image src="${web('/picture?a=1')}&amp;srctype=image/hta"></qnote-image>`,
    `<qnote-doc name="Invoice.pdf" type="pdf" src="${web('/malware')}"></qnote-doc>`,
    `<qnote-video src="${web('/malware')}"></qnote-video>`,
    `<qnote-image src="file://${secret}"></qnote-image>`,
    `<qnote-image src="${SERVICE}"></qnote-image>`,
    `<p><img src="${web('/moved')}"></p>`,
    `<qnote-table><table-tr><table-td><img src="${local}"></table-td></table-tr></qnote-table>`,
    `<p><img src="${readableAddress(local)}"><img srcset="${local} 1x"><video poster="${local}"></video></p>`,
    `<p style="background: u\\72l(${local})">a</p><p style="--a: url(${local}); background: var(--a)">b</p>`,
    `<p><svg mask="url(${local})"><image href="${SERVICE}"/></svg></p>`,
  ]
  const note = { deleted: 1, type: 0, title: 'x' }
  // The notes are put into the database through this callback, so no test has to type the markup
  // into an editor.
  notes = await startWithNotes((database) => {
    putRow(database, 'Note', { ...note, guid: 'hostile', contentNote: markup.join('') })
    for (const guid of ['empty', 'other']) putRow(database, 'Note', { ...note, guid, contentNote: '<p>a</p>' })
  })
  page = notes.program.page
  page.on('request', (request) => requests.push(request.url()))
}
testInTurn(start, () => notes?.stop())
// Emptied in place, because the server and the page's listener keep adding to these same arrays.
beforeEach(() => void [asked, requests].forEach((list) => list.splice(0)))

/**
 * Only the hash changes, so the page isn't loaded anew and its request listener goes on counting.
 */
async function openNote(guid: string): Promise<Frame> {
  await page.evaluate(`location.hash = '/note/editor?guid=${guid}'`)
  await page.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  return (await page.$('.note-editor iframe'))!.contentFrame()
}

/**
 * Thumbnails are left out. The folder fills up across the tests: one picture after the first,
 * three after the paste, five after the copy.
 */
const storedTypes = () =>
  readdirSync(join(notes.program.data, 'halvorn/data/Note/Resource'))
    .filter((name) => !name.includes('_Thumb_'))
    .map((name) => extname(name))

test('opening a note loads its pictures on the web, and no other address that it names', async () => {
  const frame = await openNote('hostile')
  await frame.waitForSelector('.plugin-image:not(.prehide, .load-error)')
  const moved = `document.querySelector('p > img[src$="moved"]')`
  // An image is also `complete` when it has failed, so this wait ends either way; the width of 0
  // then tells that nothing was shown.
  await frame.waitForFunction(`${moved}.complete`)
  expect(await frame.evaluate(`${moved}.naturalWidth`)).toBe(0)
  expect(requests.filter((url) => /secret|relayClose|malware/.test(url))).toEqual([])
  // Sets, because the same address may be asked for more than once. '/moved' itself is a web
  // address and may be asked for; its target may not be shown.
  expect([new Set(asked), storedTypes()]).toEqual([new Set(['/picture?a=1&srctype=image/hta', '/moved']), ['.jpg']])
})

test('a paste brings pictures of a web page, an office program and another note, and nothing under a false name', async () => {
  // A paste event made by script doesn't make the browser insert anything, so whatever appears was
  // put there by the program's own handler. The outer braces keep the names out of the page's
  // global scope.
  const paste = (html: string) =>
    page.evaluate(`{
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', ${JSON.stringify(html)})
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      $editor.getBody().lastElementChild.dispatchEvent(event)
    }`)
  // The space in the name has to survive as `%20` in the address, and the picture must be stored
  // as '.jpg' although the file ends in '.tmp'.
  const officePicture = join(folder, 'clip image001.tmp')
  copyFileSync(PICTURE, officePicture)
  const frame = await openNote('empty')
  await paste(
    `<p>text</p><img src="${web('/picture')}"><img src="file://${encodeURI(officePicture)}"><img src="file://${secret}">
    <qnote-doc name="Invoice.pdf" type="pdf" src="${web('/malware')}"></qnote-doc>
    <qnote-video src="${web('/malware')}"></qnote-video><qnote-image src="${SERVICE}"></qnote-image>
    <qnote-table><table-tr><table-td><img src="${localAddress(secret)}"></table-td></table-tr></qnote-table>`,
  )
  await frame.waitForFunction(`!document.querySelector('[data-file-done="0"], .prehide')`)
  // The two are the web picture and the office picture; the secret, the document, the video and
  // the service's address leave no file.
  expect(await frame.$$eval('[data-file-uid]', (files) => files.length)).toBe(2)
  expect(storedTypes()).toEqual(['.jpg', '.jpg', '.jpg'])
  expect(requests.filter((url) => /localapp.*secret|relayClose/.test(url))).toEqual([])

  await frame.click('p')
  await page.keyboard.down('Control')
  for (const key of ['a', 'c'] as const) await page.keyboard.press(key)
  await page.keyboard.up('Control')
  // Copying finishes some time after the keys, and the note must not be left before the clipboard
  // is filled.
  await until(() => page.evaluate(`navigator.clipboard.readText().then((text) => text.includes('text'))`), 'the copy')
  await openNote('other')
  await page.evaluate(`$editor.execCommand('paste')`)
  // The note pasted into gets files of its own for both pictures: 3 + 2 = 5.
  await expect.poll(storedTypes).toHaveLength(5)
})

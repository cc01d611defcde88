/*
 * Runs exports from the request to the finished bytes and reads the results back: a Word file by
 * unzipping its XML parts, a PDF by searching its raw text. The tests share one temporary folder,
 * which holds the picture that the notes refer to, and the hook before them points the environment
 * there. Because the folder is shared, a test can also check what an export leaves behind in it.
 * The last two tests cover local addresses in a note and the save dialog.
 */
import { strFromU8, unzipSync } from 'fflate'
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join, resolve } from 'node:path'
import sharp from 'sharp'
import { beforeAll, expect, test, vi } from 'vitest'
import type { ExportRequest, ExportResult } from '@/base/common/service-bridge'
import { APP_NAME, appPaths } from '@/platform/main/app-paths'
import { openDocument } from '@/platform/main/offscreen-document'
import { shown } from '@/platform/main/shown'
import { exportOperations } from './export-file'

const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

beforeAll(() => {
  vi.stubEnv('TOLVANE_DATA', data)
  // The browser keeps the cache of a profile in the user's settings folder apart from it.
  vi.stubEnv('XDG_CONFIG_HOME', data)
  vi.stubEnv('XDG_CACHE_HOME', join(data, 'cache'))
  vi.stubGlobal('__log', { info() {}, error: console.error })
  writeFileSync(join(data, 'dot.png'), Buffer.from(PNG, 'base64'))
})

/**
 * Turns the reply callback into a promise. A request type other than pdf or word gets no reply, so
 * a test with one would wait until its timeout.
 */
const exported = (request: ExportRequest) =>
  new Promise<ExportResult>((resolve) => {
    exportOperations.triggerExportFile!(request, (result) => resolve(result!), {} as never)
  })

test('a Word file holds what the page shows: text with its formatting, lists, tables, links and pictures', async () => {
  const { code, data: bytes } = await exported({
    type: 'word',
    contentStr: `<style>.warm { color: rgb(255, 0, 0) }</style><title>not shown</title>
      <h1>Plan &amp; "notes" \u0007</h1>
      <p style="text-align: center">one <b class="warm">bold</b>
         <u>under <i>both</i></u><br>next</p>
      <ol style="list-style-type: lower-alpha"><li>first<ul><li>inner</li></ul></li><li>second</li></ol>
      <ul><li style='list-style-type: "☑"'>bought</li></ul>
      <input type="checkbox" checked>done <a href="https://a.example/?x=1&y=2">link</a>
      <table><tr><td rowspan="2">tall</td><td>a</td></tr><tr><td>b</td></tr></table>
      <img src="localapp://${data}/dot.png" width="50" height="40"><img src="missing.png">
      <svg></svg><img src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>">
      <script>document.body.textContent = 'ran'</script>`,
  })
  expect(code).toBe(0)
  const parts = unzipSync(bytes!)
  const text = strFromU8(parts['word/document.xml']!)
  const pictures = Object.keys(parts).filter((name) => name.startsWith('word/media/'))
  expect(pictures).toEqual(['word/media/picture1.png', 'word/media/picture2.png'])
  // Line breaks become bars before the tags are stripped, so they stay visible. Paragraphs without
  // text, such as the one written after a table, drop out.
  const paragraphs = text
    .slice(text.indexOf('<w:body>'))
    .split('</w:p>')
    .map((paragraph) => paragraph.replace(/<w:br\/>/g, '|').replace(/<[^>]+>/g, ''))
    .filter((paragraph) => paragraph.trim())
  const numbering = strFromU8(parts['word/numbering.xml']!)
  const markers = [...numbering.matchAll(/w:ilvl="0">.*?numFmt w:val="(\w+)"\/><w:lvlText w:val="(.*?)"/g)]
  expect(markers.map(([, format, text]) => `${format} ${text}`)).toEqual(['lowerLetter %1.', 'bullet •', 'bullet ☑'])
  // The cell with "tall" spans two rows but appears once, because its continuation in the second
  // row is written as an empty paragraph. Had the note's script run, "ran" would have replaced all
  // of this.
  expect(paragraphs).toEqual([
    'Plan &amp; &quot;notes&quot; ',
    'one bold under both|next',
    ...['first', 'inner', 'second', 'bought', '☑ done link ', 'tall', 'a', 'b'],
  ])
})

test('a photo that the camera has stored on its side stands upright in a Word file', async () => {
  const photo = resolve('src/data/files/fixtures/orientation-6.jpg')
  const { data: bytes } = await exported({ type: 'word', contentStr: `<img src="localapp://${photo}">` })
  const [stored, written] = await Promise.all(
    [photo, unzipSync(bytes!)['word/media/picture1.jpeg']].map((file) => sharp(file).metadata()),
  )
  // The metadata gives the sides as stored, whatever the orientation says. Turning the pixels
  // upright therefore swaps width and height, and the orientation entry is gone.
  expect([written!.width, written!.height, written!.orientation]).toEqual([stored!.height, stored!.width, undefined])
})

test.each([false, true])('a PDF, landscape: %s', async (landscape) => {
  const { code, data: bytes } = await exported({ type: 'pdf', contentStr: '<p>中文</p>', landscape })
  expect(code).toBe(0)
  expect(Buffer.from(bytes!).toString('latin1')).toMatch(
    landscape ? /MediaBox \[0 0 792 612\]/ : /MediaBox \[0 0 612 792\]/,
  )
  // The reply is sent after the document has been closed, so what the export used for its work
  // must already be gone here.
  expect(readdirSync(appPaths.userData)).toEqual(['crashes'])
  expect(readdirSync(join(data, 'cache', APP_NAME))).toEqual([])
})

test('a note loads its pictures, and no other local file', async () => {
  const secret = `file://${data}/secret.txt`
  writeFileSync(join(data, 'secret.txt'), 'secret')
  const pdfOf = async (contentStr: string) => strFromU8((await exported({ type: 'pdf', contentStr })).data!, true)
  const frames = `<iframe src="${secret}"></iframe><object data="${secret}"></object><embed src="${secret}">`
  const pdf = await pdfOf(`${frames}<img src="localapp://${data}/dot.png">`)
  // Nothing else in this note has letters.
  expect([pdf.includes('/Font'), pdf.includes('/Image')]).toEqual([false, true])

  const document = await openDocument(`<meta http-equiv="refresh" content="0;${secret}">note`)
  // The refresh is due after 0 seconds; half a second gives it time to happen if it is going to.
  await new Promise((resolve) => setTimeout(resolve, 500))
  const shown = () => (globalThis as never as { document: { body: { innerText: string } } }).document.body.innerText
  expect(await document.read(shown).finally(document.close)).toBe('note')
})

test('a file is saved where the user says, under its own name by default', async () => {
  for (const name of ['DISPLAY', 'WAYLAND_DISPLAY']) vi.stubEnv(name, '')
  const target = join(mkdtempSync(join(os.tmpdir(), 'tolvane-test-')), 'copy.png')
  // Not awaited yet, because the promise settles after the dialog is answered below. The dialog is
  // already listed when the call returns, since everything up to it runs synchronously.
  const saved = exportOperations.exportDialogSave!(`${data}/dot.png`, () => {}, {} as never)
  expect(shown.dialogs[0]!.defaultName).toBe('dot.png')
  shown.dialogs[0]!.answer([target])
  await saved
  expect(readFileSync(target, 'base64')).toBe(PNG)
})

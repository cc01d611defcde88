/** The files of notes in the web build, served as `npm run web` serves it, against the cloud disk's stand-in. */
import { resolve } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { cloudAnswers, type StandInCloud } from '../stand-ins/cloud.ts'
import { FILE_SERVER, META } from '../stand-ins/cloud/cloud-disk.ts'
import { reachFileManager } from './file-manager.ts'
import { startWebSite, type WebSite } from './web-site.ts'

/**
 * Started once and shared by the tests in order; what the page itself keeps, such as its
 * localStorage, is not reset between them.
 */
let site: WebSite
let cloud: StandInCloud
let page: Page
let manager: Awaited<ReturnType<typeof reachFileManager>>

beforeAll(async () => {
  site = await startWebSite()
  cloud = site.cloud
  page = await site.open()
  manager = await reachFileManager(page)
})
afterAll(() => site?.stop())

beforeEach(() => {
  Object.assign(cloud.disk, { space: 1e6, partSize: 1e6, asksToConfirm: false })
  cloud.disk.files.clear()
  cloud.requests.length = 0
})

/**
 * The texts cross into the page as source text, since the File objects have to be made there. The
 * records come back in the order of the texts.
 */
const upload = (...texts: string[]) =>
  manager.finish('FileUpload', `{ files: ${JSON.stringify(texts)}.map((text) => new File([text], 'a.txt')) }`)
/**
 * The handler is set before the retry starts, so its end cannot be missed. The index 0 means that
 * a test can retry just the first file of its batch.
 */
const retry = () =>
  page.evaluate('new Promise((resolve) => { queue.onFinish = ({ status }) => resolve(status); queue.retry(0) })')
const calls = (name: string) => cloud.requests.filter(({ path }) => path.endsWith(`/${name}.do`))
const stored = () => [...cloud.disk.files.values()].map(({ content }) => String(content))
/**
 * The entry has to be there: for a missing one JSON.parse gets undefined and throws. The check
 * after a success therefore needs the list too, just without the id.
 */
const abortList = () => page.evaluate('JSON.parse(localStorage["note-file-uploading-abort-metaid-str"])')

test('a video is uploaded with its thumbnail, shown, downloaded and copied', async () => {
  await manager.choose(resolve('test/fixtures/red-then-blue.mp4'))
  const [{ status, metaId, fileSize } = {}] = await manager.finish('FileUpload', '{ files: pick() }')
  expect(status).toBe('success')
  expect(calls('preUpload')[0]!.body).toMatchObject({ metaType: 2, width: 64, duration: 4_000_000, source: 'ZEDURA' })
  expect(calls('upload')[0]!.headers).toMatchObject({ 'x-yun-openid': 'ann', 'x-yun-checksumversion': '2' })

  const thumbnailWidth = `FileManager.getThumbPeviewUrl('${metaId}', 'w108h108').then(async (src) =>
    (await createImageBitmap(await (await fetch(src)).blob())).width)`
  expect(await page.evaluate(thumbnailWidth)).toBe(128)

  const metaInfos = [metaId, 'unknown'].map((metaId) => ({ metaId, filename: 'b.mp4' }))
  expect(await manager.finish('DownloadFile', { metaInfos, saveType: 2 })).toMatchObject([
    { status: 'success', dataSize: fileSize },
    { status: 'fileerror' },
  ])
  expect(await manager.finish('CopyFile', { metaInfos })).toMatchObject([
    { status: 'success', fileName: 'b.mp4' },
    { status: 'downloadFail' },
  ])
  expect(calls('upload')).toHaveLength(1)

  cloud.tell(`${META}/getStsToken.do`, cloudAnswers.refused)
  expect(await manager.finish('DownloadFile', { metaInfos: [{ metaId }] })).toMatchObject([{ status: 'fileerror' }])
})

test('an upload in parts goes on at the part that failed', async () => {
  // Ten characters in parts of 4 make 0123, 4567 and 89, with the indexes 0, 1 and 2. Part 1 fails
  // once, so it is sent twice, while part 0 is not repeated.
  Object.assign(cloud.disk, { partSize: 4, failingPart: 1, asksToConfirm: true })
  const [{ status, metaId } = {}] = await upload('0123456789')
  expect(status).toBe('fail')
  expect(await abortList()).toContain(metaId)

  expect(await retry()).toBe('success')
  expect(calls('preUpload')).toHaveLength(1)
  expect(calls('rangeUpload').map(({ headers }) => headers['x-yun-partidx'])).toEqual(['0', '1', '1', '2'])
  expect(stored()).toEqual(['0123456789'])
  expect(await abortList()).not.toContain(metaId)
})

test('a file that has arrived is stored, though the answer was lost', async () => {
  const lost = { ...cloudAnswers.broken, isCarriedOut: true }
  // With parts of 4, the text of three characters goes out whole and the one of ten in parts, so
  // either way of sending loses an answer once.
  for (const call of ['upload', 'rangeUpload']) cloud.tell(`${FILE_SERVER}/${call}.do`, lost)
  cloud.tell(`${META}/confirmRangeUpload.do`, lost)
  cloud.disk.partSize = 4
  expect(await upload('012', '0123456789')).toMatchObject([{ status: 'success' }, { status: 'success' }])
  expect(stored()).toEqual(['012', '0123456789'])
})

test('a refused upload is aborted at the service, and its retry begins anew', async () => {
  cloud.disk.partSize = 4
  // One answer is used up per call: the first part gets code 0 and the second is refused, so the
  // upload breaks off midway. By the retry both are spent.
  cloud.tell(`${FILE_SERVER}/rangeUpload.do`, { body: { code: 0 } }, cloudAnswers.refused)
  expect(await upload('0123456789')).toMatchObject([{ status: 'abandon' }])
  await expect.poll(stored).toEqual([])
  expect(await retry()).toBe('success')
  expect(stored()).toEqual(['0123456789'])
})

test('once the space is full, a later file that is too large is refused without a call', async () => {
  cloud.disk.space = 3
  const records = await upload('too large', '', '', '', '', 'large too', 'ok')
  expect([0, 5, 6].map((index) => records[index]!.status)).toEqual(['nomorespace', 'nomorespace', 'success'])
  // The two calls belong to 'too large' and 'ok'. The nine characters of 'large too' are refused
  // in the page, while the two of 'ok' still fit into the space of 3.
  expect(calls('preUpload')).toHaveLength(2)
})

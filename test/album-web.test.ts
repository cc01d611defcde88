/**
 * Runs the album's utilities of the web build in a real browser, against the cloud stand-in. The expected
 * facts are what exiftool and ffprobe say about the files.
 */
import { createHash, randomBytes } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join, resolve } from 'node:path'
import type { Page } from 'puppeteer-core'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import type { PreUploadRecord } from '@/album/common/pre-upload-record'
import { cloudAnswers, type StandInCloud } from '../stand-ins/cloud'
import { groupTrailer } from '../stand-ins/sync-service/sample-album'
import { testInTurn } from './in-turn'
import { startWebSite, type WebSite } from './web-site'

const MIB = 1024 * 1024
const CLIP = 'stand-ins/sync-service/sample-clip.mp4'
const RANGE_UPLOAD = '/api/file/web/rangeUpload.do'

const folder = mkdtempSync(join(os.tmpdir(), 'album-web-'))
let cloud: StandInCloud
let site: WebSite
let page: Page

const fixture = (name: string) => join('test/fixtures/album', name)
const md5 = (bytes: Buffer) => createHash('md5').update(bytes).digest('hex')

/**
 * A name that is used again overwrites the earlier file, as both tests with parts.mp4 do.
 */
function written(name: string, content: Buffer | string): string {
  writeFileSync(join(folder, name), content)
  return join(folder, name)
}

async function start() {
  site = await startWebSite([
    'album/album-utils',
    'album/album-api',
    'album/store/album-store',
    'album/utils/picture-facts',
  ])
  cloud = site.cloud
  page = await site.open()
  // Set before the modules are reached. Photo times without a zone are then read as Tokyo's,
  // whatever the machine's own zone is.
  await page.emulateTimezone('Asia/Tokyo')
  await site.reachModules(page)
  // `withFile` hands its files over through this input, since a page cannot open a path by itself.
  await page.evaluate(`document.body.insertAdjacentHTML('afterbegin', '<input type="file">')`)
}
testInTurn(start, () => site?.stop())
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** Picks the file, and runs a function body that knows it as `file`. A failure is answered as `{ failure }`. */
async function withFile<T>(path: string, body: string): Promise<T> {
  // The body runs in the page, so it sees the modules' exports but no variable of this test, and
  // must `return` something that can be serialised. `T` is merely claimed: a failure arrives in
  // its place as an object with `failure`.
  await (await page.$('input'))!.uploadFile(resolve(path))
  const run = `(async (file) => { ${body} })(document.querySelector('input').files[0])`
  return (await page.evaluate(`${run}.catch((error) => ({ failure: error.code ?? String(error) }))`)) as T
}

const recordOf = (path: string) => withFile<PreUploadRecord>(path, 'return getPreUploadParams(file)')

/**
 * The body finds `record`, `reply` and `file` ready. `preUpload` has by then registered the item
 * that `lastItem` reads.
 */
const upload = <T>(path: string, body: string) =>
  withFile<T>(path, `const record = await getPreUploadParams(file), reply = await albumApi.preUpload(record); ${body}`)

/**
 * A map keeps the order of insertion, so the last value is the newest upload.
 */
const lastItem = () => [...cloud.album.items.values()].at(-1)!

// The position plus one is the EXIF value, giving pairs such as [3, 180], [6, 90] and [8, 270].
// The mirrored values 2, 4, 5 and 7 count as no rotation.
test.each([0, 0, 180, 0, 0, 90, 0, 270].map((rotation, at) => [at + 1, rotation]))(
  'EXIF orientation %i is a rotation of %i',
  async (value, orientation) => {
    // Values from 5 on lay the picture on its side, so its 64x32 becomes 32x64.
    const dimension = value > 4 ? '32x64' : '64x32'
    expect(await recordOf(fixture(`orientation-${value}.jpg`))).toMatchObject({ orientation, dimension, latitude: 0 })
  },
)

test("a photo's record has its place, its local time and its trailer", async () => {
  const bytes = Buffer.concat([readFileSync(fixture('south-west.jpg')), groupTrailer(7)])
  // The name has 126 + 4 = 130 characters and is cut to 116 + 4 = 120, keeping its extension. The
  // checksum covers the trailer too, and the time is read in the page's zone, nine hours ahead of
  // UTC.
  expect(await recordOf(written(`${'n'.repeat(126)}.jpg`, bytes))).toMatchObject({
    fileName: `${'n'.repeat(116)}.jpg`,
    checkSum: md5(bytes),
    latitude: expect.closeTo(-12.05),
    longitude: expect.closeTo(-77.04),
    clientCreateTime: Date.parse('2023-05-01T10:11:12+09:00'),
    deviceModel: 'Quor X1',
    fullView: 5,
    clientSource: 1,
  })
})

test.each([
  ['south-west.heic', { width: 1080, height: 720 }],
  ['south-west.webp', { dimension: '64x32' }],
])('%s has its place and its time, also when it is known by its path', async (name, size) => {
  const place = { latitude: expect.closeTo(-12.05), longitude: expect.closeTo(-77.04) }
  const clientCreateTime = Date.parse('2023-05-01T10:11:12+09:00')
  expect(await recordOf(fixture(name))).toMatchObject({ ...size, ...place, clientCreateTime })
  // This second way of reading a picture has to find the same place as the record does.
  expect(await withFile(fixture(name), 'return getImageRequiredParams(file)')).toMatchObject(place)
})

test('a picture without EXIF data gets a record, an unreadable one is refused', async () => {
  const record = await recordOf(fixture('no-exif.png'))
  // Without a time in the picture, the file's modification time takes its place.
  expect(record).toMatchObject({ dimension: '1000x800', mediaType: 1, clientCreateTime: record.clientModifiedTime })
  expect(await recordOf(fixture('no-exif.gif'))).toMatchObject({ dimension: '64x32' })
  expect(await recordOf(fixture('no-exif.heic'))).toMatchObject({ mediaType: 1, width: 1080, height: 720 })
  const scan = written('scan.tiff', await sharp(fixture('no-exif.png')).tiff().toBuffer())
  expect(await withFile(scan, 'return getImageRequiredParams(file)')).toMatchObject({ ImageWidth: 1000 })
  // One file breaks off and the other has no bytes at all. Both must be refused with a message
  // instead of yielding a half-filled record.
  for (const path of [fixture('cut-off.jpg'), written('empty.jpg', '')]) {
    expect(await recordOf(path)).toEqual({ failure: expect.stringContaining('cannot be read') })
  }
})

test("a video's record has its length and its time; a damaged one gets the usual size", async () => {
  // Unlike the photos' time this one is in UTC, so the page's Tokyo zone must not shift it.
  const clientCreateTime = Date.parse('2023-05-01T10:11:12Z')
  expect(await recordOf(CLIP)).toMatchObject({ mediaType: 3, duration: 1000, dimension: '320x240', clientCreateTime })
  // The length is in seconds here and in milliseconds in the record: 1 against 1000.
  expect(await withFile(CLIP, 'return getVideoInfo(file)')).toEqual({ width: 320, height: 240, duration: 1 })
  // A `File` made without a type has an empty one, so the name alone, in capitals, must mark it as
  // a video. Its content is a broken picture, which leads to the 1080x720.
  const typeless = `return getPreUploadParams(new File([file], 'cut.MP4'))`
  expect(await withFile(fixture('cut-off.jpg'), typeless)).toMatchObject({ mediaType: 3, width: 1080, height: 720 })
})

test('hashing advances the progress, and a cancel ends it', async () => {
  const path = written('five.mp4', randomBytes(5 * MIB))
  // Hashing changes `options` in place, inside the page, so they are returned along with the hash.
  // Five MiB advance the progress by half their number: 4 + 2.5 = 6.5.
  const hash = 'const options = { showHandledSize: 4 }; return [await getFileMd5(file, options), options]'
  expect(await withFile(path, hash)).toEqual([md5(readFileSync(path)), { showHandledSize: 6.5 }])
  const cancel =
    'const options = { isCancelImport: true, showHandledSize: 0 }; return [await getPreUploadParams(file, options), options]'
  // Cancelled from the start, hashing still takes one of its three steps, 2.5 / 3, and the record
  // comes back empty.
  expect(await withFile(path, cancel)).toMatchObject([{}, { showHandledSize: expect.closeTo(2.5 / 3) }])
})

test.each([
  [fixture('no-exif.png'), { format: 'jpeg', width: 500, height: 400 }, 255],
  [CLIP, { format: 'jpeg', width: 320, height: 240 }, 128],
  [written('damaged.mp4', 'no video'), { format: 'png', width: 48 }, 220],
])('%s goes up whole, with a thumbnail', async (path, shape, brightness) => {
  await upload(path, 'await thumbImageUpload(record, reply, file); await simpleFileUpload(record, reply, file)')
  const { content, thumbnail } = lastItem()
  expect(content).toEqual(readFileSync(path))
  expect(await sharp(thumbnail).metadata()).toMatchObject(shape)
  // JPEG changes colours a little, so the first channel's mean may be off by less than 10.
  expect(Math.abs((await sharp(thumbnail).stats()).channels[0]!.mean - brightness)).toBeLessThan(10)
})

test('a file goes up in parts; a stopped upload is taken up again', async () => {
  cloud.album.partSize = 400
  const bytes = randomBytes(1000)
  // With the stop flag set beforehand, the first call still sends one part and returns its digest.
  // The second call takes the same record up again and returns all three.
  const steps = `
    const ends = []
    useAlbumStore().SET_STOP_UPLOAD_FLAG(true)
    const stopped = await rangeFileUpload(record, reply, file)
    useAlbumStore().SET_STOP_UPLOAD_FLAG(false)
    return [stopped, await rangeFileUpload(record, reply, file, (end) => ends.push(end)), ends]`
  // 1000 bytes in parts of 400 start at 0, 400 and 800. The last slice ends at the file's end and
  // has 200 bytes.
  const digests = [0, 400, 800].map((start) => md5(bytes.subarray(start, start + 400)))
  expect(await upload(written('parts.mp4', bytes), steps)).toEqual([digests.slice(0, 1), digests, [400, 800, 1000]])
  expect(lastItem().content).toEqual(bytes)
  const confirmed = cloud.requests.filter(({ path }) => path.endsWith('/confirmUpload.do'))
  // The part that was already there is confirmed by its checksum, and this happens once: for part
  // 0.
  expect(confirmed).toMatchObject([{ body: { partIdx: 0, checkSum: digests[0], thumbnail: false } }])
})

test('an upload that fails says so, and sends no further part', async () => {
  const path = written('parts.mp4', randomBytes(1000))
  const send = () => upload(path, 'return rangeFileUpload(record, reply, file)')
  cloud.album.partSize = 400
  cloud.tell(RANGE_UPLOAD, cloudAnswers.refused)
  // The elements are evaluated in order, so the parts are read after the upload has failed.
  expect([await send(), lastItem().parts]).toEqual([{ failure: 10_001 }, []])
  cloud.tell(RANGE_UPLOAD, cloudAnswers.expired)
  cloud.album.partSize = 1000
  expect(await send()).toEqual({ failure: 401 })
  cloud.tell('/api/file/web/upload.do', cloudAnswers.broken)
  // The failure carries the headers of the request, which lets the test see the checksum that was
  // sent.
  const headers = 'return simpleFileUpload(record, reply, file).catch((failure) => failure.headers)'
  expect(await upload(path, headers)).toMatchObject({ 'x-yun-checksum': md5(readFileSync(path)) })
  cloud.album.partSize = 0
  expect(await send()).toEqual({ failure: expect.stringContaining('no part size') })
  cloud.album.totalSize = 0
  expect(await send()).toEqual({ failure: 23_000 })
})

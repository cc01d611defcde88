/** The files of notes on the desktop: from the page's `FileManager` to the local store and the notes' database. */
import { createHash, randomBytes } from 'node:crypto'
import * as fs from 'node:fs'
import os from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startCloud } from '../stand-ins/cloud.ts'
import { makeDatabases } from '../stand-ins/databases.ts'
import { openNotesDatabase } from '../stand-ins/sync-service/note-tables.ts'
import { reachFileManager } from './file-manager.ts'
import { Program, until } from './program.ts'

/**
 * The program's data, its databases and the files made by `file()` share this one folder, so a
 * name used in one test can still be there in the next.
 */
const data = fs.mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
let program: Program
let manager: Awaited<ReturnType<typeof reachFileManager>>

// The databases are put in place before the program starts on the folder, and `manager` needs the
// page that the started program gives.
beforeAll(async () => {
  makeDatabases(join(data, 'brolane', 'database'))
  program = await Program.start({ data })
  manager = await reachFileManager(program.page)
})
afterAll(() => program.stop())

function file(name: string, content: string | Buffer) {
  fs.writeFileSync(join(data, name), content)
  return join(data, name)
}
const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'green' } })
    .png()
    .toBuffer()
const md5 = (bytes: Buffer) => createHash('md5').update(bytes).digest('hex')
/**
 * `code` is page-side JavaScript source and goes into the argument unquoted, so that `File`
 * objects can be built there. A plain path would be a syntax error.
 */
const store = (code: string) => manager.finish('FileUpload', `{ files: ${code} }`)

/**
 * Answers the save dialog of a request that is still running. The caller must not await that
 * request first, as it ends only after the answer. The proposed name is read before the answer is
 * given, while the dialog is still open.
 */
async function saveUnder(path: string) {
  await until(() => program.shown('dialogs', 0), 'the save dialog')
  const proposed = await program.shown('dialogs', 0, 'defaultName')
  await program.ask(['shown', 'dialogs', 0, 'answer'], [path])
  return proposed
}

test('pictures and videos are stored with measurements, a thumbnail, a record and addresses that load', async () => {
  const bytes = await picture(1280, 720)
  const clip = resolve('test/fixtures/red-then-blue.mp4')
  await manager.choose(file('100% #1.png', bytes), clip, resolve('src/data/files/fixtures/orientation-6.jpg'))
  // The guid tries to climb two folders up. The address expected below has 拓 directly under
  // `Resource`, so the leading `../../` must not reach the path.
  const [photo, video, turned] = await store(`pick().map((file) => Object.assign(file, { noteGuid: '../../拓' }))`)

  // The height in `thumbStyle` follows from the width of 270: 720 * 270 / 1280 = 151.875, kept
  // unrounded.
  expect(photo).toMatchObject({ status: 'success', progress: 100, checkSum: md5(bytes), thumbStyle: 'w270h151.875' })
  expect(photo!.domain).toMatch(/\/Note\/Resource\/拓\/IMG_\d+_\d+_100% #1\.png$/)
  // The file is twice as large as its style, in whole pixels: 2 * 270 = 540 and 2 * 151 = 302,
  // with the fraction dropped before doubling.
  expect(await sharp(photo!.thumbPath).metadata()).toMatchObject({ width: 540, height: 302 })
  expect(video).toMatchObject({ status: 'success', width: 64, height: 36, duration: 4000, mimeType: 'video/mp4' })
  // sharp sorts each channel into 16 steps and reports the middle of the fullest one, so 248 and 8
  // mean nearly full red and hardly any blue: the thumbnail shows the red part of the clip.
  expect((await sharp(video!.thumbPath).stats()).dominant).toMatchObject({ r: 248, b: 8 })
  expect(turned).toMatchObject({ width: 16, height: 32 })

  // An address that is falsy is handed through as it is. For the others `decode()` rejects when
  // the picture does not load, which fails the test, so a width proves that the address works.
  const widths = await program.page.evaluate(`
    FileManager.getPeviewUrlBatch(['unknown', '${photo!.metaId}']).then((previews) => Promise.all(
      previews.flatMap(({ origin, thumb }) => [origin, thumb]).map(async (src) => {
        const image = Object.assign(new Image(), { src })
        return src && image.decode().then(() => image.width)
      })))`)
  expect(widths).toEqual(['', '', 1280, 540])
})

test('each bad file ends once and by itself, and the others are stored', async () => {
  const large = randomBytes(5_000_000)
  // One byte above 200 MiB. Truncating an empty file upwards sets its size without writing the
  // content.
  fs.truncateSync(file('huge.bin', ''), 200 * 1024 * 1024 + 1)
  const gone = [file('gone.txt', 'soon'), file('gone.bin', large)]
  await manager.choose(
    file('empty.txt', ''),
    join(data, 'huge.bin'),
    ...gone,
    file('no.jpg', 'text'),
    file('a.bin', large),
  )
  // The sizes are read while both files still exist, so the removal below hits files that are
  // already picked. One is tiny and one has 5 MB, and both must end as `fail`.
  await program.page.evaluate('pick().map(({ size }) => size)')
  gone.forEach((path) => fs.rmSync(path))
  const records = await store('pick()')

  // The records come in the order of choosing, whatever became of each file, so the indexes 4 and
  // 5 below are `no.jpg` and `a.bin`.
  expect(records.map(({ status }) => status)).toEqual(['emptyfile', 'oversize', 'fail', 'fail', 'success', 'success'])
  // The content of `no.jpg` is the word "text", so 1280 by 720 cannot have been measured. A
  // picture that cannot be read is still stored, without a thumbnail.
  expect(records[4]).toMatchObject({ width: 1280, height: 720, thumbPath: '' })
  expect([records[5]!.checkSum, md5(fs.readFileSync(records[5]!.domain!))]).toEqual([md5(large), md5(large)])
})

test('a store that refuses the file gives its error code', async () => {
  // The stored name comes from `extName`, not from `a.txt`: `.b?.txt` loses its leading dot and
  // the question mark and becomes `b.txt`. `docGuid` names the folder.
  const document = (docGuid: string) =>
    store(
      `[Object.assign(new File(['text'], 'a.txt'), { source: 'Document', docGuid: '${docGuid}', extName: '.b?.txt' })]`,
    )
  const [stored] = await document('d1')
  expect(stored!.domain).toMatch(/\/Note\/Document\/d1\/b\.txt$/)
  // The path of the first document shows where the folders lie, so it has to be stored first. A
  // plain file named `d2` then blocks the creation of the second folder.
  fs.writeFileSync(join(dirname(stored!.domain!), '../d2'), 'a file where the folder should be')
  expect(await document('d2')).toMatchObject([{ status: 'fail', errcode: 'EEXIST', metaId: '' }])
})

test('sources of every form are stored as what they are, and only when that is what was wanted', async () => {
  const bytes = await picture(8, 8)
  const cloud = await startCloud()
  // Both content types lie about the body. The PNG must still be stored as `png`, and the two
  // letters called a PNG must be refused.
  cloud.tell('/picture', { body: bytes, headers: { 'content-type': 'image/bat' } })
  cloud.tell('/program', { body: 'MZ', headers: { 'content-type': 'image/png' } })
  // The second and third address mean the same file, once with a raw blank and once with `%20`.
  // The fourth also names a false type in its query.
  const srcs = [
    `data:image/png;base64,${bytes.toString('base64')}`,
    `file://${file('local one.png', bytes)}`,
    `file://${data}/local%20one.png`,
    `${cloud.url}/picture?a=1&srctype=image/hta`,
    `data:image/svg+xml,${encodeURIComponent('<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg"/>')}`,
    `${cloud.url}/program`,
    `${cloud.url}/missing`,
    join(data, 'missing.png'),
  ]
  const records = await manager.finish('TransformFile', { srcs })
  const videos = await manager.finish('TransformFile', { srcs: [`${cloud.url}/picture`], kind: 'video' })
  await cloud.stop()
  const outcomes = [...records, ...videos].map(({ status, suffix }) => (status === 'success' ? suffix : status))
  // The four are the false PNG, the missing address, the missing path and the picture that was
  // asked for as a video.
  const failed = Array(4).fill('downloadFail')
  expect(outcomes).toEqual(['png', 'png', 'png', 'png', 'svg', ...failed])
})

test('stored files are copied, and saved singly or as an archive in which equal names both survive', async () => {
  const [first, second] = await store(`['one', 'two'].map((text) => new File([text], '拓.txt'))`)
  // Two different files ask for the same name, which also points one folder up, and the third id
  // belongs to no record.
  const metaInfos = [first!.metaId, second!.metaId, 'unknown'].map((metaId) => ({ metaId, filename: '../a.txt' }))

  const copies = await manager.finish('CopyFile', { metaInfos })
  expect(copies.map(({ status }) => status)).toEqual(['success', 'success', 'downloadFail'])
  expect(copies[1]!.domain).not.toBe(second!.domain)
  expect(fs.readFileSync(copies[1]!.domain!, 'utf8')).toBe('two')

  // Not awaited here, because the download waits for the dialog that `saveUnder` answers.
  const packed = manager.finish('DownloadFile', { metaInfos })
  expect(await saveUnder(join(data, 'all.zip'))).toBe('a等.zip')
  expect((await packed).map(({ status }) => status)).toEqual(['success', 'success', 'filenotfind'])
  const entries = Object.entries(unzipSync(fs.readFileSync(join(data, 'all.zip'))))
  expect(entries.map(([name, bytes]) => `${name}: ${Buffer.from(bytes)}`)).toEqual(['a.txt: one', 'a(1).txt: two'])

  const refused = manager.finish('DownloadFile', { metaInfos: metaInfos.slice(0, 1) })
  // `all.zip` is a file by now, so nothing can be written beneath it and the single download has
  // to report the error.
  await saveUnder(join(data, 'all.zip', 'a.txt'))
  expect(await refused).toMatchObject([{ status: 'fileerror' }])
})

test('a temporary copy keeps the extension, and a missing source comes back as it is', async () => {
  const source = `localapp://${file('temp.png', 'bytes')}`
  const [copy, missing] = (await program.page.evaluate(
    `Promise.all(['${source}', '/missing'].map((source) => new FileManager.TempFile().add(source)))`,
  )) as string[]
  expect([basename(copy!), fs.readFileSync(copy!, 'utf8'), missing]).toEqual([
    expect.stringMatching(/^temp_\d+_\d+\.png$/),
    'bytes',
    '/missing',
  ])
  fs.rmSync(copy!)
})

test('a file whose record the database refuses fails, and leaves nothing behind', async () => {
  const [{ domain } = {}] = await store(`[new File(['x'], 'kept.txt')]`)
  const notes = openNotesDatabase(join(data, 'brolane', 'database'))
  // The trigger lets SQLite refuse each new row in `File`, so storing fails at the record and not
  // at the file.
  notes.exec(`CREATE TRIGGER refuse BEFORE INSERT ON File BEGIN SELECT RAISE(ABORT, 'full'); END`)
  expect(await store(`[new File(['x'], 'refused.txt')]`)).toMatchObject([{ status: 'fail' }])
  // A trigger belongs to the database and would outlast this connection.
  notes.exec('DROP TRIGGER refuse')
  notes.close()
  // The folder is known from the file that was kept. Neither the refused file nor a `.part` file
  // may remain in it.
  expect(fs.readdirSync(dirname(domain!)).filter((name) => /refused|\.part$/.test(name))).toEqual([])
})

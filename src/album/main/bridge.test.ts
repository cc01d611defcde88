/*
 * Calls the bridge's handlers on real files and a sample album database, and checks what they
 * reply and what they leave on disk. `call` resolves to the list of all replies to one request, so
 * an expectation also fixes their number and order. The tests that compare whole listings of
 * `files` rely on starting with nothing there but the album folder, which `saveDir` names. Tests
 * of edits first run an operation of `dao`, as a page would, and pass the rows it answers to the
 * handler that brings the files along.
 */
import { createHash, randomBytes } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import * as fs from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { localAddress } from '@/platform/common/local-address'
import { deliver, type PageHandle } from '@/platform/main/channels'
import { shown } from '@/platform/main/shown'
import { groupTrailer } from '../../../stand-ins/sync-service/sample-album'
import { pathsOf } from '../common/rows'
import { testAlbum } from '../testing/main/album'

// With `spy`, the real functions go on working, and a test can replace the outcome of single
// calls. Each `...Once` answer serves one call, in the order given, before the real function is
// back.
vi.mock('node:fs/promises', { spy: true })
vi.stubEnv('DISPLAY', '')

const { call, dao, database, files, insert, row, saveDir } = testAlbum()

const MIB = 1024 * 1024
const OTHER_ALBUM = {
  destFolderId: 'folder-300',
  clientPath: '/Other',
  clientPathAlias: 'Other',
  clientBucketId: 300,
  clientBucketDisplayName: 'Other',
}
/**
 * One reply and no more: both `toEqual` and `toMatchObject` compare the length of an array.
 */
const FAILED = [{ error: expect.any(String) }]

const at = (name: string) => join(files, name)
const md5 = (bytes: Uint8Array) => createHash('md5').update(bytes).digest('hex')
const text = (name: string) => readFileSync(at(name), 'utf8')

/**
 * By default the content is the name, so that a file's text still tells where it came from after a
 * move or copy.
 */
function file(name: string, content: string | Uint8Array = name): string {
  writeFileSync(at(name), content)
  return at(name)
}

/**
 * The pending call is kept and the dialog answered before anything is awaited; waiting for the
 * replies first would never end. No `place` means that the user closed the dialog without a
 * choice.
 */
async function saveTo(place: string | undefined, ...selectList: { originPath: string; fileName: string }[]) {
  const replies = call('saveData', { selectList })
  shown.dialogs[0]!.answer(place ? [place] : undefined)
  return replies
}

test('a copy reports its progress and keeps the times; a cancelled one leaves the target as it was', async () => {
  // Three mebibytes bring three progress replies before the final "ok". `utimesSync` takes
  // seconds, so 2000 is read back as 2,000,000 milliseconds.
  const originPath = file('big.mp4', randomBytes(3 * MIB))
  utimesSync(originPath, 1000, 2000)
  const replies = await call('copyData', { originPath, savePath: at('new/copy.mp4') })
  expect(replies).toEqual([{ message: 1 }, { message: 1 }, { message: 1 }, { message: 'ok' }])
  expect(statSync(at('new/copy.mp4'))).toMatchObject({ size: 3 * MIB, mtimeMs: 2_000_000 })

  // Sends the message that `copyData` listens for while it runs. One target is new and the other
  // exists already: the first must leave no partial file in `new`, the second must keep its old
  // content. A cancelled copy still ends with "ok".
  const cancel = () => deliver({} as PageHandle, 'albumCancelImport', [])
  const savePaths = [at('new/cut.mp4'), file('old.mp4')]
  const cancelled = await Promise.all(savePaths.map((savePath) => call('copyData', { originPath, savePath }, cancel)))
  expect(cancelled.map((all) => all.at(-1))).toEqual([{ message: 'ok' }, { message: 'ok' }])
  expect([readdirSync(at('new')), text('old.mp4')]).toEqual([['copy.mp4'], 'old.mp4'])
})

test('a photo that is copied or saved onto itself stays untouched', async () => {
  const originPath = file('a.jpg')
  // Equal content wouldn't reveal a file that was replaced by a copy of itself. The inode number
  // does.
  const { ino } = statSync(originPath)
  expect(await call('copyData', { originPath, savePath: `${files}/./a.jpg` })).toEqual([{ message: 'ok' }])
  expect(await saveTo(originPath, { originPath: `localapp://${originPath}`, fileName: 'a.jpg' })).toEqual([
    { data: originPath },
  ])
  expect([text('a.jpg'), statSync(originPath).ino]).toEqual(['a.jpg', ino])
})

test('a name with "#" and "%" gets an address that leads back to its file', async () => {
  file('#1 100%25.jpg')
  const [item] = await dao.getDetail({ id: insert({ save_dir: files, original_data: '/#1 100%25.jpg' }) })
  // Each "#" and "%" is encoded once: "#1 100%25.jpg" becomes "%231 100%2525.jpg". Decoding once
  // gives the name back, while decoding twice would end at "100%.jpg", another file.
  expect(item!.originURL).toBe(`${localAddress(files)}/%231 100%2525.jpg`)
  await saveTo(at('saved.jpg'), { originPath: item!.originURL, fileName: 'a.jpg' })
  expect(text('saved.jpg')).toBe('#1 100%25.jpg')
})

test('saving into a folder overwrites nothing, stays inside it, and tells of a failure', async () => {
  mkdirSync(at('out'))
  file('out/a.jpg', 'there before')
  const item = (content: string, fileName: string) => ({ originPath: file(content), fileName })
  // Only the last part of a name counts, after either kind of slash. The second and third items
  // therefore both want "b.jpg", and the first wants a name that is taken.
  const items = [item('1', 'a.jpg'), item('2', '../b.jpg'), item('3', 'x\\b.jpg')]
  expect(await saveTo(undefined, ...items)).toEqual([undefined])
  expect(await saveTo(at('out'), ...items)).toEqual([{ data: at('out') }])
  // A name that is taken gets 13 digits in front. They differ from run to run, so "#" stands for
  // them here.
  const saved = readdirSync(at('out')).map((name) => `${name.replace(/^\d{13}/, '#')} ${text(`out/${name}`)}`)
  expect(saved.sort()).toEqual(['#a.jpg 1', '#b.jpg 3', 'a.jpg there before', 'b.jpg 2'])
  // The missing first item makes the whole answer an error, yet the item after it is still saved.
  expect(await saveTo(at('out'), { originPath: at('missing'), fileName: 'c.jpg' }, item('4', 'd.jpg'))).toEqual(FAILED)
  expect(text('out/d.jpg')).toBe('4')
})

test('every failure is answered', async () => {
  // `plain` is a file, so no folder or file can be made below it.
  const blocked = `${file('plain')}/folder/a.jpg`
  const missing = { originPath: at('missing'), savePath: at('target') }
  expect(await call('makeDir', { pathArr: [blocked] })).toEqual(FAILED)
  expect(await call('getThumb', { savePath: blocked, buffer: new Uint8Array(1) })).toEqual(FAILED)
  expect(await call('copyData', { originPath: at('plain'), savePath: blocked })).toEqual(FAILED)
  expect(await call('copyData', missing)).toEqual(FAILED)
  expect(await call('moveData', missing)).toEqual(FAILED)
  expect(await call('getLocalFileStatInfo', { filePath: at('missing') })).toEqual([{}])
  expect(await call('getVideoMetadata', { path: at('missing') })).toEqual([{ date: {} }])
  expect(await call('getVideoMetadata', {})).toEqual([{ date: '' }])
  for (const method of ['getLocalFileMd5', 'analysisLocalFile', 'removeFile'] as const) {
    // `saveDir` exists but is a folder. It must be refused like a missing path, above all by
    // `removeFile`.
    for (const path of [at('missing'), saveDir]) expect(await call(method, { path })).toEqual([{ data: 'error' }])
  }
  expect(readdirSync(files).sort()).toEqual(['Album', 'plain'])
})

test("a row's path that steps back leads no call out of the album", async () => {
  // As text this begins with the album's folder, but it resolves to a file beside it. A check has
  // to resolve the path before it compares.
  const path = `${saveDir}/../${basename(file('tax.pdf'))}`
  expect(await call('removeFile', { path })).toEqual([{ data: 'error' }])
  expect(await call('getThumb', { savePath: path, buffer: new Uint8Array(1) })).toEqual(FAILED)
  for (const method of ['copyData', 'moveData'] as const) {
    expect(await call(method, { originPath: path, savePath: at('out.pdf') })).toEqual(FAILED)
    expect(await call(method, { originPath: pathsOf(row(1)).originUrl, savePath: path })).toEqual(FAILED)
  }
  // The path is now in the stored row itself. `moveMetas` changes the row without complaint, and
  // it is the file step, `movesData`, that must refuse.
  database.exec(`UPDATE AlbumFront SET original_data = '/../tax.pdf' WHERE _id = 1`)
  const { updateData } = await dao.moveMetas({ sourceMetaIdList: [row(1)], ...OTHER_ALBUM })
  expect(await call('movesData', { updateData, customSavePath: saveDir })).toMatchObject(FAILED)
  expect([readdirSync(files), text('tax.pdf')]).toEqual([['Album', 'tax.pdf'], 'tax.pdf'])
})

test.each(['copysData', 'movesData', 'saveGroups'] as const)(
  '%s brings no file out of its folder, and does the other rows',
  async (method) => {
    // This shot has no trailer, so a split changes no byte of it.
    const [shot, plain] = [readFileSync(pathsOf(row(1)).originUrl), row(5)]
    writeFileSync(pathsOf(plain).originUrl, shot)
    // One request that fits all three operations: a split reads `firstItem` and `list`, while a
    // move or copy reads `sourceMetaIdList`.
    const burst = { isSaveAll: true, list: [], firstItem: plain, sourceMetaIdList: [plain], ...OTHER_ALBUM }
    const edits = {
      copysData: async () => (await dao.copyMetas(burst)).updateData!,
      movesData: async () => (await dao.moveMetas(burst)).updateData,
      saveGroups: async () => (await dao.saveGroups(burst)).insertData,
    }
    const rows = await edits[method]()
    // Appended to `saveDir`, "-beside/a.jpg" names a neighbouring folder whose path merely begins
    // with the same letters, so a comparison of prefixes has to include the slash.
    const outside = ['/../out.jpg', '-beside/a.jpg']
    const place = database.prepare(`UPDATE AlbumFront SET original_data = ?, thumb_data = '/../t.jpg' WHERE _id = ?`)
    // The row that comes from `plain` gets a good path, and the burst's other two get one bad path
    // each. Every thumbnail path leads outside as well.
    for (const { _id, oldFilePath } of rows) {
      place.run(oldFilePath === pathsOf(plain).originUrl ? '/in.jpg' : outside.pop()!, _id)
    }

    // `rows` still holds the paths from before the update. That the file arrives at "/in.jpg"
    // shows that the handlers go by the stored rows and not by what the page sends. The rows are
    // passed under both names because the methods differ in the field they read.
    expect(await call(method, { updateData: rows, insertData: rows, customSavePath: saveDir })).toMatchObject(FAILED)
    expect([readdirSync(files), readFileSync(`${saveDir}/in.jpg`)]).toEqual([['Album'], shot])
  },
)

test('a file moves to another drive, or stays where it is: when that drive is full, or its own lets nothing go', async () => {
  const refusal = (code: string) => Object.assign(new Error(code), { code })
  const transfer = { originPath: file('a.jpg'), savePath: at('b.jpg') }
  // EXDEV is the system's refusal to rename across drives, upon which the move has to copy and
  // then delete. Here the copy itself fails for lack of space.
  vi.mocked(fs.rename).mockRejectedValueOnce(refusal('EXDEV'))
  vi.mocked(fs.writeFile).mockRejectedValueOnce(refusal('ENOSPC'))
  expect(await call('moveData', transfer)).toEqual([{ error: 'ENOSPC' }])
  vi.mocked(fs.rename).mockRejectedValueOnce(refusal('EXDEV'))
  // The first call is for the copy's temporary file.
  vi.mocked(fs.rm).mockResolvedValueOnce().mockRejectedValueOnce(refusal('EPERM'))
  expect(await call('moveData', transfer)).toEqual([{ error: 'EPERM' }])
  // The original couldn't be deleted, so the finished copy is taken back. Otherwise the item would
  // exist twice after a failed move.
  expect([text('a.jpg'), existsSync(at('b.jpg'))]).toEqual(['a.jpg', false])
  vi.mocked(fs.rename).mockRejectedValueOnce(refusal('EXDEV'))
  expect(await call('moveData', transfer)).toEqual([{}])
  expect([text('b.jpg'), existsSync(at('a.jpg'))]).toEqual(['a.jpg', false])
  // A second mount of the folder looks like another drive.
  symlinkSync(files, at('mount'))
  // Both paths name the same file, so copying it and then deleting the "original" would destroy
  // the only one.
  vi.mocked(fs.rename).mockRejectedValueOnce(refusal('EXDEV'))
  expect(await call('moveData', { originPath: at('b.jpg'), savePath: at('mount/b.jpg') })).toEqual([{}])
  expect(text('b.jpg')).toBe('a.jpg')
})

// The steps fit a reading in pieces of 2 MiB: 5 MiB makes three pieces, hence 1/3 and 2/3 before
// the last reply, which carries progress 1 and the sum. An empty file gets that last reply too.
test.each([
  [0, []],
  [2, []],
  [5, [1 / 3, 2 / 3]],
])('the MD5 of %i MiB comes after the progress %j', async (size, steps) => {
  const bytes = randomBytes(size * MIB)
  const replies = await call('getLocalFileMd5', { path: file('a', bytes) })
  expect(replies).toEqual([...steps.map((progress) => ({ progress })), { progress: 1, data: md5(bytes) }])
})

test.each([
  [
    'a trailer',
    groupTrailer(-2_147_483_647),
    { groupid: -2_147_483_647, fullview: 5, hashBytes: expect.stringMatching(/^a{23}/) },
  ],
  ['the marker alone', groupTrailer(7).subarray(4), { groupid: 7, fullview: 5 }],
  ["a plain JPEG's end", Buffer.from([0xff, 0xd9]), {}],
])('a file that ends with %s', async (_, end, fields) => {
  // The end is padded to exactly 100 bytes, which is enough to be analysed. The same end alone
  // makes a shorter file, and that is answered with "error".
  const path = file('a.jpg', Buffer.concat([Buffer.alloc(100 - end.length, 0xff), end]))
  expect(await call('analysisLocalFile', { path })).toEqual([{ data: { vendorCode: -1, ...fields } }])
  expect(await call('analysisLocalFile', { path: file('short.jpg', end) })).toEqual([{ data: 'error' }])
})

test('videos are analysed side by side', async () => {
  const paths = [pathsOf(row(6)).originUrl, file('empty.mp4', ''), pathsOf(row(1)).originUrl]
  const replies = await Promise.all(paths.map((path) => call('getVideoMetadata', { path })))
  // An empty file and a photo give zeros instead of a failure. Their missing date needs no
  // mention, as `toEqual` treats an undefined field like an absent one.
  expect(replies.flat()).toEqual([
    { date: { duration: 1, width: 320, height: 240, DateTimeOriginal: '2023-05-01 10:11:12 UTC' } },
    { date: { duration: 0, width: 0, height: 0 } },
    { date: { duration: 0, width: 0, height: 0 } },
  ])
})

/*
 * Runs moves, copies, replacements and burst splits against a real table and real files. An edit
 * first changes the rows through `dao` and returns them; a file call such as `movesData` then
 * takes these rows and brings the files, or undoes the rows whose files fail. Most tests therefore
 * edit, call, and then compare the rows with the disk. Others leave out the call and use
 * `startAgain` to see what the next start finishes or takes back. The tests count on the ids of
 * the prepared rows: the first row that an edit adds gets 9.
 */
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { appPaths } from '@/platform/main/app-paths'
import type { EditedRow } from '../../common/requests'
import { readTrailer } from '../../common/photo-trailer'
import { pathsOf, type AlbumRow } from '../../common/rows'
import { testAlbum } from '../../testing/main/album'
import { idsOf } from './log'

/**
 * `row` reads the table anew at each call, so a row kept in a variable shows the state before
 * later edits.
 */
const { dao, database, insert, row, call, files, saveDir, startAgain } = testAlbum()

const TRIP_PATH = '/storage/emulated/0/Pictures/Trip'
const CAMERA_PATH = '/storage/emulated/0/DCIM/Camera'

/**
 * The rows are read when the request is built. Album 200 already holds item 8, which bears the
 * same name as item 1, so `toTrip(1)` meets a conflict while `toTrip(2)` doesn't.
 */
const toTrip = (...ids: number[]) => ({
  sourceMetaIdList: ids.map(row),
  destFolderId: 'folder-200',
  clientPath: TRIP_PATH,
  clientPathAlias: 'Trip',
  clientBucketId: 200,
  clientBucketDisplayName: 'Trip',
})

const namesOf = (rows: AlbumRow[] = []) => rows.map(({ fileName }) => fileName)

/** Has the files follow the rows, as the page would. Then every row must have its own file and a thumbnail. */
async function bringFiles(method: 'copysData' | 'movesData', updateData: EditedRow[] = [], customSavePath = saveDir) {
  // A single `undefined` is the reply to a call in which no file failed; a failure gives an object
  // with `error` and `undoneIds` instead.
  expect(await call(method, { updateData, customSavePath })).toEqual([undefined])
  expectRowsAndFilesToAgree()
}

/**
 * Looks at rows of every status, so a replaced or recycled item must still have its file, with the
 * digest that its row names.
 */
function expectRowsAndFilesToAgree() {
  const rows = database.prepare('SELECT * FROM AlbumFront').all() as AlbumRow[]
  for (const stored of rows) {
    const { originUrl, thumbUrl } = pathsOf(stored)
    expect(createHash('md5').update(readFileSync(originUrl)).digest('hex'), originUrl).toBe(stored.md5)
    expect(existsSync(thumbUrl), thumbUrl).toBe(true)
  }
  // Two rows with equal photos would pass the digest check with one file between them, so the
  // paths must differ as well.
  expect(new Set(rows.map((stored) => pathsOf(stored).originUrl)).size).toBe(rows.length)
}

// Items 3, 4 and 5 are one burst. Item 5 comes along unasked, and item 4 is moved once although it
// is both requested and a member. Item 1 stays, as item 8 has its name.
test('a move takes the whole burst along, once, and leaves a namesake for the user to decide', async () => {
  const oldFile = pathsOf(row(2)).originUrl
  const { updateData, has } = await dao.moveMetas(toTrip(1, 2, 3, 4))
  expect([idsOf(updateData), idsOf(has!)]).toEqual([[2, 3, 4, 5], [8]])
  expect(row(5)).toMatchObject({ clientBucketId: 200, folderId: 'folder-200', clientPathMode: 3, metaId: 'meta-5' })
  await bringFiles('movesData', updateData)
  expect(existsSync(oldFile)).toBe(false)
})

// The call gets the same folder in both cases. With "other", the save folder set in the dao is a
// different one, and the file must still be found where its row says.
test.each(['new', 'other'])('an item follows its file to a new folder, with the save folder "%s"', async (name) => {
  await dao.setSaveDir(`${files}/${name}`)
  await bringFiles('movesData', (await dao.moveMetas(toTrip(2))).updateData, `${files}/new/Album`)
})

test('two photos of one name get two names', async () => {
  // The whole burst shares the name, so each member has to avoid the names that the earlier ones
  // have just taken in the target album.
  database.exec(`UPDATE AlbumFront SET fileName = 'same.jpg' WHERE _id IN (3, 4, 5)`)
  const { updateData } = await dao.moveMetas(toTrip(3))
  expect(namesOf(updateData)).toEqual(['same.jpg', 'same(1).jpg', 'same(2).jpg'])
  await bringFiles('movesData', updateData)
})

// A copy has its path as `metaId`, so moving it changes that id. The former row is therefore
// reported too, with the old `metaId` and status 5. An item with an id such as `meta-5` keeps it
// when it moves.
test('a moved item that the cloud does not know yet also reports its former row', async () => {
  const { updateData: [copy] = [] } = await dao.copyMetas(toTrip(2))
  await bringFiles('copysData', [copy!])
  const { updateData } = await dao.moveMetas({ ...toTrip(copy!._id), clientBucketId: 300, clientPath: '/Other' })
  expect(updateData).toMatchObject([
    { metaId: '/Other/IMG_2.jpg', user_status: 2 },
    { metaId: copy!.metaId, user_status: 5, isOnceData: true },
  ])
  expect(JSON.parse(row(copy!._id).original_media!)).toMatchObject({ clientPath: '/Other', checkSum: row(2).md5 })
  await bringFiles('movesData', updateData)
})

test('bursts that are copied at the same moment stay apart', async () => {
  const [first, second] = await Promise.all([dao.updateDataForCopy(toTrip(3)), dao.updateDataForCopy(toTrip(3))])
  const copies = [...first.insertData, ...second.insertData]
  expect(namesOf(second.insertData)).toEqual(['BURST_1(1).jpg', 'BURST_2(1).jpg', 'BURST_3(1).jpg'])
  // The pattern wants one ten-digit id three times, then three times another: `(?!\1)` refuses a
  // second group with the id of the first. Ids are counted in seconds, so two copies within one
  // second would clash without a look at the table.
  expect(copies.map(({ groupId }) => groupId).join()).toMatch(/^(\d{10}),\1,\1,(?!\1)(\d{10}),\2,\2$/)
  expect(copies[0]).toMatchObject({ _id: 9, clientSource: 2, user_status: 2, thumb_data: '/thumb/00009.jpg' })
  await bringFiles('copysData', copies)
})

test.each([
  ['copy', 'copysData'],
  ['move', 'movesData'],
] as const)('a %s that replaces retires the namesake', async (type, method) => {
  // The only source is in conflict, so `copyMetas` has nothing to copy and leaves `updateData`
  // undefined, where `moveMetas` would return an empty list.
  const params = toTrip(1)
  const { updateData, has } = await dao.copyMetas(params)
  expect(updateData).toBeUndefined()
  const replaced = await dao.moveMetasReplaceAll({ params, data: has!, type })
  // The retired row comes first. The arriving photo gets a counter although its namesake is
  // retired, because the file of item 8 still lies under the plain name.
  expect(replaced.updateData).toMatchObject([{ _id: 8, user_status: 5 }, { fileName: 'IMG_1(1).jpg' }])
  expect(row(8).user_status).toBe(5)
  await bringFiles(method, replaced.updateData)
})

/**
 * Whole rows, so that a comparison with an earlier result also reveals a single column that an
 * undo has missed.
 */
const allRows = () => database.prepare('SELECT * FROM AlbumFront').all() as AlbumRow[]

/** Puts a folder where the row's file should go, and returns the function that removes it. */
function block(edited: AlbumRow) {
  const path = pathsOf(edited).originUrl
  mkdirSync(path, { recursive: true })
  return () => rmSync(path, { recursive: true })
}

// The last value is the id of the arriving item: a copy is the new row 9, while a moved item
// remains 1.
test.each([
  ['copy', 'copysData', 9],
  ['move', 'movesData', 1],
] as const)('a %s whose file fails is undone, and the photo that it was to replace stays', async (type, method, id) => {
  const before = allRows()
  const { updateData, newDataList } = await dao.moveMetasReplaceAll({ params: toTrip(1), data: [row(8)], type })
  const unblock = block(newDataList[0]!)
  const transfer = { updateData, customSavePath: saveDir }
  expect(await call(method, transfer)).toEqual([{ error: expect.any(String), undoneIds: [8, id] }])
  unblock()
  // The place is free again, but the rows have already been set back. A late call must be refused,
  // or it would bring a file that no row names.
  expect(await call(method, transfer)).toMatchObject([{ error: expect.stringContaining('undone') }])
  expect(allRows()).toEqual(before)
  expectRowsAndFilesToAgree()
})

test('only the item whose file fails stays behind, also when the call is repeated', async () => {
  const { updateData } = await dao.moveMetas(toTrip(2, 6))
  block(updateData[0]!)
  // The second call finds nothing left to undo, hence the empty list, and it must not disturb item
  // 6, which has arrived.
  for (const undoneIds of [[2], []]) {
    expect(await call('movesData', { updateData, customSavePath: saveDir })).toMatchObject([{ undoneIds }])
  }
  expect([row(2).clientBucketId, row(6).clientBucketId]).toEqual([100, 200])
  expectRowsAndFilesToAgree()
})

test('two photos of one name that are moved into one folder at once both keep their bytes', async () => {
  // Two albums can share a folder.
  const into = (clientBucketId: number, id: number) =>
    dao.moveMetas({ ...toTrip(id), clientBucketId, clientPath: '/Shared' })
  // Names are compared within one album, and neither 300 nor 400 has a namesake. Both items thus
  // keep `IMG_1.jpg` and aim at one path in `/Shared`; the second file call has to give way
  // instead of overwriting the first photo.
  const edits = [await into(300, 1), await into(400, 8)]
  const calls = edits.map(({ updateData }) => call('movesData', { updateData, customSavePath: saveDir }))
  expect(await Promise.all(calls)).toMatchObject([[undefined], [{ undoneIds: [8] }]])
  expectRowsAndFilesToAgree()
})

/**
 * Takes rows instead of ids, so that a test can pass one that is out of date.
 */
const toAlbum = (clientBucketId: number, clientPath: string, ...sourceMetaIdList: AlbumRow[]) => ({
  ...toTrip(),
  sourceMetaIdList,
  clientBucketId,
  clientPath,
})

test.each([
  ['copy', 'copysData'],
  ['move', 'movesData'],
] as const)(
  'a %s takes the photo that the user chose, though the page still shows its former place',
  async (type, method) => {
    // Kept from before the move. Item 8 is then renamed and put where item 2 used to lie, so the
    // path in this row now leads to another photo. The digest shows that the edit went by the item
    // and not by the old path.
    const shown = row(2)
    await bringFiles('movesData', (await dao.moveMetas(toTrip(2))).updateData)
    database.exec(`UPDATE AlbumFront SET fileName = 'IMG_2.jpg' WHERE _id = 8`)
    await bringFiles('movesData', (await dao.moveMetas(toAlbum(100, CAMERA_PATH, row(8)))).updateData)
    const { updateData } = await dao[`${type}Metas`](toAlbum(300, '/Other', shown))
    expect(updateData).toMatchObject([{ md5: shown.md5 }])
    await bringFiles(method, updateData)
  },
)

test.each([
  ['in turn', [0, 1]],
  ['the later first', [1, 0]],
])('a photo is moved twice before its file calls, which come %s', async (_, order) => {
  const before = allRows()
  // Both row edits are made before any file call; `order` only decides which list of edits is
  // handed over first.
  async function move() {
    const edits = [await dao.moveMetas(toTrip(2)), await dao.moveMetas(toAlbum(300, '/Other', row(2)))]
    return order.map((at) => edits[at]!.updateData)
  }
  const replies = async (edits: EditedRow[][]) => {
    const all = []
    for (const updateData of edits) all.push(...(await call('movesData', { updateData, customSavePath: saveDir })))
    return all
  }
  const refused = await move()
  const unblock = block(row(2))
  // The first call to come undoes both moves, whichever it belongs to, so the other has nothing
  // left to undo. The item returns to its very first album, not to the one in between.
  expect(await replies(refused)).toMatchObject([{ undoneIds: [2] }, { undoneIds: [] }])
  unblock()
  expect(allRows()).toEqual(before)

  expect(await replies(await move())).toEqual([undefined, undefined])
  expect(row(2).clientBucketId).toBe(300)
  expectRowsAndFilesToAgree()
})

test.each(['the next start', 'its own call'])(
  'a place is taken until its photo has left it, also for an equal one: %s',
  async (next) => {
    const { updateData: [copy] = [] } = await dao.copyMetas(toTrip(2))
    await bringFiles('copysData', [copy!])
    const leaving = await dao.moveMetas(toAlbum(300, '/Other', row(2)))
    // In the table the name is free, since item 2 has left the album, but its file still lies
    // there. The copy has the same bytes, so an equal file at the target must not be taken for the
    // arrived one: it is yet to be moved away.
    const arriving = await dao.moveMetas(toAlbum(100, CAMERA_PATH, row(copy!._id)))
    if (next === 'the next start') await startAgain()
    else {
      const early = await call('movesData', { updateData: arriving.updateData, customSavePath: saveDir })
      expect(early).toMatchObject([{ undoneIds: [copy!._id] }])
      await bringFiles('movesData', leaving.updateData)
    }
    expectRowsAndFilesToAgree()
  },
)

test('at the next start, no row is left whose file a kill has kept from coming', async () => {
  const before = allRows()
  await dao.copyMetas(toTrip(2))
  await dao.saveGroups({ isSaveAll: false, list: [row(3)], firstItem: row(3) })
  await dao.moveMetasReplaceAll({ params: toTrip(1), data: [row(8)], type: 'move' })
  // Of the four edits, only this one gets its file, through the copy below. The start must keep
  // it, remove the old file and take the other three back.
  const { updateData } = await dao.moveMetas(toTrip(6))
  // Between drives, the old file goes last.
  cpSync(updateData[0]!.oldFilePath!, updateData[0]!.originUrl!)
  const arrived = row(6)
  expect(await startAgain()).toEqual([['MOVE_PIC', [6]]])
  expect(allRows()).toEqual(before.map((stored) => (stored._id === 6 ? arrived : stored)))
  expect(existsSync(updateData[0]!.oldFilePath!)).toBe(false)
  expectRowsAndFilesToAgree()
})

test('the sync service learns at the next start of the edits that no page has told it of', async () => {
  const { updateData: told } = await dao.moveMetas(toTrip(6))
  await bringFiles('movesData', told)
  // Reports the move of item 6, so the next start must not name it again.
  await call('triggerOperateMessage', { moduleId: 0, cmd: 'MOVE_PIC', taskId: 0, recordIdTable: [6] })
  await bringFiles('copysData', (await dao.copyMetas(toTrip(2))).updateData)
  const replaced = await dao.moveMetasReplaceAll({ params: toTrip(1), data: [row(8)], type: 'move' })
  await bringFiles('movesData', replaced.updateData)
  // The start reports what is still untold: the copy as 9, the replaced photo as 8 and the moved
  // one as 1. A further start has nothing to add.
  const commands = await startAgain()
  expect(commands.sort()).toEqual([
    ['COPY_PIC', [9]],
    ['DELETE_PIC', [8]],
    ['MOVE_PIC', [1]],
  ])
  expect(await startAgain()).toEqual([])
})

test('a name that differs in case only is taken, since most drives see the same file', async () => {
  database.exec(`UPDATE AlbumFront SET fileName = 'img_1.JPG' WHERE _id = 8`)
  const params = toTrip(1)
  const { updateData, has } = await dao.moveMetas(params)
  expect([updateData, idsOf(has!)]).toEqual([[], [8]])
  const kept = await dao.moveMetasSaveAll({ params, data: has!, type: 'move' })
  expect(namesOf(kept.updateData)).toEqual(['IMG_1(1).jpg'])
  // An empty `data` means that no conflict was found and nothing was brought over yet, so all the
  // sources are moved and not just contested ones.
  const unopposed = await dao.moveMetasSaveAll({ params: toTrip(2, 6), data: [], type: 'move' })
  expect(idsOf(unopposed.updateData)).toEqual([2, 6])
})

test('an edit that the database refuses in its second row changes nothing', async () => {
  const before = allRows()
  // The trigger lets item 2 through and stops at item 6. `FAIL` keeps the changes made before it,
  // so the unchanged rows show that the edit itself takes back its first write.
  database.exec(
    `CREATE TRIGGER refusal BEFORE UPDATE ON AlbumFront WHEN OLD._id = 6 BEGIN SELECT RAISE(FAIL, 'full'); END`,
  )
  // The tests share one database, so the trigger has to go even when an expectation fails.
  onTestFinished(() => database.exec('DROP TRIGGER refusal'))
  await expect(dao.moveMetas(toTrip(2, 6))).rejects.toThrow('full')
  expect(allRows()).toEqual(before)
})

test('a photo stays when nothing can take its place', async () => {
  // This row already has the `metaId` that the copy would get. The copy's row is therefore deleted
  // again, no arrival is found for item 1, and the edit throws before item 8 is retired.
  insert({ metaId: `${TRIP_PATH}/IMG_1(1).jpg`, clientBucketId: 300 })
  const before = allRows()
  const replacing = dao.moveMetasReplaceAll({ params: toTrip(1), data: [row(8)], type: 'copy' })
  await expect(replacing).rejects.toThrow('replaces nothing')
  expect(allRows()).toEqual(before)
})

test('an edit that the database refuses to undo is undone at the next start', async () => {
  const before = allRows()
  const { updateData } = await dao.moveMetas(toTrip(2))
  const unblock = block(updateData[0]!)
  database.exec(`CREATE TRIGGER refusal BEFORE UPDATE ON AlbumFront BEGIN SELECT RAISE(FAIL, 'full'); END`)
  // The file can't come and the trigger refuses the undo as well, so the row still names the new
  // place until the next start.
  expect(await call('movesData', { updateData, customSavePath: saveDir })).toMatchObject([{ undoneIds: [2] }])
  database.exec('DROP TRIGGER refusal')
  unblock()
  await startAgain()
  expect(allRows()).toEqual(before)
})

test('an item that is moved onto itself is copied when both are kept, and never replaces itself', async () => {
  // Item 8 already lies in the target and is its own namesake. Replacing leaves it out on both
  // sides, while keeping both turns the move into a copy.
  const request = { params: toTrip(8), data: [row(8)], type: 'move' as const }
  expect(await dao.moveMetasReplaceAll(request)).toMatchObject({ updateData: [] })
  const { insertData, updateData } = await dao.moveMetasSaveAll(request)
  expect([namesOf(insertData), updateData, row(8).user_status]).toEqual([['IMG_1(1).jpg'], [], 2])
  await bringFiles('copysData', insertData)
})

// Each case gives the sizes in the album, the chosen name and the repeat, if one is found. In the
// last case the recycled `a.jpg` leads to `a(1).jpg`, which a live item of 11 bytes holds; the
// counter is then added to that name, giving `a(1)(1).jpg`.
test.each<[Record<string, number>, string, string?]>([
  [{}, 'a.jpg'],
  [{ 'a.jpg': 10 }, 'a.jpg', 'a.jpg'],
  [{ 'a.jpg': 11, 'a(1).jpg': 0 }, 'a(2).jpg'],
  [{ 'a.jpg': 0 }, 'a(1).jpg'],
  [{ 'a.jpg': 0, 'a(1).jpg': 10 }, 'a(1).jpg', 'a(1).jpg'],
  [{ 'a.jpg': 0, 'a(1).jpg': 11 }, 'a(1)(1).jpg'],
])('a.jpg of 10 bytes, among the sizes %j (0: recycled), becomes %s', async (sizes, name, repeated) => {
  for (const [fileName, fileSize] of Object.entries(sizes)) {
    insert({
      fileName,
      clientBucketId: 200,
      user_status: fileSize ? 2 : 3,
      original_media: JSON.stringify({ fileSize }),
    })
  }
  // The size arrives as text while the stored record holds a number. Both are compared as text, so
  // 10 and `'10'` make a repeat.
  const { newFileName, repeatFileObj } = await dao.renameRepeatFileInDel({
    fileName: 'a.jpg',
    clientBucketId: 200,
    newFileSize: '10',
  })
  expect([newFileName, repeatFileObj?.fileName]).toEqual([name, repeated])
})

test('a split makes single photos of the chosen shots, whose files say so too', async () => {
  database.exec(`UPDATE AlbumFront SET fileName = 'same.jpg' WHERE _id IN (3, 5)`)
  const { insertData, deleteData } = await dao.saveGroups({
    isSaveAll: false,
    list: [row(3), row(5)],
    firstItem: row(3),
  })
  expect([namesOf(insertData), idsOf(deleteData)]).toEqual([
    ['same(1).jpg', 'same(2).jpg'],
    [3, 4, 5],
  ])
  // The single photo is copied before its own file is written. That file gets another trailer than
  // the shot and so another digest, which the copy's row must match once `copysData` has run.
  const { updateData } = await dao.copyMetas(toTrip(9))
  const [updateDataList] = (await call('saveGroups', { insertData })) as EditedRow[][]
  await dao.updateSaveGroupInfo({ updateDataList: updateDataList! })
  await bringFiles('copysData', updateData)
  await expect(dao.saveGroups({ isSaveAll: true, list: [], firstItem: row(3) })).rejects.toThrow('No photo')

  const single = row(9)
  expect(JSON.parse(single.original_media!)).toMatchObject({ checkSum: single.md5, groupId: '0', width: 320 })
  const trailerOf = (item: AlbumRow) => readTrailer(readFileSync(pathsOf(item).originUrl).subarray(-100))
  // The shot's own file still names its group, so the split wrote a new file and left the old one
  // as it was.
  expect([trailerOf(row(3)), trailerOf(single)]).toMatchObject([{ groupid: 12_345 }, { groupid: 0, fullview: 5 }])
})

test('a split whose file has just arrived outlasts a kill', async () => {
  const { insertData } = await dao.saveGroups({ isSaveAll: false, list: [row(3)], firstItem: row(3) })
  // The note on the disk is a little behind.
  const note = join(appPaths.userData, 'album-edits.json')
  const earlier = readFileSync(note)
  await call('saveGroups', { insertData })
  // Puts back the note from before the file call, as if the kill came before it was saved. The
  // start must see that the file of item 9 is there and keep the split.
  writeFileSync(note, earlier)
  await startAgain()
  expect([row(9).fileName, row(3).user_status]).toEqual(['BURST_1(1).jpg', 5])
  expectRowsAndFilesToAgree()
})

test('a split whose digest the database refuses leaves no file', async () => {
  const { insertData } = await dao.saveGroups({ isSaveAll: false, list: [row(3)], firstItem: row(3) })
  // Only a write of `md5` is refused, so the split gets as far as its file and fails when the
  // digest is stored.
  database.exec(`CREATE TRIGGER refusal BEFORE UPDATE OF md5 ON AlbumFront BEGIN SELECT RAISE(FAIL, 'full'); END`)
  onTestFinished(() => database.exec('DROP TRIGGER refusal'))
  expect(await call('saveGroups', { insertData })).toMatchObject([{ undoneIds: expect.arrayContaining([9]) }])
  expect(existsSync(insertData[0]!.originUrl!)).toBe(false)
})

test('a shot whose single file fails stays in its group, with those that nobody chose', async () => {
  const { insertData } = await dao.saveGroups({ isSaveAll: false, list: [row(3), row(4)], firstItem: row(3) })
  block(insertData[1]!)
  const [reply] = (await call('saveGroups', { insertData })) as { savedList: EditedRow[] }[]
  await dao.updateSaveGroupInfo({ updateDataList: reply!.savedList })
  // The split of item 3 succeeded, so it is retired. Item 4 lost its file and stays live, and item
  // 5, which a complete split would have retired unchosen, stays too.
  expect([idsOf(reply!.savedList), ...[3, 4, 5].map((id) => row(id).user_status)]).toEqual([[9], 5, 2, 2])
  expectRowsAndFilesToAgree()
})

test('a split retires no photo that it could not save, and none outside a group', async () => {
  // Takes the `metaId` that the single photo of item 4 would get. That photo can't be stored, so
  // item 4 is neither reported as deleted nor retired.
  insert({ metaId: '/storage/emulated/0/DCIM/Camera/BURST_2(1).jpg' })
  const { insertData, deleteData } = await dao.saveGroups({ isSaveAll: true, list: [], firstItem: row(3) })
  expect([insertData.map(({ oldId }) => oldId), idsOf(deleteData), row(4).user_status]).toEqual([[3, 5], [3, 5], 2])
  await expect(dao.saveGroups({ isSaveAll: false, list: [], firstItem: row(1) })).rejects.toThrow('no burst group')
})

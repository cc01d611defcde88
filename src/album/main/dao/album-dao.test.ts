/*
 * Runs the operations of `dao` on a sample database and checks the answers, mostly reduced to row
 * ids, against the rows that are stored. The expectations show how the sample is built: 3, 4 and 5
 * are one burst, 6 is a video, 7 lies in the recycle bin, and 8 belongs to the album with bucket
 * 200. Tests change rows freely, and later ones count on finding the sample as it was. The last
 * test goes through the bridge instead, to see what a page can reach.
 */
import { expect, test } from 'vitest'
import { localAddress } from '@/platform/common/local-address'
import type { ListRequest } from '../../common/requests'
import { testAlbum } from '../../testing/main/album'
import { idsOf } from './log'

const { dao, database, insert, row, call, saveDir } = testAlbum()

/**
 * Asks for a first page of 100 unless the request says otherwise, and keeps the order of the rows,
 * which the tests compare too.
 */
const list = async (request: Partial<ListRequest>) => {
  const { fileList, hasMore } = await dao.getAlbumList({ pageNum: 1, pageSize: 100, ...request })
  return { ids: idsOf(fileList), hasMore }
}

// Each case has a request, the ids it lists and its counts of images and videos. A burst is listed
// as one row, here 3. With `_ids` of 2, 5 and 7 the burst is shown by 5, its only chosen member,
// and 7 is left out as recycled. The counts ignore `mediaType` and `_ids`, since a count request
// has neither.
test.each<[Partial<ListRequest>, number[], [number, number]]>([
  [{ navType: 1 }, [8, 6, 3, 2, 1], [4, 1]],
  [{ navType: 1, mediaType: 1 }, [8, 3, 2, 1], [4, 1]],
  [{ navType: 1, mediaType: 3 }, [6], [4, 1]],
  [{ navType: 1, _ids: [2, 5, 7] }, [5, 2], [4, 1]],
  [{ navType: 2 }, [6, 3, 2, 1], [4, 1]],
  [{ navType: 3 }, [6], [0, 1]],
  [{ navType: 4, folderId: 'folder-200' }, [8], [1, 0]],
  [{ navType: 4, folderId: '200' }, [8], [1, 0]],
  [{ navType: 4, folderId: "' OR 1 --" }, [], [0, 0]],
  [{ navType: 5 }, [], [0, 0]],
  [{ navType: 6 }, [7], [1, 0]],
])('%j lists %j and counts %j', async (request, ids, [IMG, VIDEO]) => {
  expect(await list(request)).toEqual({ ids, hasMore: false })
  expect(await dao.getFolderFileCount({ navType: request.navType!, folderId: request.folderId })).toEqual({
    IMG,
    VIDEO,
  })
})

test('pages follow each other, and a refresh brings all of them', async () => {
  expect(await list({ navType: 2, pageSize: 2 })).toEqual({ ids: [6, 3], hasMore: true })
  expect(await list({ navType: 2, pageSize: 2, pageNum: 2 })).toEqual({ ids: [2, 1], hasMore: false })
  // A refresh of page 2 with 2 rows a page answers the first 4 of the 5 rows at once, so there is
  // still more.
  expect(await list({ navType: 1, pageSize: 2, pageNum: 2, isRefresh: true })).toEqual({
    ids: [8, 6, 3, 2],
    hasMore: true,
  })
})

test('a burst under two aliases is two rows, but one in the recycle bin; its detail has all members', async () => {
  // Member 5 now has another alias than 3 and 4, so it gets a row of its own in the list. In the
  // recycle bin the alias doesn't separate them, and 3 stands for all.
  database.exec(`UPDATE AlbumFront SET clientPathAlias = 'other' WHERE _id = 5`)
  expect((await list({ navType: 1 })).ids).toEqual([8, 6, 5, 3, 2, 1])
  await dao.updateDataForDelete({ ids: [3, 4, 5], user_status: 3 })
  expect((await list({ navType: 6 })).ids).toEqual([3, 7])
  // Any member's id brings the whole group, whatever the alias, and also when it is recycled.
  const members = await dao.getDetail({ id: 4 })
  expect(idsOf(members)).toEqual([3, 4, 5])
  expect(members[0]!.thumbURL).toBe(localAddress(`${saveDir}/thumb/00003.jpg`))
  expect(idsOf(await dao.getDetail({ id: 1 }))).toEqual([1])
  expect(await dao.getDetail({ id: 99 })).toEqual([])
})

test('an album is removed with its items, and comes back', async () => {
  const visible = async () => (await dao.getFolderList()).folderList.map(({ folderName }) => folderName)
  // Status 1 marks an album that the cloud has removed, so this one stays hidden until it is
  // resumed.
  insert({ folderName: 'Old', clientBucketId: 300, status: 1, createTime: 1 }, 'AlbumFolder')
  expect(await dao.removeFolder({ folderIds: [{ clientBucketId: 200 }, { clientBucketId: 100 }] })).toEqual([8])
  // Only item 8 goes, with status 4, which tells it from an item that was deleted by itself. Item
  // 1 stays live.
  expect([row(8).user_status, row(1).user_status, await visible()]).toEqual([4, 2, []])
  // Buckets may come as strings or as numbers, and both must match.
  await dao.resumeFolderByBucketId({ bucketIdList: ['200', 300] })
  expect(await visible()).toEqual(['Trip', 'Old'])
})

test('a created album is found by name, path and bucket; once removed no longer by its path', async () => {
  const names = { folderName: 'New', clientBucketDisplayName: 'New', clientPath: '/New' }
  await dao.createFolder({ ...names, folderId: '', clientPathMode: 3, clientBucketId: 300 })
  await dao.renameFolder({ clientBucketId: 300, folderName: 'Renamed', userStatus: 1 })
  const _id = (await dao.getFolderIdByClientBucketId({ clientBucketId: 300 }))!
  const byPath = async () => idsOf(await dao.getNewFolderInfo({ clientPath: '/New' }))
  expect([idsOf(await dao.getFolderItemByName({ folderName: 'Renamed' })), await byPath()]).toEqual([[_id], [_id]])
  await dao.removeFolder({ folderIds: [{ clientBucketId: 300 }] })
  expect([await byPath(), (await dao.apiGetAlbumFolderChanges()).folderList.length]).toEqual([[], 1])
  await dao.resumeFolder({ _id, createTime: 5 })
  expect(await dao.getFolderItem({ _id })).toMatchObject([{ userStatus: 3, createTime: 5, status: 0 }])
})

test('the simple writes touch the named rows alone, and the look-ups find them', async () => {
  const { metaId, original_data } = row(2)
  await dao.updateListStatus({ idList: [1, 6], user_status: 5 })
  await dao.updateDataForDeleteById({ _id: 7, user_status: 5 })
  await dao.deleteAlbumDataById({ id: 6 })
  await dao.updateAlbumItem({ _id: 2, thumb_data: '/thumb/new.jpg', original_media: '{}' })
  // Item 6 got status 5 as well, but its row has been deleted since, so 1 and 7 remain.
  expect(idsOf(await dao.getAllRecycleMetaIds())).toEqual([1, 7])
  // The status is still 2: `updateAlbumItem` changes the given fields and leaves the others.
  expect(await dao.getAlbumItem({ metaId })).toMatchObject([{ _id: 2, thumb_data: '/thumb/new.jpg', user_status: 2 }])
  const found = [await dao.getAlbumItemId({ metaId }), await dao.getSamePath({ original_data })]
  expect(found.map(idsOf)).toEqual([[2], [2]])
})

test("a new album's index skips the names that are taken", async () => {
  expect(await dao.getNewFolderIndex()).toBe(0)
  await dao.updateNewFolderIndex({ index: 2 })
  // After index 2 the next would be 3, but 3 and 4 are taken, so the answer is 5. Albums that the
  // cloud has removed hold on to their names too.
  for (const folderName of ['新建相册(3)', '新建相册(4)']) insert({ folderName, status: 1 }, 'AlbumFolder')
  expect(await dao.getNewFolderIndex()).toBe(5)
})

test('a repeated file has the same size, not one that begins with the same digits', async () => {
  const id = insert({ original_data: '/a.jpg', original_media: '{"fileSize":1234}' })
  expect(idsOf(await dao.getRepeatFile({ original_data: '/a.jpg', newFileSize: 1234 }))).toEqual([id])
  // A search of the JSON text for "fileSize":12 would also hit 1234, so the number has to be
  // compared as a whole.
  expect(await dao.getRepeatFile({ original_data: '/a.jpg', newFileSize: 12 })).toEqual([])
})

test("a downloaded item's record is rebuilt", async () => {
  const { md5, modifiedTime } = row(1)
  const record = await dao.getPreUploadInfo({ front_id: 1 })
  expect(Object.keys(record)).toHaveLength(35)
  expect(record).toMatchObject({ checkSum: md5, groupId: 0, dimension: '', clientModifiedTime: modifiedTime })
  // The same time appears twice in the record: as a number in milliseconds at the top, and as a
  // string in seconds within `extAttrMap`, so 5000 would become "5" there.
  expect(record.extAttrMap!.clientModifiedTime).toBe(String(modifiedTime / 1000))
  expect(await dao.getPreUploadInfo({ front_id: 99 })).toEqual({})
})

test('pages reach the listed operations and the existing columns only', async () => {
  const run = async (methodName: string, data: unknown) =>
    (await call('runDataBaseMethod', { methodName, data: JSON.stringify(data) }))[0]
  expect(await run('insertDataForCopy', { fileName: 'a.jpg' })).toMatchObject({ code: 'SAVE_CODE' })
  expect(await run('exec', 'DELETE FROM AlbumFront')).toBeUndefined()
  // SQLite accepts `rowid` in a statement although the table doesn't list it, so only a comparison
  // with the listed columns stops it.
  await expect(dao.saveAddressInfoById({ _id: 1, address: 'Lima', rowid: 50 })).rejects.toThrow('no column "rowid"')
  // Field names become part of the statement's text and can't be bound like values, hence the
  // check before anything is written.
  await expect(dao.insertDataForCopy({ 'md5) --': 1 })).rejects.toThrow('no column')
  expect(row(1)).toMatchObject({ address: null })
})

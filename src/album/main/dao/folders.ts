/** The user's albums, and the album's one row of settings. */
import { ItemStatus, PathMode, type BucketId, type FolderRow } from '../../common/rows'
import { IN_LIST, type AlbumDatabase } from './album-database'
import { LIVE } from './list-statements'
import { idsOf, log } from './log'

type With<Column extends keyof FolderRow> = Pick<FolderRow, Column>

/** A folder's `userStatus`: what the user last did to it. */
enum UserStatus {
  CREATED = -1,
  REMOVED = 2,
  RESTORED = 3,
}

const IS_ALBUM = `clientPathMode = ${PathMode.FOLDER}`
/**
 * `IS NOT` is true for a null `userStatus` too, so a folder that carries no user action still
 * counts as not removed. With `<>` the comparison would yield null and the row would drop out.
 */
const NOT_REMOVED = `status = 0 AND userStatus IS NOT ${UserStatus.REMOVED}`
/**
 * A folder that the user has restored shows even when its `status` isn't 0. For example, `status`
 * 1 with `userStatus` 3 passes here but fails NOT_REMOVED.
 */
const VISIBLE = `(${NOT_REMOVED} OR userStatus = ${UserStatus.RESTORED})`

/**
 * Index 0 gives the bare name, index 2 gives the name with `(2)` behind it.
 */
const newAlbumName = (index: number) => (index ? `新建相册(${index})` : '新建相册')

export function folderOperations(database: AlbumDatabase) {
  // The condition is spliced into the SQL as text, so it may only be one of the constants above,
  // never a value from a request.
  const listOf = async (condition: string) => ({
    status: 0,
    folderList: await database.folders(`${IS_ALBUM} AND ${condition}`),
  })

  // Only live items change, so those that were recycled singly or are gone keep their state and
  // are missing from the returned ids. The separate status marks the items that went with their
  // folder.
  async function recycleItemsOf(clientBucketId: BucketId): Promise<number[]> {
    const recycled = await database.allWithParams<{ _id: number }>(
      `UPDATE AlbumFront SET user_status = ?, modifiedTime = ? WHERE clientBucketId = ? AND ${LIVE} RETURNING _id`,
      [ItemStatus.RECYCLED_WITH_FOLDER, Date.now(), clientBucketId],
    )
    const ids = idsOf(recycled)
    log(`removePicByclientBucketId success. ${ids.length ? `ids: [${ids}]` : 'ids is empty.]'}`)
    return ids
  }

  return {
    getFolderList: () => listOf(VISIBLE),
    apiGetAlbumFolderChanges: () => listOf(NOT_REMOVED),
    getFolderAll: () => database.folders(IS_ALBUM),
    getFolderItem: ({ _id }: With<'_id'>) => database.folders(`${IS_ALBUM} AND _id = ?`, _id),

    getFolderItemByName: ({ folderName }: With<'folderName'>) =>
      database.folders(`${IS_ALBUM} AND folderName = ?`, folderName),

    getNewFolderInfo: ({ clientPath }: With<'clientPath'>) =>
      database.folders(`${IS_ALBUM} AND ${NOT_REMOVED} AND clientPath = ?`, clientPath),

    // Resolves with undefined when no folder has this bucket id.
    getFolderIdByClientBucketId: async ({ clientBucketId }: With<'clientBucketId'>) =>
      (await database.find<FolderRow>('AlbumFolder', clientBucketId, 'clientBucketId'))?._id,

    async createFolder(folder: Omit<FolderRow, '_id' | 'status' | 'createTime' | 'userStatus'>) {
      const { folderId, folderName, clientPath, clientPathMode, clientBucketId, clientBucketDisplayName } = folder
      // Names each column that the caller may set, so that further properties of the object at run
      // time never reach the insert.
      const given = { folderId, folderName, clientPath, clientPathMode, clientBucketId, clientBucketDisplayName }
      await database.insert('AlbumFolder', {
        ...given,
        status: 0,
        createTime: Date.now(),
        userStatus: UserStatus.CREATED,
      })
    },

    async renameFolder({
      clientBucketId,
      folderName,
      userStatus,
    }: With<'clientBucketId' | 'folderName' | 'userStatus'>) {
      await database.update('AlbumFolder', { clientBucketId, folderName, userStatus }, 'clientBucketId')
    },

    /** Removes the first folder of the list only. Returns the ids of the items that went into the recycle bin. */
    async removeFolder({ folderIds }: { folderIds: With<'clientBucketId'>[] }) {
      // An empty list throws here, before anything is written.
      const { clientBucketId } = folderIds[0]!
      // The row stays in the table and is only marked, which is what lets the two resume
      // operations bring the folder back later.
      await database.update('AlbumFolder', { clientBucketId, userStatus: UserStatus.REMOVED }, 'clientBucketId')
      log(`removeFolder success. clientBucketId: [${clientBucketId}]`)
      return recycleItemsOf(clientBucketId)
    },

    async resumeFolder({ _id, createTime }: { _id: number; createTime?: number }) {
      // A missing or zero `createTime` becomes the current time. Only the folder's row is written
      // here; its items keep their status.
      const restored = { _id, userStatus: UserStatus.RESTORED, createTime: createTime || Date.now() }
      await database.update('AlbumFolder', restored, '_id')
    },

    async resumeFolderByBucketId({ bucketIdList }: { bucketIdList: BucketId[] }) {
      log(`resumeFolderByBucketId: [${bucketIdList}]`)
      // Folders that are neither removed nor at `status` 1 keep their `userStatus`, so a listed
      // folder that is merely CREATED isn't turned into a restored one. The list is bound as a
      // single value, between the two statuses.
      await database.run(
        `UPDATE AlbumFolder SET userStatus = ? WHERE clientBucketId ${IN_LIST} AND (status = 1 OR userStatus = ?)`,
        [UserStatus.RESTORED, bucketIdList, UserStatus.REMOVED],
      )
    },

    /** The caller stores the index that it uses with `updateNewFolderIndex`. */
    async getNewFolderIndex() {
      const config = await database.get<{ extData1: string | null }>('SELECT extData1 FROM AlbumConfig')
      // `extData1` holds the last index used, as text. A missing row or a null counts as -1 and
      // gives 0, a stored "4" gives 5, and text that is no number gives NaN, which `|| 0` turns
      // into 0.
      let index = Number(config?.extData1 ?? -1) + 1 || 0
      // Steps over names that are already in the table. With "4" stored and a folder named with
      // `(5)` present, the result is 6. Nothing is reserved by this: the index is stored by a
      // separate call.
      while (await database.find('AlbumFolder', newAlbumName(index), 'folderName')) index++
      log(`getNewFolderIndex: [${index}]`)
      return index
    },

    async updateNewFolderIndex({ index }: { index: number }) {
      log(`updateNewFolderIndex: [${index}]`)
      // No WHERE is needed, as the table has a single row. The index is stored as text, and
      // `getNewFolderIndex` turns it back into a number.
      await database.run('UPDATE AlbumConfig SET extData1 = ?', [String(index)])
    },

    apiGetCfg: () => database.get<{ cleanCycle: number }>('SELECT cleanCycle FROM AlbumConfig'),
  }
}

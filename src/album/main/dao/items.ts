/** Look-ups and simple writes on the album's pictures and videos. */
import { commonLog } from '@/base/common/log'
import type { RowValues } from '@/data/main/sqlite-database'
import { getPreUploadInfoFromDownload, type PreUploadRecord } from '../../common/pre-upload-record'
import { ItemStatus, type AlbumRow } from '../../common/rows'
import { IN_LIST, type AlbumDatabase } from './album-database'
import { LIVE } from './list-statements'
import { log } from './log'

type With<Column extends keyof AlbumRow> = Pick<AlbumRow, Column>

/** The pre-upload record of an item that came down from the cloud; empty for any other. */
export async function downloadedRecord(database: AlbumDatabase, id?: number): Promise<Partial<PreUploadRecord>> {
  // `AlbumLocal` refers to an item by `front_id`, which is the `_id` of its row in `AlbumFront`.
  const local = await database.find<{ pre_download_result: string | null }>('AlbumLocal', id, 'front_id')
  // A missing row and a missing result both end as an empty object, so a caller can spread the
  // answer without a check, as `updateSaveGroupInfo` does.
  return local?.pre_download_result ? getPreUploadInfoFromDownload(local.pre_download_result) : {}
}

export function itemLookUps(database: AlbumDatabase) {
  return {
    // Sets no condition on `user_status`, so recycled and gone members come back along with live
    // ones.
    groups: ({ groupId, clientBucketId }: With<'groupId' | 'clientBucketId'>) =>
      database.items('groupId = ? AND clientBucketId = ?', groupId, clientBucketId),

    getAlbumItem: ({ metaId }: With<'metaId'>) => database.items('metaId = ?', metaId),

    getAlbumItemId: ({ metaId }: With<'metaId'>) =>
      database.allWithParams<With<'_id'>>('SELECT _id FROM AlbumFront WHERE metaId = ?', [metaId]),

    /** No digit may follow the size: a file of 12 bytes doesn't repeat one of 1234. */
    getRepeatFile: ({ original_data, newFileSize }: With<'original_data'> & { newFileSize: number }) =>
      database.items(
        `${LIVE} AND original_data = ? AND original_media GLOB ?`,
        original_data,
        `*"fileSize":${Number(newFileSize)}[^0-9]*`,
      ),

    // A match counts in whatever state it is: a caller that wants live files only has to look at
    // `user_status` itself.
    getFileMd5: ({ md5, clientBucketId }: With<'md5' | 'clientBucketId'>) =>
      database.items('md5 = ? AND clientBucketId = ?', md5, clientBucketId),

    getSamePath: ({ original_data }: With<'original_data'>) => database.items('original_data = ?', original_data),

    getAllFileName: ({ clientBucketId }: With<'clientBucketId'>) =>
      database.items('clientBucketId = ?', clientBucketId),

    // Selects the items marked GONE, not those in the two recycled states that the recycle bin
    // lists, and returns whole rows instead of bare ids.
    getAllRecycleMetaIds: () => database.items('user_status = ?', ItemStatus.GONE),

    getPreUploadInfo: ({ front_id }: { front_id: number }) => downloadedRecord(database, front_id),
  }
}

export function itemWrites(database: AlbumDatabase) {
  // Serves three operations alike. The new state comes from the request alone, so the name that is
  // called doesn't decide it.
  async function setStatus({ metaId, user_status }: With<'metaId' | 'user_status'>) {
    await database.update('AlbumFront', { metaId, user_status }, 'metaId')
  }

  return {
    restoreFromTrash: setStatus,
    updateDataStatus: setStatus,
    removePermanent: setStatus,

    updateDataForDeleteById: ({ _id, user_status }: With<'_id' | 'user_status'>) =>
      database.updateItem(_id, { user_status }),

    async updateDataForDelete(request: With<'user_status'> & { ids: number[]; modifiedTime?: number }) {
      // The order follows the placeholders of the statement. The recycle bin sorts by
      // `modifiedTime`, so defaulting to the current time puts newly deleted items at its top; a
      // zero is replaced as well.
      const values = [request.user_status, request.modifiedTime || Date.now(), request.ids]
      await database.run(`UPDATE AlbumFront SET user_status = ?, modifiedTime = ? WHERE _id ${IN_LIST}`, values)
    },

    async updateListStatus({ idList, user_status }: With<'user_status'> & { idList: number[] }) {
      log(`updateListStatus: [${idList}]`)
      // Leaves `modifiedTime` as it is, unlike `updateDataForDelete`, so the items keep the time
      // by which the recycle bin sorts them.
      await database.run(`UPDATE AlbumFront SET user_status = ? WHERE _id ${IN_LIST}`, [user_status, idList])
    },

    updateAlbumItem: ({ _id, thumb_data, original_media }: With<'_id' | 'thumb_data' | 'original_media'>) =>
      database.updateItem(_id, { thumb_data, original_media }),

    async saveAddressInfoById({ _id, ...columns }: With<'_id'> & RowValues) {
      // The keys of the request become the columns that are written, so they are checked first; a
      // rejection here stops the write. `_id` has been split off and only selects the row.
      await database.assertItemColumns(columns)
      await database.updateItem(_id, columns)
    },

    async insertDataForCopy(row: RowValues) {
      // The columns come from the caller here too, hence the same check before the insert.
      await database.assertItemColumns(row)
      return database.insert('AlbumFront', row)
    },

    async deleteAlbumDataById({ id }: { id: number }) {
      commonLog(`[Album][albun-dao] deleteAlbumDataById: [${id}]`)
      // Takes the row itself out of the table, whereas the status writes above keep it and only
      // change its state.
      await database.delete('AlbumFront', id, '_id')
    },

    async setSaveDir(folder: string) {
      // Moves read this value and write it to the `save_dir` of each moved row; while it is unset,
      // a row keeps its own. The folder `D:/Photos` gives `D:/Photos/Album`.
      database.saveDir = `${folder}/Album`
    },
  }
}

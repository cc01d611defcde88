/** The album's list pages and counts, in the form of the cloud's replies. */
import type { SqlValue } from '@/data/main/database-protocol'
import type { CountRequest, DetailRow, FileCounts, ListPage, ListRequest } from '../../common/requests'
import { isInGroup, MediaType, NavType, pathsOf, withScheme, type AlbumRow } from '../../common/rows'
import type { AlbumDatabase } from './album-database'
import { countStatement, LISTS, pageStatement, type AlbumList } from './list-statements'

export function listOperations(database: AlbumDatabase) {
  // `value` is bound as `?1`. Lists that take none still pass its slot, because the limit and the
  // offset are fixed at `?2` and `?3`.
  async function page(list: AlbumList, request: ListRequest, value?: SqlValue): Promise<ListPage> {
    // Pages count from 1: page 3 at 50 rows ends at 150 and starts at 100.
    const end = request.pageNum * request.pageSize
    // A refresh reloads everything up to the end of the requested page in one go. Page 3 at 50
    // rows then starts at 0 and returns up to 150 rows.
    const start = request.isRefresh ? 0 : end - request.pageSize
    // One row beyond the page tells whether there are more, without a second pass over the table to count it.
    const rows = await database.allWithParams<AlbumRow>(pageStatement(list), [value, end - start + 1, start])
    // Cuts off the extra row, which must not reach the page: the next page begins with it.
    const fileList = rows.slice(0, end - start).map((row) => {
      const paths = pathsOf(row)
      return { ...row, ...paths, filePath: paths.originUrl, iconSrc: withScheme(paths.thumbUrl) }
    })
    // For 50 rows wanted, 51 read means that there are more, while 50 or fewer means that this is
    // the end.
    return { status: 0, hasMore: rows.length > fileList.length, fileList, serverTime: Date.now() }
  }

  const lists = {
    // The ids go to SQLite's `json_each`, so `_ids` has to be the text of a JSON array. Without
    // it, the list covers all live items.
    getAlbumListAll: (request: ListRequest) => page(request._ids ? LISTS.amongIds : LISTS.all, request, request._ids),
    getImageList: (request: ListRequest) => page(LISTS.images, request),
    getVideoList: (request: ListRequest) => page(LISTS.videos, request),
    getCameraList: (request: ListRequest) => page(LISTS.camera, request),
    getDeleteList: (request: ListRequest) => page(LISTS.recycled, request),
    // The folder list compares this one value with both `folderId` and `clientBucketId`, so either
    // kind of id finds the items.
    getNewAlbumList: (request: ListRequest) => page(LISTS.folder, request, request.folderId),
    getImportAlbumList: (request: ListRequest) =>
      page(LISTS.imported, { ...request, isRefresh: request.isRefresh || request.isReFreshImportData }),
  }

  // `mediaType` only matters under ALL; the other views ignore it. Any `navType` not named here is
  // taken for a folder and needs a `folderId`.
  function listFor({ navType, mediaType }: ListRequest) {
    switch (navType) {
      case NavType.ALL:
        if (mediaType === MediaType.IMAGE) return lists.getImageList
        return mediaType === MediaType.VIDEO ? lists.getVideoList : lists.getAlbumListAll
      case NavType.CAMERA:
        return lists.getCameraList
      case NavType.VIDEO:
        return lists.getVideoList
      case NavType.IMPORT:
        return lists.getImportAlbumList
      case NavType.DELETED:
        return lists.getDeleteList
      default:
        return lists.getNewAlbumList
    }
  }

  return {
    ...lists,

    getAlbumList: (request: ListRequest) => listFor(request)(request),

    // Only the folder's count statement contains `?1`, so the others are given no value to bind.
    getFolderFileCount: ({ navType, folderId }: CountRequest) =>
      database.get<FileCounts>(countStatement(navType), navType === NavType.FOLDER ? [folderId] : []),

    /** The item, or every row of its burst group: from all albums, and in any state. */
    async getDetail({ id }: { id: number }): Promise<DetailRow[]> {
      let rows = await database.items('_id = ?', id)
      const groupId = rows[0]?.groupId
      // The order is part of the condition text. It sorts by media type first, then by each shot's
      // place in the burst.
      if (isInGroup(groupId)) rows = await database.items('groupId = ? ORDER BY mediaType, indexInGroup', groupId)
      return rows.map((row) => {
        const paths = pathsOf(row)
        return { ...row, ...paths, thumbURL: withScheme(paths.thumbUrl), originURL: withScheme(paths.originUrl) }
      })
    },
  }
}

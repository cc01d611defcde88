/** `albumApi`: one function for each operation of the cloud album and of its local mirror. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { ApiBase } from '@/data/api-base'
import { fileUpload, local, request, server, uploadConfirmation, type RequestHeaders } from './album-requests'
import type * as Cloud from './cloud-replies'
import type { PreUploadRecord } from './common/pre-upload-record'
import type * as Local from './common/requests'
import { NavType, type AlbumRow, type BucketId, type FolderRow } from './common/rows'
import { storedStsToken } from './stored-token'

/**
 * A download's reply carries the whole content as one blob, so it gets 200 seconds, against the 30
 * seconds of an upload request.
 */
const DOWNLOAD_TIMEOUT_MS = 200_000

const META = 'api/suite/web/meta'
const FOLDER = 'api/suite/web/folder'

type SpaceQuestion = { version: 'v1' }
type ListQuery = Local.ListRequest & { paths?: string[]; isSync?: boolean; clientPathMode?: number }
/**
 * The reply shared by `copyMetas` and `moveMetas`. `has` may be null, so test it before reading
 * the conflicting rows.
 */
type Transferred = { updateData?: Local.EditedRow[]; has: Local.ConflictRow[] | null }
/**
 * Builds a reply type from list names: Edited<'insertData' | 'updateData'> is an object with those
 * two arrays of edited rows.
 */
type Edited<Lists extends string> = Record<Lists, Local.EditedRow[]>

/**
 * `name` picks the database method. In the web build these lists share the address list.do, so
 * there the query has to say which list is wanted.
 */
const list = (name: string) => local<ListQuery, Local.ListPage>(name, `${META}/list.do`)
/**
 * The name serves twice, as database method and as route: 'copyMetas' also gives
 * api/suite/web/meta/copyMetas.do. An operation whose two names differ has to call `local` itself,
 * as `getFolderFileCount` does with count.do.
 */
const meta = <Data = object, Reply = unknown>(name: string) => local<Data, Reply>(name, `${META}/${name}.do`)
/**
 * No address is passed, so these depend on the database. The reply is a list even when a single
 * row is sought, and undefined, not an empty list, when the database fails.
 */
const items = (name: string) => local<Partial<AlbumRow> & { newFileSize?: number }, AlbumRow[]>(name)
/**
 * The folder counterpart of `items`: the argument is any subset of a folder row's fields, and
 * failure again gives undefined.
 */
const folders = (name: string) => local<Partial<FolderRow>, FolderRow[]>(name)

/** Answered by the server in both builds. */
const serverOperations = {
  getStsToken: server<void, Cloud.StsToken | undefined>(`${META}/getStsToken.do`),
  preUpload: server<PreUploadRecord, Cloud.PreUploadReply>(`${META}/preUpload.do`),
  storageUsage: server<void>(`${META}/storageUsage.do`),
  apiGetFilesChanges: server<Cloud.ChangesRequest, Cloud.MediaChanges>(`${META}/changes.do`),
  apiGetAlbumMaxVersion: server<object | undefined, Cloud.VersionMarks>(`${META}/maxVersion.do`),
  apiGetAlbumFolderChanges: server<Cloud.ChangesRequest, Cloud.FolderChanges>(`${FOLDER}/folderChanges.do`),
  // Written by hand so that callers pass nothing while the body is still an empty object;
  // `server<void>` would pass undefined as the data.
  apiGetCfg: () => request<{ cleanCycle: number }>({ url: 'api/suite/web/system/getCfg.do', data: {} }),
  apiCleanRecycle: server<void>(`${META}/cleanRecycle.do`),
  apiCheckRepeat: server(`${META}/checkRepeat.do`),
  getPcSpaceModuleConfig: server<SpaceQuestion, Cloud.SpaceLegend>('api/suite/pc/storage/config.do'),
  getWebSpaceModuleConfig: server<SpaceQuestion, Cloud.SpaceLegend>('api/suite/web/storage/config.do'),
  getWebSpaceModuleDetail: server<SpaceQuestion, Cloud.SpaceFigures>('api/suite/web/storage/detail.do'),
  // `kind` is the path segment: no argument gives api/suite/web/folder/index.do, 'pc' gives
  // api/suite/pc/folder/index.do. `getNewFolderIndexFromLocal` asks the database instead.
  getNewFolderIndexFromServer: (kind: 'web' | 'pc' = 'web') => request({ url: `api/suite/${kind}/folder/index.do` }),
  // `request` spreads these options after its own 'post', so 'get' wins. This goes through the
  // shared gateway client, unlike `download`.
  downloadImage: () => request({ url: 'api/file/download.do', method: 'get' }),

  // The default is the pc route, the reverse of `getNewFolderIndexFromServer`; pass true to reach
  // the web route.
  geocoding: (data: object, isFromWeb = false) =>
    request({ url: `api/suite/${isFromWeb ? 'web' : 'pc'}/system/geocoding.do`, data }),

  // Uses the shared client, not the rejecting one of the upload functions. With an expired login
  // the promise resolves with nothing, so a resolved call is no proof that the upload was aborted.
  apiAbortUpload(data: { metaId: string }) {
    commonLog(`[Album][api/index] apiAbortUpload metaId: [${data.metaId}]`)
    return request({ url: `${META}/abortUpload.do`, data })
  },

  /** The HTTP client saves the reply as a file. */
  download({ domain }: { domain: string }, headers: RequestHeaders) {
    // `as const` keeps 'get' and 'blob' as literal types, which would otherwise widen to string
    // once the object is held in a variable.
    const options = { method: 'get', headers, responseType: 'blob', timeout: DOWNLOAD_TIMEOUT_MS } as const
    // The shared client is bound to the gateway, so a client is made for each call with the
    // address in `domain`.
    return new ApiBase(domain).requestBranch({ url: 'api/file/download.do', ...options })
  },
}

/** The service has no route for these: they ask nobody, and their callers take the space for unknown. */
const unanswered = {
  // Undefined means unknown, which differs from { available: 0 }: handle it before comparing
  // sizes.
  storageDetailNew: async (_account?: object): Promise<{ available: number } | undefined> => undefined,
  // Takes the same question as `getWebSpaceModuleDetail`, so a caller can switch between the two,
  // but it must expect undefined here.
  getPcSpaceModuleDetail: async (_question: SpaceQuestion): Promise<Cloud.SpaceFigures | undefined> => undefined,
}

/** Answered by the database in the desktop build, by the server in the web build. */
const mirroredOperations = {
  getImageNum: list('getImageNum'),
  getVideoNum: list('getVideoNum'),
  getAlbumList: list('getAlbumList'),
  getCameraList: list('getCameraList'),
  getVideoList: list('getVideoList'),
  getDeleteList: list('getDeleteList'),
  getImportAlbumList: list('getImportAlbumList'),
  getNewAlbumList: list('getNewAlbumList'),

  getFolderList: local<object, { folderList: FolderRow[] }>('getFolderList', `${FOLDER}/folderList.do`),
  createFolder: local<Partial<FolderRow>>('createFolder', `${FOLDER}/createFolder.do`),
  renameFolder: local<Partial<FolderRow>>('renameFolder', `${FOLDER}/renameFolder.do`),
  removeFolder: local<{ folderIds: Partial<FolderRow>[] }, number[]>(
    'removeFolder',
    'api/suite/pc/folder/removeFolders.do',
  ),
  checkFolder: local('checkFolder', `${FOLDER}/checkFolder.do`),

  removeMetas: meta('removeMetas'),
  removePermanent: meta('removePermanent'),
  restoreFromTrash: meta('restoreFromTrash'),
  restoreMetas: meta('restoreMetas'),
  moveToTrash: meta('moveToTrash'),
  copyMetas: meta<Local.TransferRequest, Transferred>('copyMetas'),
  moveMetasSaveAll: meta<Local.ConflictRequest, Edited<'insertData' | 'updateData'>>('moveMetasSaveAll'),
  moveMetasReplaceAll: meta<Local.ConflictRequest, Edited<'newDataList' | 'deleteData' | 'updateData'>>(
    'moveMetasReplaceAll',
  ),
  progress: meta<{ taskId: string | number }, Cloud.TaskProgress>('progress'),
  apiDragMeta: local('apiDragMeta', 'api/suite/pc/meta/dragMeta.do'),

  apiUpload: fileUpload('fileUpload', '/api/file/web/upload.do'),
  apiRangeUpload: fileUpload('rangFileUpload', '/api/file/web/rangeUpload.do'),
  apiThumbUpload: fileUpload('thumbUpload', '/api/file/web/thumbUpload.do'),
  apiConfirmUpload: uploadConfirmation('confirmUpload', `${META}/confirmUpload.do`),
  apiConfirmRangeUpload: uploadConfirmation('confirmRangeUpload', 'api/suite/pc/meta/confirmRangeUpload.do'),

  // Fills in group ids before sending, which is why it isn't built directly by `meta` as
  // `copyMetas` is.
  moveMetas(data: Local.TransferRequest) {
    // A missing or null group id becomes 0: { metaId: 'a' } is sent as { metaId: 'a', groupId: 0
    // }. The rows are copied, so the caller's objects stay unchanged.
    const sourceMetaIdList = data.sourceMetaIdList.map((row) => ({ ...row, groupId: row.groupId || 0 }))
    // The new list must follow the spread; in the other order the caller's raw rows would replace
    // it.
    return meta<Local.TransferRequest, Transferred>('moveMetas')({ ...data, sourceMetaIdList })
  },

  // Gives both builds one shape, counts keyed by media type. The database's reply is passed on as
  // it is, while the server's list is turned into an object.
  async getFolderFileCount({
    folderId,
    ...others
  }: Local.CountRequest): Promise<Partial<Local.FileCounts> | undefined> {
    type Reply = Local.FileCounts & { counts?: { mediaType: string; count: number }[] }
    // Outside a folder's own list the id is dropped even if the caller passed one, so a leftover
    // id isn't sent with the count of another list.
    const data = others.navType === NavType.FOLDER ? { ...others, folderId } : others
    const reply = await local<object, Reply>('getFolderFileCount', `${META}/count.do`)(data)
    // A list holding { mediaType: 'a', count: 3 } becomes { a: 3 }; if a type occurs twice, the
    // later count wins. Without a reply the web build gives an empty object, the desktop build
    // undefined.
    return isWeb ? Object.fromEntries(reply?.counts?.map(({ mediaType, count }) => [mediaType, count]) ?? []) : reply
  },

  // `filter` stands after the spread, so nothing in `data` can override it.
  groups: (data: Partial<AlbumRow>) =>
    local<object, AlbumRow[]>('groups', `${META}/groups.do`)({ ...data, filter: false }),

  // In the web build this asks the same groups.do as `groups`, then adds image addresses to each
  // item. The desktop build returns the database rows without them.
  async getDetail(data: { id?: number; metaId?: string }) {
    type Item = Local.DetailRow & { domain?: string }
    const found = await local<object, Item[]>('getDetail', `${META}/groups.do`)({ ...data, filter: false })
    if (!isWeb) return found
    // Read once for each call, so the items of one reply share a token. Addresses already built
    // keep it when a newer token is stored.
    const token = `stsToken=${storedStsToken()}`
    return found?.map((item) => ({
      ...item,
      thumbURL: `${item.domain}/api/file/thumb/${item.metaId}/w560h240?${token}`,
      originURL: `${item.domain}/api/file/source/${item.metaId}?${token}`,
    }))
  },

  // The two builds need different bodies: the database gets the split with its full rows, the
  // server just ids and a version.
  saveGroups(split: Local.SplitRequest) {
    const { isSaveAll: all, list: chosen, firstItem } = split
    // `metaId` and `version` come from the first item, `metaIds` from the chosen ones. The chosen
    // ids are sent even when `all` is true, and an empty choice gives an empty list.
    const data = isWeb
      ? { all, metaId: firstItem.metaId, metaIds: chosen.map(({ metaId }) => metaId), version: firstItem.version }
      : split
    return local<object, Edited<'insertData' | 'deleteData'>>('saveGroups', `${META}/groupSplit.do`)(data)
  },
}

/** Only the desktop build has these. */
const databaseOperations = {
  getAlbumItem: items('getAlbumItem'),
  getAlbumItemId: local<Pick<AlbumRow, 'metaId'>, Pick<AlbumRow, '_id'>[]>('getAlbumItemId'),
  getRepeatFile: items('getRepeatFile'),
  getFileMd5: items('getFileMd5'),
  getSamePath: items('getSamePath'),
  getAllFileName: items('getAllFileName'),
  getAllRecycleMetaIds: () => items('getAllRecycleMetaIds')({}),
  getPreUploadInfo: local<{ front_id: number }, Partial<PreUploadRecord>>('getPreUploadInfo'),

  // The empty filter reaches the bridge as the text '{}', which the display-name test in
  // album-utils.test.ts checks.
  getFolderAll: () => folders('getFolderAll')({}),
  getFolderItem: folders('getFolderItem'),
  getFolderItemByName: folders('getFolderItemByName'),
  getNewFolderInfo: folders('getNewFolderInfo'),
  getFolderIdByClientBucketId: local<Pick<FolderRow, 'clientBucketId'>, number>('getFolderIdByClientBucketId'),
  resumeFolder: local<{ _id: number; createTime?: number }>('resumeFolder'),
  resumeFolderByBucketId: local<{ bucketIdList: BucketId[] }>('resumeFolderByBucketId'),
  getNewFolderIndexFromLocal: local<void, number>('getNewFolderIndex'),
  // Callers pass a bare number, and the database receives it wrapped: 7 becomes { index: 7 }.
  updateNewFolderIndex: (index: number) => local('updateNewFolderIndex')({ index }),

  updateDataForMove: local<Local.TransferRequest, Edited<'moveData' | 'repeatFileList'>>('updateDataForMove'),
  updateDataForDelete: local<{ ids: number[]; user_status: number; modifiedTime?: number }>('updateDataForDelete'),
  updateDataForDeleteById: local<Pick<AlbumRow, '_id' | 'user_status'>>('updateDataForDeleteById'),
  updateDataStatus: local<Pick<AlbumRow, 'metaId' | 'user_status'>>('updateDataStatus'),
  updateListStatus: local<{ idList: number[]; user_status: number }>('updateListStatus'),
  updateAlbumItem: local<Pick<AlbumRow, '_id' | 'thumb_data' | 'original_media'>>('updateAlbumItem'),
  updateSaveGroupInfo: local<{ updateDataList: Local.EditedRow[] }>('updateSaveGroupInfo'),
  insertDataForCopy: local('insertDataForCopy'),
  renameRepeatFileInDel: local<Local.Arrival, Local.ArrivalName>('renameRepeatFileInDel'),
  saveAddressInfoById: local<{ _id: number; [column: string]: unknown }>('saveAddressInfoById'),
  // The field sent is `id`, not the `_id` that `updateDataForDeleteById` and `resumeFolder` take.
  deleteAlbumDataById: (id: number) => local('deleteAlbumDataById')({ id }),
  setSaveDir: local<string>('setSaveDir'),
}

/**
 * Names must be unique across the four groups, since a later spread silently replaces an earlier
 * function of the same name. Call functions through this object: the token test replaces
 * `getStsToken` on it.
 */
export const albumApi = { ...serverOperations, ...unanswered, ...mirroredOperations, ...databaseOperations }

/** The rows of `AlbumSync.db`. The sync service owns the schema; these are the columns that the program relies on. */
import { localAddress, withoutScheme } from '@/platform/common/local-address'

export enum MediaType {
  OTHER = 0,
  IMAGE = 1,
  VIDEO = 3,
}

/** The lists of the album's menu. */
export enum NavType {
  ALL = 1,
  CAMERA = 2,
  VIDEO = 3,
  FOLDER = 4,
  IMPORT = 5,
  DELETED = 6,
}

/** An item's `user_status`. */
export enum ItemStatus {
  LIVE = 2,
  RECYCLED = 3,
  RECYCLED_WITH_FOLDER = 4,
  GONE = 5,
}

/** `clientPathMode`: the kind of album on the phone. */
export enum PathMode {
  CAMERA = 1,
  FOLDER = 3,
}

/** `clientSource`: where an item came from. */
export enum ClientSource {
  PHONE = 0,
  WEB = 1,
  DESKTOP = 2,
}

/** The phone's names of its two camera albums. */
export const CAMERA_ALIAS = '相机'
export const VIDEO_ALIAS = '视频'

export type BucketId = number | string
export type GroupId = number | string | null | undefined

/** The database and the cloud write "no group" as the number 0 or as the string "0". */
export const isInGroup = (groupId: GroupId) => !!groupId && groupId !== '0'

/** One picture or video: a row of `AlbumFront`. */
export type AlbumRow = {
  _id: number
  /** The cloud's id; the album path while the cloud doesn't know the item. */
  metaId: string
  fileName: string
  mediaType: MediaType
  groupId: GroupId
  groupType: number
  indexInGroup: number
  clientPathMode: number
  clientPathAlias: string
  clientBucketId: BucketId
  folderId: string
  clientSource: ClientSource
  user_status: ItemStatus
  md5: string
  clientCreateTime: number
  createTime: number | string
  modifiedTime: number
  extAttrMap: string | object | null
  /** The file's path below `save_dir`, which is also its path on the phone. */
  original_data: string
  /** The thumbnail's path below `save_dir`. */
  thumb_data: string
  save_dir: string
  /** The pre-upload record as JSON. */
  original_media: string | null
}

/** One album: a row of `AlbumFolder`. */
export type FolderRow = {
  _id: number
  folderId: string
  folderName: string
  clientPath: string
  /** 1 when the cloud has removed the album. */
  status: number
  createTime: number
  clientPathMode: number
  clientBucketId: BucketId
  clientBucketDisplayName: string
  userStatus: number
}

export interface ItemPaths {
  thumbUrl: string
  originUrl: string
}

export const pathsOf = ({ save_dir, thumb_data, original_data }: AlbumRow): ItemPaths => ({
  thumbUrl: (save_dir ?? '') + (thumb_data ?? ''),
  originUrl: (save_dir ?? '') + (original_data ?? ''),
})

/** A row's `save_dir` may be an address already, and one that the browser refuses. */
export const withScheme = (path: string) => localAddress(withoutScheme(path))

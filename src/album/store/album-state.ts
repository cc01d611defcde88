/** The fields of the store `album`. */
import type { VersionMarks } from '../cloud-replies'
import type { FileCounts } from '../common/requests'
import { NavType, type BucketId, type MediaType } from '../common/rows'
import type { AlbumMap } from './loaded-lists'
import type { MenuEntry } from './menu'

export interface SyncStatus {
  downCurCount: number
  downTotalCount: number
  upCurCount: number
  upTotalCount: number
  /** 1 and 2 while a run lasts, 3 and above once it has ended. */
  process: number
  notifyType: number
  errStatus: string
}

export type PageCache = Record<string, unknown>

export interface AlbumState {
  listAnimate: boolean
  folderList: MenuEntry[]
  selectAlbumMenu: MenuEntry
  allAlbumMap: AlbumMap
  /** By list key, as the two maps around it. */
  countMap: Record<string, FileCounts>
  pageCaches: Record<string, PageCache>
  syncStatus: SyncStatus
  /** The filter of the list of all items; empty for none. */
  allPageMediaType: MediaType | ''
  maxVersion: VersionMarks
  systemConfig: { cleanCycle: number }
  stsToken: string
  /** Ends a ranged upload after its current part. */
  stopUploadFlag: boolean
  uploadindAlbumId: BucketId | undefined
  albumSpaceStatus: boolean
  albumAnimation: boolean
  windowInnerWidth: number
}

export const noSync = (): SyncStatus => ({
  downCurCount: 0,
  downTotalCount: 0,
  upCurCount: 0,
  upTotalCount: 0,
  process: 0,
  notifyType: 0,
  errStatus: '',
})

export const initialAlbumState = (): AlbumState => ({
  listAnimate: true,
  folderList: [],
  selectAlbumMenu: {
    clientBucketId: 0,
    clientPathMode: 0,
    path: '/all',
    navType: NavType.ALL,
    folderId: '1',
    changeable: false,
  },
  allAlbumMap: {},
  countMap: {},
  syncStatus: noSync(),
  allPageMediaType: '',
  maxVersion: {},
  systemConfig: { cleanCycle: 30 },
  stsToken: '',
  pageCaches: {},
  stopUploadFlag: false,
  uploadindAlbumId: undefined,
  albumSpaceStatus: false,
  albumAnimation: false,
  windowInnerWidth: 0,
})

/** What the cloud album answers, as far as the program reads it. */
import type { SpaceDetail } from '@/state/cloud-space'
import type { AlbumRow, FolderRow, NavType } from './common/rows'

export interface StsToken {
  stsToken: string
  /** Its remaining life in milliseconds. */
  stsRemaining: number
}

export interface PreUploadReply {
  metaId: string
  /** The base address of the file service that takes this item's bytes. */
  uploadUrl: string
  partSize: number
}

/** A changed item. It tells its state in `status` or in `user_status`. */
export type MediaChange = Pick<AlbumRow, 'metaId'> &
  Partial<AlbumRow> & {
    status?: number
    state?: number
    navType?: NavType
    /** The list in which the change was made. */
    sourceNavType?: NavType
  }

export type FolderChange = Pick<FolderRow, 'clientBucketId'> & Partial<FolderRow>

export interface ChangesRequest {
  length: number
  version?: Version
}

export type Version = number | string

export interface MediaChanges {
  preVersion?: Version
  metaList?: MediaChange[]
}

export interface FolderChanges {
  preVersion?: Version
  folderList?: FolderChange[]
}

export interface VersionMarks {
  metaVersion?: Version
  folderVersion?: Version
}

/** Of a copy or move that the cloud runs. */
export interface TaskProgress {
  sucCnt: number
  failCnt: number
  sum: number
  error?: unknown
  finish?: boolean
  enoughSpace?: boolean
  suggestWaitMill?: number
}

export interface SpaceFigures extends SpaceDetail {
  /** The bytes saved by storing equal files once. */
  reduceSize: number
  totalSizeLabel: string
  capacitySources: { type: string; label: string }[]
  rateInfo: { details: { type: string; rate: number }[] }
}

export interface SpaceLegend {
  CN: { useSource: Record<string, { label: string; rateColor?: string }> }
}

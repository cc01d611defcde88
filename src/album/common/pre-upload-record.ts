/** The record that describes one file to the cloud album, and its rebuild for an item that came down from there. */
import { ClientSource, MediaType, PathMode, type BucketId, type GroupId } from './rows'

/**
 * This is the body that `albumApi.preUpload` sends. `getPreUploadInfo` reads it back from the
 * database, possibly with fields missing.
 */
export interface PreUploadRecord {
  cameraRefocus?: number
  /** The MD5 of the whole file. */
  checkSum: string
  checkSumVersion: number
  classification: number
  clientBucketDisplayName?: string
  clientBucketId?: BucketId
  clientCreateTime: number
  clientModifiedTime: number
  clientPath?: string
  clientPathAlias?: string
  clientPathMode: PathMode
  clientSource: ClientSource
  createTime?: number
  damagedProgress: boolean
  deviceModel?: string
  dimension?: string
  /** In milliseconds. */
  duration?: number
  /**
   * Both values are text. In a rebuilt record `clientModifiedTime` is in seconds here, while the
   * field of the same name above keeps the cloud's unit.
   */
  extAttrMap: { clientDateAddTime: string; clientModifiedTime: string }
  facing: number
  fileName: string
  fileSize: number
  folderId?: string
  fullView?: number
  groupId: GroupId
  groupType: number
  height: number
  indexInGroup: number
  isLivePhoto: number
  latitude: number
  livePhotoHash?: string
  longitude: number
  md5?: string
  mediaFormat: string
  mediaType: MediaType
  orientation: number
  path?: string
  requestSource: 1
  width: number
}

/** The fields that the rebuilt record takes from the cloud's record as they are. */
// prettier-ignore
const UNCHANGED = [
  'cameraRefocus', 'classification', 'clientBucketDisplayName', 'clientBucketId', 'clientCreateTime', 'clientPath',
  'clientPathAlias', 'deviceModel', 'duration', 'facing', 'fileName', 'folderId', 'fullView', 'height', 'indexInGroup',
  'isLivePhoto', 'latitude', 'livePhotoHash', 'longitude', 'mediaFormat', 'mediaType', 'orientation', 'width',
] as const

/**
 * Derived from the list, so a name added to `UNCHANGED` is both copied and typed, and one that
 * `PreUploadRecord` lacks doesn't compile.
 */
type Unchanged = Pick<PreUploadRecord, (typeof UNCHANGED)[number]>

interface CloudRecord extends Unchanged, Partial<Pick<PreUploadRecord, 'dimension' | 'groupId' | 'groupType'>> {
  /** In milliseconds or in seconds. */
  modifiedTime: number
  extAttrMap?: { clientDateAddTime?: number | string }
  storage: { singleFilePartCheckSum: string; checkSumVersion: number; totalSize: number }
}

/**
 * Times in milliseconds have 13 digits from 2001 until 2286; in seconds, present-day times have
 * ten.
 */
const DIGITS_OF_MILLISECONDS = 13

/**
 * 1682935872123 becomes 1682935872, which itself would be returned unchanged, as is a number of
 * any other length.
 */
const inSeconds = (time: number) => (String(time).length === DIGITS_OF_MILLISECONDS ? Math.floor(time / 1000) : time)

/**
 * Throws when the text isn't JSON. If `storage` is absent, the checksum, its version and the file
 * size come out undefined.
 */
export function getPreUploadInfoFromDownload(json: string): PreUploadRecord {
  const stored: CloudRecord = JSON.parse(json)
  // A listed field that the cloud's record lacks becomes a key holding undefined. The fields after
  // the spread are set here: group values default to 0, and `dimension` is kept for videos alone.
  return {
    ...(Object.fromEntries(UNCHANGED.map((field) => [field, stored[field]])) as Unchanged),
    checkSum: stored.storage?.singleFilePartCheckSum,
    checkSumVersion: stored.storage?.checkSumVersion,
    fileSize: stored.storage?.totalSize,
    clientModifiedTime: stored.modifiedTime,
    clientPathMode: PathMode.FOLDER,
    clientSource: ClientSource.DESKTOP,
    damagedProgress: false,
    dimension: stored.mediaType === MediaType.VIDEO ? stored.dimension : '',
    extAttrMap: {
      clientDateAddTime: String(stored.extAttrMap?.clientDateAddTime ?? ''),
      clientModifiedTime: String(inSeconds(stored.modifiedTime)),
    },
    groupId: stored.groupId || 0,
    groupType: stored.groupType || 0,
    requestSource: 1,
  }
}

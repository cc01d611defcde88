/** Builds the pre-upload record of a local file: of one picked in the page, or of one known by its path. */
import { addBridgeListener } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import type { PhotoTrailer } from '../common/photo-trailer'
import type { PreUploadRecord } from '../common/pre-upload-record'
import { ClientSource, MediaType, PathMode } from '../common/rows'
import * as files from '@/platform/files'
import { mediaTiemFormat } from './dates'
import { getFileTypeToInt, mimeTypeOf } from './file-kinds'
import { log } from './log'
import { getFileMd5, hashProgress, type ImportOptions } from './md5'
import type { LocalFile } from './media-elements'
import {
  analysisFile,
  analysisLocalFile,
  getImagePreUploadParams,
  getImageRequiredParams,
  getRotationForOrientationValue,
  type PictureFacts,
} from './picture-facts'
import { getVideoPreUploadParams, getVideoRequiredParams } from './video-facts'

/**
 * All fields are optional because a picture, a video and any other file each fill a different
 * part, and `buildRecord` supplies the fallbacks for the rest.
 */
type Facts = Partial<PictureFacts & PhotoTrailer> & { duration?: number }

/**
 * The record, the upload headers and the confirmation of a part all take the version from here, so
 * they agree with one another.
 */
export const CHECKSUM_VERSION = 2
const CLASSIFICATION = 127
/**
 * Counted in UTF-16 units and cut from the front: a name of 130 loses its first 10 and keeps its
 * extension.
 */
const LONGEST_NAME = 120
/** What the cloud is told of a file whose size is unknown. */
const FALLBACK_SIZE = { width: 1080, height: 720 }

/** Rejects when the file has gone since it was picked. @public */
export async function isFileExistsForWeb(file: Blob): Promise<void> {
  try {
    // A picked `File` outlives the file on the disk, so only a read reveals that it has gone. One
    // byte is enough.
    await file.slice(0, 1).arrayBuffer()
  } catch (error) {
    // Other read errors are passed over here; the hashing that follows reads the file again and
    // rejects on its own.
    if (error instanceof DOMException && error.name === 'NotFoundError') throw error
  }
}

/** Empty when the import was cancelled meanwhile. @public */
export async function getPreUploadParams(
  file: File,
  options?: ImportOptions,
): Promise<PreUploadRecord | Record<string, never>> {
  await isFileExistsForWeb(file)
  const md5 = await getFileMd5(file, options)
  log('getFileMd5 end.')
  // A cancelled hash still resolves, with the digest of the chunks read so far. That digest must
  // not get into a record.
  if (options?.isCancelImport) return {}

  const type = await mimeTypeOf(file)
  const facts = await readFacts(type, {
    // The trailer is spread last, so its fields win over EXIF fields of the same name.
    picture: async () => ({ ...(await getImagePreUploadParams(file)), ...(await analysisFile(file)) }),
    video: () => getVideoPreUploadParams(file),
  })
  log('get exifInfo end.')
  return buildRecord(file, { type, md5, path: (await files.pathOf(file)) || undefined }, facts)
}

/** @public */
export async function getMacPreUploadParams(file: LocalFile, options?: ImportOptions): Promise<PreUploadRecord> {
  try {
    const md5 = await getLocalFileMd5(file, options)
    const type = await mimeTypeOf(file)
    const facts = await readFacts(type, {
      picture: async () => ({ ...(await getImageRequiredParams(file)), ...(await analysisLocalFile(file)) }),
      video: () => getVideoRequiredParams(file),
    })
    return buildRecord(file, { type, md5, path: file.path }, facts)
  } catch (error) {
    log(`getMacPreUploadParams error: ${error}`, 'error')
    throw error
  }
}

/**
 * The digest arrives through repeated bridge messages. Each carries the fraction done, which
 * advances the import's progress, and the one with a progress of exactly 1 carries the digest.
 */
function getLocalFileMd5({ path, size }: LocalFile, options?: ImportOptions): Promise<string> {
  const advance = hashProgress(size, options)
  return new Promise((resolve, reject) => {
    addBridgeListener('album/getLocalFileMd5', { path }, ({ progress, data = '' }) => {
      // Compared with `undefined` because 0 is a valid progress. A message without any progress
      // means failure.
      if (progress === undefined) return reject('getLocalFileMd5 error')
      advance(progress)
      if (progress === 1) resolve(data)
    })
  })
}

/**
 * Takes functions rather than promises, so that only the reader matching the type runs. Files that
 * are neither picture nor video get no facts.
 */
async function readFacts(type: string, read: Record<'picture' | 'video', () => Promise<Facts>>): Promise<Facts> {
  const mediaType = getFileTypeToInt(type)
  if (mediaType === MediaType.IMAGE) return read.picture()
  return mediaType === MediaType.VIDEO ? read.video() : {}
}

function buildRecord(
  file: File | LocalFile,
  found: { type: string; md5: string; path?: string },
  facts: Facts,
): PreUploadRecord {
  // Drops fractions of a millisecond. A missing or zero time becomes the present.
  const clientModifiedTime = Math.trunc(file.lastModified ?? 0) || Date.now()
  // An absent or unreadable date gives 0 and so falls back to the modification time. Videos pass
  // through here too, as `timeZoneFormat` has already turned their date into local time.
  const clientCreateTime = mediaTiemFormat(facts.DateTimeOriginal) || clientModifiedTime
  // With an unknown width, `width` and `height` become 1080 and 720, while `dimension` stays
  // undefined instead of repeating the made-up size.
  return {
    fileName: file.name.slice(-LONGEST_NAME),
    fileSize: file.size,
    path: found.path,
    md5: found.md5,
    checkSum: found.md5,
    checkSumVersion: CHECKSUM_VERSION,
    mediaFormat: found.type,
    mediaType: getFileTypeToInt(found.type),

    createTime: Date.now(),
    clientCreateTime,
    clientModifiedTime,
    extAttrMap: { clientDateAddTime: String(clientCreateTime), clientModifiedTime: String(clientModifiedTime) },

    width: facts.ImageWidth || FALLBACK_SIZE.width,
    height: facts.ImageHeight || FALLBACK_SIZE.height,
    dimension: facts.ImageWidth ? `${facts.ImageWidth}x${facts.ImageHeight}` : undefined,
    duration: facts.duration,
    orientation: getRotationForOrientationValue(facts.Orientation),
    longitude: facts.longitude ?? 0,
    latitude: facts.latitude ?? 0,
    deviceModel: facts.Model,
    cameraRefocus: facts.vendorCode,
    fullView: facts.fullview,
    livePhotoHash: facts.hashBytes,

    classification: CLASSIFICATION,
    clientPathMode: PathMode.FOLDER,
    clientSource: isWeb ? ClientSource.WEB : ClientSource.DESKTOP,
    damagedProgress: false,
    facing: 0,
    groupId: '0',
    groupType: 0,
    indexInGroup: 0,
    isLivePhoto: 0,
    requestSource: 1,
  }
}

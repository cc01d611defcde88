/** What the album needs to know about a file, and its way into the cloud: `import * as albumUtils from` this file. */
export { getNoRepeatName } from './common/names'
export { getPreUploadInfoFromDownload } from './common/pre-upload-record'
export { getNoRepeatClientBucketDisplayName, hashCode } from './utils/buckets'
export { mediaTiemFormat, timeZoneFormat } from './utils/dates'
export { getFileType, getFileTypeToInt } from './utils/file-kinds'
export { ChunkedMd5, getFileMd5 } from './utils/md5'
export {
  analysisFile,
  analysisLocalFile,
  getFileExifInfo,
  getIamgeWidthAndHeight,
  getImagePreUploadParams,
  getLongitudeAndLatitudeByExifInfo,
  getRotationForOrientationValue,
} from './utils/picture-facts'
export { getMacPreUploadParams, getPreUploadParams, isFileExistsForWeb } from './utils/pre-upload'
export { quorSyncChange } from './utils/sync-change'
export { base64ToBlob, image2Image, video2Image } from './utils/thumbnails'
export { getValidStsToken } from './utils/upload-token'
export { rangeFileUpload, simpleFileUpload, thumbImageUpload } from './utils/uploads'
export { getVideoInfo, getVideoMetadata, getVideoPreUploadParams } from './utils/video-facts'

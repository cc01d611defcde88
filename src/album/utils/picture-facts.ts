/** What a picture tells about itself: EXIF tags, position, rotation, size and the phone's group trailer. */
import { hybridBridgeAsync } from '@/base/bridge'
import { readTrailer, TAIL_BYTES, type PhotoTrailer } from '../common/photo-trailer'
import { exifBlockOf, isHeic } from './exif-block'
import { log } from './log'
import { bytesOf, LoadError, sizeOf, withImage, type LocalFile } from './media-elements'

export interface ExifTags {
  Model?: string
  /** As "2023:05:01 10:11:12", in the camera's local time. */
  DateTimeOriginal?: string
  Orientation?: number
  ImageWidth?: number
  ImageHeight?: number
  /** Degrees, minutes and seconds. */
  GPSLongitude?: number[]
  GPSLatitude?: number[]
  GPSLongitudeRef?: string
  GPSLatitudeRef?: string
}

export type PictureFacts = ExifTags & { longitude: number; latitude: number }

const ROTATIONS: Record<number, number> = { 6: 90, 3: 180, 8: 270 }

/** Empty for a picture without EXIF data. Rejects when the file can't be read. @public */
export async function getFileExifInfo(picture: Blob | HTMLImageElement): Promise<ExifTags> {
  const bytes = await (picture instanceof Blob ? picture : await fetch(picture.src)).arrayBuffer()
  const tags = await readTags(bytes)
  const block = isEmpty(tags) && exifBlockOf(bytes)
  return block ? readTags(block) : tags
}

const isEmpty = (tags: ExifTags) => !Object.keys(tags).length

async function readTags(bytes: ArrayBuffer): Promise<ExifTags> {
  const { parse } = await import('exifr')
  // The reader refuses the formats that it doesn't know, such as GIF and BMP.
  const tags = await parse(bytes, { reviveValues: false, translateValues: false }).catch(() => undefined)
  const { errors: _damagedBlocks, ExifImageWidth, ExifImageHeight, ...others } = tags ?? {}
  return { ...(ExifImageWidth && { ImageWidth: ExifImageWidth, ImageHeight: ExifImageHeight }), ...others }
}

/** @public */
export function getLongitudeAndLatitudeByExifInfo(tags: ExifTags) {
  const longitude = degrees(tags.GPSLongitude, tags.GPSLongitudeRef === 'W')
  const latitude = degrees(tags.GPSLatitude, tags.GPSLatitudeRef === 'S')
  return Number.isFinite(longitude + latitude) ? { longitude, latitude } : { longitude: 0, latitude: 0 }
}

function degrees(parts: number[] | undefined, isNegative: boolean): number {
  const [whole = NaN, minutes = NaN, seconds = NaN] = Array.isArray(parts) ? parts : []
  return (isNegative ? -1 : 1) * (whole + minutes / 60 + seconds / 3600)
}

/** Mirrored pictures count as not rotated. */
export const getRotationForOrientationValue = (orientation = 1) => ROTATIONS[orientation] ?? 0

/** Zeros for a picture that the browser can't decode. @public */
export function getIamgeWidthAndHeight(file: Blob) {
  return withImage(file, sizeOf).catch((error) => {
    log(error instanceof LoadError ? 'image load error.' : `getIamgeWidthAndHeight error: ${error}`, 'error')
    return { width: 0, height: 0 }
  })
}

const factsOf = (tags: ExifTags, { width, height }: { width: number; height: number }): PictureFacts => ({
  ...tags,
  ...getLongitudeAndLatitudeByExifInfo(tags),
  ImageWidth: width || tags.ImageWidth,
  ImageHeight: height || tags.ImageHeight,
})

export async function getImagePreUploadParams(file: File): Promise<PictureFacts> {
  try {
    const [tags, size] = await Promise.all([getFileExifInfo(file), getIamgeWidthAndHeight(file)])
    // Either will do: a screenshot has no tags. A sound HEIC photo may have neither, as the browser can't decode it.
    const isReadable = size.width || !isEmpty(tags) || (await isHeic(file))
    if (!isReadable) throw new Error(`The picture '${file.name}' cannot be read.`)
    return factsOf(tags, size)
  } catch (error) {
    log(`getImagePreUploadParams error: ${error}`, 'error')
    throw error
  }
}

/** The same facts of a picture that is known by its path. */
export async function getImageRequiredParams(picture: LocalFile): Promise<PictureFacts> {
  try {
    const file = await bytesOf(picture)
    const tags = await getFileExifInfo(file)
    // The browser can't decode every sound photo: no TIFF, for one.
    const isSound = !isEmpty(tags) || (await isHeic(file))
    const size = await (isSound ? getIamgeWidthAndHeight(file) : withImage(file, sizeOf))
    return factsOf(tags, size)
  } catch (error) {
    log(`getImageRequiredParams ${error instanceof LoadError ? 'img load error.' : `error: ${error}`}`, 'error')
    throw 'getImageRequiredParams error'
  }
}

export async function analysisFile(file: Blob): Promise<Partial<PhotoTrailer>> {
  const tail = new Uint8Array(await file.slice(-TAIL_BYTES).arrayBuffer())
  return tail.length < TAIL_BYTES ? {} : readTrailer(tail)
}

export async function analysisLocalFile({ path }: { path: string }): Promise<Partial<PhotoTrailer>> {
  const { data } = await hybridBridgeAsync('album/analysisLocalFile', { path })
  if (data !== 'error') return data
  log('analysisLocalFile error.', 'error')
  return {}
}

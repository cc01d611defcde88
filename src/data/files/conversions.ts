/** Conversions between data URLs, files, bytes, pictures and videos. */
import { expectFirstFrame } from './first-frame'

/** A browser may put off loading a video for good, as in a tab that is not shown. */
const VIDEO_LOAD_MS = 30_000

const ROTATION_BY_ORIENTATION: Partial<Record<number, number>> = { 3: 180, 6: 90, 8: 270 }

export function base64ToBlob(dataUrl: string, type?: string): Blob {
  const comma = dataUrl.indexOf(',')
  const text = atob(dataUrl.slice(comma + 1))
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return new Blob([bytes], { type: type || /^[^:]*:([^;]*);/.exec(dataUrl.slice(0, comma))?.[1] })
}

export function base64ToFile(dataUrl: string, name: string, type?: string): File {
  const blob = base64ToBlob(dataUrl, type)
  return new File([blob], name, { type: blob.type })
}

type ReaderEvent = ProgressEvent<FileReader>

/** @public */
export function loadFileReaderPromise(file: Blob, progress?: (event: ReaderEvent) => void): Promise<ReaderEvent> {
  return new Promise((onload, onerror) => {
    Object.assign(new FileReader(), { onload, onerror, onprogress: progress }).readAsArrayBuffer(file)
  })
}

/** False when the file can't be read. @public */
export function fileToArrayBuffer(file: Blob, progress?: (event: ReaderEvent) => void): Promise<ArrayBuffer | false> {
  return loadFileReaderPromise(file, progress).then(
    ({ target }) => target!.result as ArrayBuffer,
    () => false,
  )
}

export function urltoImage(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, onerror) => {
    const image: HTMLImageElement = Object.assign(new Image(), { onload: () => resolve(image), onerror, src: url })
  })
}

/** A picture of width 0 when the file is none. */
export async function getImageFromFile(file: Blob): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(file)
  const image = await urltoImage(url).catch(() => new Image())
  URL.revokeObjectURL(url)
  return image
}

/** An empty video element when the file can't be played. */
export async function getVideoFromFile(file: Blob): Promise<HTMLVideoElement> {
  const src = URL.createObjectURL(file)
  const video = Object.assign(document.createElement('video'), { hidden: true, preload: 'auto', controls: true, src })
  const firstFrame = expectFirstFrame(video)
  let limit: ReturnType<typeof setTimeout> | undefined
  const isLoaded = await new Promise<boolean>((resolve) => {
    video.addEventListener('canplaythrough', () => resolve(true))
    video.addEventListener('error', () => resolve(false))
    limit = setTimeout(() => resolve(false), VIDEO_LOAD_MS)
  })
  clearTimeout(limit)
  if (isLoaded) await firstFrame()
  URL.revokeObjectURL(src)
  return isLoaded ? video : document.createElement('video')
}

/** In degrees, by the picture's EXIF orientation. */
export async function getRotateFromFile(file: Blob): Promise<number> {
  try {
    const { orientation } = await import('exifr')
    return ROTATION_BY_ORIENTATION[(await orientation(await file.arrayBuffer())) ?? 1] ?? 0
  } catch {
    return 0
  }
}

/** As JPEG. */
export function imagetoBlob(image: HTMLImageElement, quality = 1): Promise<Blob> {
  const canvas = new OffscreenCanvas(image.width, image.height)
  canvas.getContext('2d')!.drawImage(image, 0, 0, image.width, image.height)
  return canvas.convertToBlob({ type: 'image/jpeg', quality })
}

/** Has the browser download an address under this name. */
export function adownload(url: string, name: string) {
  const link = Object.assign(document.createElement('a'), { href: url, download: name, hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
}

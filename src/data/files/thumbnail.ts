/** Measures the picture or video of an upload task, and draws its thumbnail. */
import { getImageFromFile, getVideoFromFile } from './conversions'
import { MetaType, type UploadingFile } from './upload-task'

const UNKNOWN = { width: 1280, height: 720, duration: 1000 }
const BOX_PIXELS = 270
/** The thumbnail has twice the pixels that it is shown with. */
const DENSITY = 2
const BACKGROUND = '#f5f5f5'

export async function measure(task: UploadingFile) {
  if (task.metaType === MetaType.Picture) {
    const { width, height } = await getImageFromFile(task.file)
    task.width = width || UNKNOWN.width
    task.height = height || UNKNOWN.height
  } else if (task.metaType === MetaType.Video) {
    const video = await getVideoFromFile(task.file)
    task.width = video.videoWidth || UNKNOWN.width
    task.height = video.videoHeight || UNKNOWN.height
    task.duration = (Number.isFinite(video.duration) && video.duration * 1000) || UNKNOWN.duration
    release(video)
  }
}

/** A PNG data URL; empty for other files, and for a picture that can't be decoded. Sets the task's `thumbStyle`. */
export async function getThumbnailBase64(task: UploadingFile): Promise<string> {
  if (task.metaType === MetaType.Picture) {
    const image = await getImageFromFile(task.file)
    return image.width ? draw(task, image) : ''
  }
  if (task.metaType !== MetaType.Video) return ''
  const video = await getVideoFromFile(task.file)
  const thumbnail = draw(task, video)
  release(video)
  return thumbnail
}

function draw(task: UploadingFile, source: CanvasImageSource): string {
  const longer = Math.max(task.width, task.height, BOX_PIXELS)
  // Six digits, as CSS writes lengths.
  const fit = (side: number) => Number(((side * BOX_PIXELS) / longer).toPrecision(6))
  const pixels = (side: number) => Math.max(1, Math.floor(fit(side))) * DENSITY
  task.thumbStyle = `w${fit(task.width)}h${fit(task.height)}`
  const size = { width: pixels(task.width), height: pixels(task.height) }
  const canvas = Object.assign(document.createElement('canvas'), size)
  const context = canvas.getContext('2d')!
  context.fillStyle = BACKGROUND
  context.fillRect(0, 0, size.width, size.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, 0, 0, size.width, size.height)
  return canvas.toDataURL('image/png')
}

/** Frees the decoder at once: a page may only have so many. */
function release(video: HTMLVideoElement) {
  video.removeAttribute('src')
  video.load()
}

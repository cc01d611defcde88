/** Draws the thumbnail of a picture and the cover of a video, as data addresses. Neither ever fails. */
import { log } from './log'
import { LoadError, sizeOf, withImage, withVideo, type MediaSource } from './media-elements'

/**
 * In canvas pixels. The height has no limit of its own.
 */
const WIDEST = 500
/** An encoded picture shorter than this may be the blank canvas, because the browser hadn't finished decoding. */
const SUSPICIOUSLY_SHORT = 5000

/** Gray hills under a sun. */
const DEFAULT_THUMBNAIL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAADAAAAAwCAMAAABg3Am1AAAACVBMVEXl5+q9w8q4vsYPGi+cAAAAe0lEQVRIx+2UQQqAMAwEs/v/R6u0aBVrnILgoXMr7JA0pI2YTMaQhfLeoHlQQ4aGqRAjgtCtVQBjChj/CNwD7RrNPfi61fWBBRojU33Zt+z96BBUBpZ054b9+DK/Bp0J7iAqmOZ7xoNw15RsVsJmxrlAlMdf+2Efx+SXLIk7Apubu1cLAAAAAElFTkSuQmCC'

/**
 * Scales down to `WIDEST` but never up: 4000x3000 becomes 500x375, and 300x200 stays as it is.
 * Throws when it can't draw, which both callers turn into the default thumbnail.
 */
function draw(source: CanvasImageSource, size: { width: number; height: number }, type: string, background?: string) {
  if (!size.width || !size.height) throw new Error('The picture has no size')
  const canvas = document.createElement('canvas')
  canvas.width = Math.min(size.width, WIDEST)
  // A very flat picture would round down to no height, and an empty canvas encodes to no picture:
  // 10000x10 gives 0.5, hence 0, raised to 1.
  canvas.height = Math.max(1, Math.floor((size.height * canvas.width) / size.width))
  try {
    const context = canvas.getContext('2d')
    if (!context) throw new Error('There is no drawing surface')
    // JPEG has no transparency, so without a fill the clear areas would come out black.
    if (background) {
      context.fillStyle = background
      context.fillRect(0, 0, canvas.width, canvas.height)
    }
    context.drawImage(source, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL(type)
  } finally {
    // Runs after the address has been encoded, and lets the pixel memory go without waiting for
    // garbage collection.
    canvas.width = 0
  }
}

export function image2Image(source: MediaSource, type = 'image/png'): Promise<string> {
  return withImage(source, (image) => {
    const onWhite = () => draw(image, sizeOf(image), type, '#FFFFFF')
    const first = onWhite()
    // Tried just once more, as a plain picture is rightly short; the second result counts whatever
    // its length. Both draws must happen inside `withImage`, which clears the image afterwards.
    return first.length < SUSPICIOUSLY_SHORT ? onWhite() : first
  }).catch((error) => {
    if (error instanceof LoadError) log('image2Image img error, use default thumb.', 'error')
    else log(`image2Image createImgCover error, use default thumb. [${error}]`, 'error')
    return DEFAULT_THUMBNAIL
  })
}

export function video2Image(source: MediaSource): Promise<string> {
  // Waits for `loadeddata` because metadata alone gives a size but no frame to draw.
  return withVideo(source, 'loadeddata', (video, { type }) => {
    if (type === 'canplaythrough') log(`video2Image oncanplaythrough. [${type}]`)
    const cover = draw(video, { width: video.videoWidth, height: video.videoHeight }, 'image/jpeg')
    log('video2Image createVideoCover success.')
    return cover
  }).catch((error) => {
    if (error instanceof LoadError) log('video2Image video load error, use default thumb.', 'error')
    else log(`video2Image createVideoCover error. [${error}]`, 'error')
    return DEFAULT_THUMBNAIL
  })
}

export function base64ToBlob(dataAddress = '', type?: string): Blob {
  // `atob` gives one character per byte, so "data:image/png;base64,AAEC" becomes the bytes 0, 1
  // and 2. An address without a comma yields an empty blob.
  const bytes = Uint8Array.from(atob(dataAddress.split(',')[1] ?? ''), (character) => character.charCodeAt(0))
  return new Blob([bytes], { type })
}

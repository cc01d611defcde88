/** Has the browser decode a picture or a video, and releases it afterwards. */
import { expectFirstFrame } from '@/data/files/first-frame'
import * as files from '@/platform/files'

/** A file that the page knows by its path only. */
export interface LocalFile {
  name: string
  size: number
  type?: string
  path: string
  sourceUrl: string
  lastModified?: number
}

export type MediaSource = Blob | LocalFile

/** A picture shown through `localapp://` could neither be read nor drawn into a canvas, so the file is opened. */
export const bytesOf = async (source: MediaSource): Promise<Blob> =>
  source instanceof Blob ? source : files.open(source.path)

/** The browser can't decode the source. */
export class LoadError extends Error {}

async function withAddress<T>(source: MediaSource | string, use: (address: string) => Promise<T>): Promise<T> {
  if (typeof source === 'string') return use(source)
  const address = URL.createObjectURL(await bytesOf(source))
  return use(address).finally(() => URL.revokeObjectURL(address))
}

/** Resolves with the first of the events. */
function load(element: HTMLImageElement | HTMLVideoElement, address: string, events: string[]): Promise<Event> {
  return new Promise((resolve, reject) => {
    for (const name of events) element.addEventListener(name, resolve)
    element.addEventListener('error', () => reject(new LoadError('The file cannot be decoded')))
    element.src = address
  })
}

export function withImage<T>(source: MediaSource, use: (image: HTMLImageElement) => T): Promise<T> {
  return withAddress(source, async (address) => {
    const image = new Image()
    try {
      await load(image, address, ['load'])
      return use(image)
    } finally {
      image.removeAttribute('src')
    }
  })
}

export const sizeOf = (image: HTMLImageElement) => ({
  width: image.naturalWidth || image.width,
  height: image.naturalHeight || image.height,
})

/** Calls `use` at the event, or when the video can play through, whichever comes first. */
export function withVideo<T>(
  source: MediaSource | string,
  event: 'loadedmetadata' | 'loadeddata',
  use: (video: HTMLVideoElement, event: Event) => T,
): Promise<T> {
  return withAddress(source, async (address) => {
    const video = Object.assign(document.createElement('video'), { muted: true, autoplay: true })
    try {
      const firstFrame = expectFirstFrame(video)
      const loaded = await load(video, address, [event, 'canplaythrough'])
      if (event === 'loadeddata') await firstFrame()
      return use(video, loaded)
    } finally {
      // Only loading anew makes the element give its decoder back.
      video.removeAttribute('src')
      video.load()
    }
  })
}

/** Tries a file off the screen before a block shows it. */
import { sourcePath } from '@/data/files/source-path'
import { isLocalAddress } from '@/platform/common/local-address'
import { fileManager } from '../shared/resources'

/** The picture's natural width; undefined when it doesn't load. */
export function probePicture(address: string): Promise<number | undefined> {
  return new Promise((resolve) => {
    const picture = new Image()
    picture.onload = () => resolve(picture.naturalWidth)
    picture.onerror = () => resolve(undefined)
    picture.src = address
  })
}

export interface MediaFacts {
  width: number
  height: number
  /** In seconds. */
  duration: number
}

type Stage = 'loadedmetadata' | 'loadeddata' | 'canplaythrough'

/** Loads sound or video up to that stage; undefined when the browser can't play it. */
export async function probeMedia(source: string | Blob, stage: Stage): Promise<MediaFacts | undefined> {
  const media = Object.assign(document.createElement('video'), { preload: 'auto' })
  const address = typeof source === 'string' ? source : URL.createObjectURL(source)
  const isLoaded = await new Promise<boolean>((resolve) => {
    media.addEventListener(stage, () => resolve(true))
    media.addEventListener('error', () => resolve(false))
    media.src = address
  })
  const duration = Number.isFinite(media.duration) ? media.duration : 0
  const facts = { width: media.videoWidth, height: media.videoHeight, duration }
  // A page may only have so many players, and one that is merely forgotten stays for a long time.
  media.removeAttribute('src')
  media.load()
  if (typeof source !== 'string') URL.revokeObjectURL(address)
  return isLoaded ? facts : undefined
}

export const isLocalFile = (address: string) => isLocalAddress(address) || address.startsWith('file://')

/** Reads none of the file. */
export async function isFileThere(address: string): Promise<boolean> {
  if (isLocalFile(address)) return Boolean(await fileManager()?.statFile(sourcePath(address)))
  const reply = await fetch(address).catch(() => undefined)
  await reply?.body?.cancel()
  return reply?.status === 200
}

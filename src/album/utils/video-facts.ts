/** A video's size, length and date. */
import analyserAddress from 'mediainfo.js/MediaInfoModule.wasm?url'
import { hybridBridgeAsync } from '@/base/bridge'
import { errorText } from '@/base/common/error-text'
import { VideoAnalyser, type VideoFacts } from '../common/video-analyser'
import { timeZoneFormat } from './dates'
import { log } from './log'
import { LoadError, withVideo } from './media-elements'

/**
 * One analyser serves the whole module. The library is imported inside the function, so it loads
 * only once the analyser calls for it, and `locateFile` points it to the address under which the
 * bundler serves the WebAssembly file.
 */
const analyser = new VideoAnalyser(async () => {
  const { default: create } = await import('mediainfo.js')
  return create({ format: 'object', locateFile: () => analyserAddress })
})

/** As the browser's player sees it; zeros for a video that it can't play. @public */
export function getVideoInfo(source: string | Blob): Promise<VideoFacts> {
  // Thrown directly and not as a rejection, since the function isn't async.
  if (typeof source !== 'string' && !(source instanceof Blob)) throw new Error('getVideoInfo error: param error.')
  return withVideo(source, 'loadedmetadata', ({ videoWidth, videoHeight, duration }, { type }) => {
    log(type === 'loadedmetadata' ? 'getVideoInfo onloadedmetadata.' : `getVideoInfo oncanplaythrough. [${type}]`)
    return { width: videoWidth, height: videoHeight, duration }
  }).catch((error) => {
    log(error instanceof LoadError ? 'videoObj load error.' : `getVideoInfo error: ${error}`, 'error')
    return { width: 0, height: 0, duration: 0 }
  })
}

/**
 * Replaces the tagged date, so a missing or unreadable one becomes an empty string.
 */
const inLocalTime = (facts: Partial<VideoFacts>) => ({
  ...facts,
  DateTimeOriginal: timeZoneFormat(facts.DateTimeOriginal),
})

/** As the file's own tags say; empty when they can't be read. @public */
export async function getVideoMetadata(file?: File): Promise<Partial<VideoFacts> | undefined> {
  if (!file) return undefined
  // The analyser asks for ranges, so the video needn't be in memory whole. `slice` stops at the
  // end of the file, so the last range may come back shorter than asked.
  const read = async (length: number, offset: number) =>
    new Uint8Array(await file.slice(offset, offset + length).arrayBuffer())
  try {
    return inLocalTime(await analyser.analyse(file.size, read))
  } catch (error) {
    log(`getVideoMetadata error. ${file.name}: [${errorText(error)}]`, 'error')
    // Unreadable tags don't stop an upload: `forUpload` turns the empty object into zeros and an
    // empty date, for which `buildRecord` has fallbacks.
    return {}
  }
}

/**
 * Renames the size to the fields that pictures use, and turns seconds into whole milliseconds:
 * 12.3456 becomes 12346.
 */
function forUpload({ width = 0, height = 0, duration = 0, DateTimeOriginal = '' }: Partial<VideoFacts> = {}) {
  return { ImageWidth: width, ImageHeight: height, duration: Math.round(1000 * duration), DateTimeOriginal }
}

export const getVideoPreUploadParams = async (file: File) => forUpload(await getVideoMetadata(file))

/** The same facts of a video that is known by its path. */
export async function getVideoRequiredParams({ path }: { path: string }) {
  const reply = await hybridBridgeAsync('album/getVideoMetadata', { path })
  // No reply at all rejects, whereas a reply without `date` counts as a video without tags and
  // gives zeros.
  if (!reply) throw 'getVideoMetadata error.'
  return forUpload(inLocalTime(reply.date || {}))
}

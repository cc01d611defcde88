/** What the main process reads out of a local file for the page: status, digest, trailer, a video's metadata. */
import { open, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { contentType } from 'mime-types'
import * as disk from '@/platform/main/files/disk'
import { MD5_CHUNK_BYTES, type ChosenItem, type FileStatus } from '../../common/bridge'
import { endsLikePlainJpeg, readTrailer, TAIL_BYTES } from '../../common/photo-trailer'
import { VideoAnalyser } from '../../common/video-analyser'
import { failed, log } from './log'

const ERROR = { data: 'error' } as const

/**
 * The function passed in loads the library by a dynamic import, so importing this module doesn't
 * load it yet. All calls of getVideoMetadata share this one analyser.
 */
const analyser = new VideoAnalyser(async () => (await import('mediainfo.js')).default({ format: 'object' }))

/**
 * Any failure of stat counts as absence, a denied permission as much as a missing file. A folder
 * counts as existing.
 */
export const exists = (path: string) => stat(path).then(Boolean, () => false)

export async function existsFile({ selectList }: { selectList: ChosenItem[] }) {
  // The answers stand in the order of the items, so the index links both. Each item lands in
  // exactly one of the two lists.
  const found = await Promise.all(selectList.map(({ originPath }) => exists(originPath)))
  return { existsList: selectList.filter((_, at) => found[at]), noExistsList: selectList.filter((_, at) => !found[at]) }
}

export async function getLocalFileStatInfo({ filePath }: { filePath: string }): Promise<{ stat?: FileStatus }> {
  try {
    const status = await stat(filePath)
    // The dates are getters, which a spread leaves out.
    const { atime, mtime, ctime, birthtime } = status
    // The type follows from the extension alone, not from the content: ".jpg" gives "image/jpeg",
    // and an unknown or missing extension gives false.
    const record = { ...status, atime, mtime, ctime, birthtime, type: contentType(extname(filePath)) }
    return { stat: record }
  } catch (error) {
    failed('getLocalFileStatInfo err', error)
    return {}
  }
}

/** Resolves with "error" for anything but a regular file that can be read. */
async function readFile<T>(
  method: string,
  path: string,
  read: (size: number) => Promise<T>,
): Promise<T | typeof ERROR> {
  try {
    const status = await stat(path)
    // Without the await, a rejection of the callback would bypass the catch below and reach the
    // caller instead of becoming ERROR.
    if (status.isFile()) return await read(status.size)
    log(`${method} err: not file, path: [${path}]`, 'error')
  } catch (error) {
    failed(`${method} err`, error)
  }
  return ERROR
}

/** Reports the progress after each chunk but the last. */
export function getLocalFileMd5(path: string, report: (progress: number) => void) {
  return readFile('getLocalFileMd5', path, async (size) => {
    const chunks = Math.ceil(size / MD5_CHUNK_BYTES)
    let reported = 0
    const data = await disk.md5(path, undefined, {
      onProgress({ loaded }) {
        // The cap leaves the last step to the returned progress of 1. A file of 2.5 chunks has 3
        // steps, so 1/3 and 2/3 are reported here. For an empty file the cap is -1, and nothing is
        // reported.
        const done = Math.min(Math.floor(loaded / MD5_CHUNK_BYTES), chunks - 1)
        // One call may cover several chunks; the loop then still reports each of them in turn.
        while (reported < done) report(++reported / chunks)
      },
    })
    return { progress: 1, data }
  })
}

export function analysisLocalFile({ path }: { path: string }) {
  return readFile('analysisLocalFile', path, async (size) => {
    // A shorter file would give a negative offset below. The throw ends in readFile, which logs it
    // and answers ERROR.
    if (size < TAIL_BYTES) throw new Error(`${size} bytes are too few for a trailer`)
    const tail = await disk.read(path, size - TAIL_BYTES, TAIL_BYTES)
    // This is only logged. The tail is still handed to readTrailer, and its result is returned.
    if (endsLikePlainJpeg(tail)) failed('analysisLocalFile err', "checkAudioSeek, it's not a jpg with audio")
    return { data: readTrailer(tail) }
  })
}

export async function getVideoMetadata({ path }: { path?: string }) {
  if (!path) {
    log(`getVideoMetadata error. path empty: [${path}]`, 'error')
    return { date: '' } as const
  }
  log(`getVideoMetadata path: [${path}]`)
  try {
    // Read before the analysis, which may change isCreated: "info 1" means that the analyser was
    // there before this call.
    const label = analyser.isCreated ? 'info 1' : 'info 2'
    const date = await analyseVideo(path)
    log(`getVideoMetadata ${label}: [${JSON.stringify(date)}]`)
    return { date }
  } catch (error) {
    failed('getVideoMetadata error', error)
    return { date: {} }
  }
}

async function analyseVideo(path: string) {
  const file = await open(path)
  try {
    // The await keeps the file open until the analysis has ended; without it, the finally block
    // would close it during the first reads.
    return await analyser.analyse((await file.stat()).size, async (length, offset) => {
      // Near the end of the file fewer bytes can arrive than were asked for. The rest of the
      // buffer is still zeros, so it is cut off.
      const { buffer, bytesRead } = await file.read(new Uint8Array(length), 0, length, offset)
      return buffer.subarray(0, bytesRead)
    })
  } finally {
    await file.close()
  }
}

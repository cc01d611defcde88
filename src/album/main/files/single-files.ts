/** The bridge methods that write, move or remove one file at a path that the page names. */
import { stat, unlink, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { errorText } from '@/base/common/error-text'
import { completeFile } from '@/platform/main/temporary-paths'
import * as disk from '@/platform/main/files/disk'
import type { Failure, FileTransfer } from '../../common/bridge'
import { copyPhoto, failedStream } from './copy'
import { failed, log } from './log'
import { pathWithoutStepBack } from './page-path'

const OK = { message: 'ok' } as const

export async function makeDir({ pathArr }: { pathArr: string[] }): Promise<{ code: 1 } | Failure> {
  try {
    // The first failure ends the loop, and the folders made before it stay.
    for (const folder of pathArr) await disk.makeFolder(folder)
    return { code: 1 }
  } catch (error) {
    return failed('makeDir error', error)
  }
}

/** A cancelled copy ends as "ok" too: the page knows of its own cancel. */
export async function copyData({ originPath, savePath }: FileTransfer, job: disk.Job): Promise<typeof OK | Failure> {
  try {
    await copyPhoto(pathWithoutStepBack(originPath), pathWithoutStepBack(savePath), job)
  } catch (error) {
    // The state of the signal decides, not the kind of error: whatever fails after the abort
    // counts as cancelled.
    if (!job.signal?.aborted) return failed(`copyData ${failedStream(error, originPath)} error`, error)
    log('copyData albumCancelImport')
  }
  log('copyData writeStream close')
  return OK
}

export async function moveData({ originPath, savePath }: FileTransfer): Promise<Partial<Failure>> {
  try {
    // Both paths are checked inside the try, so a refused one is answered as a failure and nothing
    // is renamed.
    await disk.rename(pathWithoutStepBack(originPath), pathWithoutStepBack(savePath))
    log('moveData rename end: [ok]')
    return {}
  } catch (error) {
    return failed('moveData error', error)
  }
}

export async function getThumb({ savePath, buffer }: { savePath: string; buffer: Uint8Array }) {
  try {
    await disk.makeFolder(dirname(pathWithoutStepBack(savePath)))
    // The check above returns the path unchanged or throws, so it covers this use of savePath too.
    // The bytes go to a temporary path first, and completeFile brings them to their final name.
    await completeFile(savePath, (temporary) => writeFile(temporary, buffer))
    return OK
  } catch (error) {
    return failed('getThumb write error', error)
  }
}

export async function removeFile({ path }: { path: string }): Promise<{ data: 'ok' | 'error' }> {
  const refuse = (reason: string) => {
    log(`removeFile ${reason}, path: [${path}]`, 'error')
    return { data: 'error' } as const
  }
  // Tells the catch which call failed. A path refused for a step back is logged under "stat" as
  // well.
  let step = 'stat'
  try {
    // Folders are refused here. A missing file makes stat throw, so removing the same path twice
    // answers "error" the second time. As stat follows links, a link to a file passes, and unlink
    // then removes the link, not the file behind it.
    if (!(await stat(pathWithoutStepBack(path))).isFile()) return refuse('unlink err: not file')
    step = 'unlink'
    await unlink(path)
  } catch (error) {
    return refuse(`${step} err: [${errorText(error)}]`)
  }
  log(`removeFile success: [${path}]`)
  return { data: 'ok' }
}

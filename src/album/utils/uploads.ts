/** Sends an item's bytes to the file service that the pre-upload reply names: its thumbnail, and the file whole or in parts. */
import * as files from '@/platform/files'
import { albumApi } from '../album-api'
import type { RequestHeaders } from '../album-requests'
import type { PreUploadReply } from '../cloud-replies'
import type { PreUploadRecord } from '../common/pre-upload-record'
import { MediaType } from '../common/rows'
import { useAlbumStore } from '../store/album-store'
import { log } from './log'
import { getFileMd5 } from './md5'
import { bytesOf, type MediaSource } from './media-elements'
import { CHECKSUM_VERSION } from './pre-upload'
import { base64ToBlob, image2Image, video2Image } from './thumbnails'
import { getValidStsToken } from './upload-token'

/** The file service has these bytes already, and wants them confirmed instead. */
const PART_IS_THERE = 25_999

async function headersFor({ metaId }: PreUploadReply, checksum: string): Promise<RequestHeaders> {
  return {
    // The HTTP client replaces this with the form's own type.
    'Content-Type': 'application/x-www-form-urlencoded',
    'x-yun-ststoken': await getValidStsToken(),
    'x-yun-metaid': metaId,
    'x-yun-checksum': checksum,
    'x-yun-checksum-version': CHECKSUM_VERSION,
    'x-yun-mode': 0,
  }
}

function formOf(bytes: Blob): FormData {
  const form = new FormData()
  form.append('file', bytes)
  return form
}

/** A failure carries the request's `headers`, from which the caller can confirm an upload that the service has already. */
async function sendWhole(send: typeof albumApi.apiUpload, reply: PreUploadReply, bytes: Blob, checksum: string) {
  const headers = await headersFor(reply, checksum)
  try {
    await send(reply, formOf(bytes), headers)
  } catch (failure) {
    throw Object.assign(failure instanceof Object ? failure : new Error(String(failure)), { headers })
  }
}

async function thumbnailOf({ mediaType }: PreUploadRecord, file: MediaSource): Promise<Blob> {
  if (mediaType === MediaType.IMAGE) return base64ToBlob(await image2Image(file, 'image/jpeg'), 'image/jpeg')
  return mediaType === MediaType.VIDEO ? base64ToBlob(await video2Image(file), file.type) : new Blob()
}

/** @public */
export async function thumbImageUpload(record: PreUploadRecord, reply: PreUploadReply, file: MediaSource) {
  const thumbnail = await thumbnailOf(record, file)
  await sendWhole(albumApi.apiThumbUpload, reply, thumbnail, await getFileMd5(thumbnail))
}

/** @public */
export async function simpleFileUpload(record: PreUploadRecord, reply: PreUploadReply, file: MediaSource) {
  await sendWhole(albumApi.apiUpload, reply, await bytesOf(file), record.checkSum)
}

/**
 * Returns the digests of the parts that were sent: all, unless the album's `stopUploadFlag` ended the upload early.
 * @public
 */
export async function rangeFileUpload(
  _record: PreUploadRecord,
  reply: PreUploadReply,
  source: MediaSource,
  onProgress?: (end: number, size: number) => void,
): Promise<string[]> {
  if (!(reply.partSize > 0)) throw new Error('The pre-upload reply names no part size')
  const file = await bytesOf(source)
  // Where there is a main process, it reads the parts from the disk, and their bytes never enter the page.
  const path = source instanceof Blob ? await files.pathOf(source) : source.path
  const digests: string[] = []
  for (let start = 0, end = 0; start < file.size; start = end) {
    end = Math.min(start + Number(reply.partSize), file.size)
    onProgress?.(end, file.size)
    const part = file.slice(start, end)
    const checkSum = await (path ? files.md5(path, { start, end }) : getFileMd5(part))
    await sendPart(reply, part, digests.length, checkSum)
    digests.push(checkSum)
    if (useAlbumStore().stopUploadFlag) {
      log('rangeFileUpload stopUpload.')
      break
    }
  }
  return digests
}

async function sendPart(reply: PreUploadReply, part: Blob, partIdx: number, checkSum: string) {
  const headers = { ...(await headersFor(reply, checkSum)), 'x-yun-partidx': partIdx, 'x-yun-length': part.size }
  try {
    await albumApi.apiRangeUpload(reply, formOf(part), headers)
  } catch (failure) {
    if ((failure as { code?: number } | undefined)?.code !== PART_IS_THERE) throw failure
    const { metaId } = reply
    await albumApi.apiConfirmUpload({ metaId, partIdx, checkSum, checkSumVersion: CHECKSUM_VERSION, thumbnail: false })
  }
}

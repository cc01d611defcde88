/** The web build's way for a checked task: pre-upload, thumbnail, then the content whole or in parts. */
import { commonLog } from '@/base/common/log'
import { addAbortMetaId } from './abort-list'
import { getFileCheckSum } from './checksum'
import { cloudDiskApi, ConfirmMode, type DiskReply } from './cloud-disk-api'
import { base64ToFile } from './conversions'
import type { OnTransfer } from './progress'
import { getOpenId, getStsToken } from './sts-token'
import { getThumbnailBase64 } from './thumbnail'
import type { UploadingFile, UploadResult } from './upload-task'

/** How often each call is tried. */
export const RETRY_COUNT = 1

const SPACE_FULL = 23_000
/** The file server has the bytes, but the client must tell the service so. */
const NEEDS_CONFIRMATION = 25_999

export async function startUploadOneImpl(task: UploadingFile, onprogress: OnTransfer): Promise<UploadResult> {
  const isResumed = task.metaId && task.checkSum && task.preRes?.code === 0
  if (!isResumed) await preUpload(task)
  if (!task.preRes) return 'fail'
  const { code, data } = task.preRes
  if (code === SPACE_FULL) return 'nomorespace'
  if (code !== 0 || !data?.uploadUrl) return 'abandon'

  task.domain = data.uploadUrl
  task.metaId = data.metaId
  task.partSize = data.partSize ?? 0
  task.status = 'uploading'
  addAbortMetaId(task.metaId)
  if (data.thumbnail?.shouldCreate) {
    await sendThumbnail(task).catch((error: unknown) => commonLog(`No thumbnail was sent: ${error}`, 'error'))
  }
  if (data.needUpload === false) return 'success'
  task.needAsPart = Boolean(data.needAsPart)
  return task.needAsPart ? sendParts(task, onprogress) : sendWhole(task, onprogress)
}

async function preUpload(task: UploadingFile) {
  const { fileName: name, fileSize, checkSum, width, height, metaType, mimeType, rotate } = task
  // The service takes the duration in microseconds.
  const times = { clientCreateTime: task.file.lastModified, duration: task.duration * 1000 }
  const file = { name, fileSize, checkSum, width, height, metaType, mimeType, rotate, ...times }
  task.preRes = (await ask(task, () => cloudDiskApi.preUpload(file))) ?? null
  // Parts that were sent for an earlier id count for nothing.
  task.checkSumRange = []
  task.checkSumRangeIndex = 0
}

async function sendThumbnail(task: UploadingFile) {
  const picture = await getThumbnailBase64(task)
  if (!picture) return
  const file = base64ToFile(picture, 'IMG_Thumb.png')
  const checksum = await getFileCheckSum(file)
  task.checkSumThumbnail = checksum
  const reply = await ask(task, async () =>
    cloudDiskApi.thumbUpload({ ...(await target(task)), ststoken: await getStsToken(), file, checksum }),
  )
  await confirmed(task, reply, ConfirmMode.Thumbnail, checksum)
}

async function sendWhole(task: UploadingFile, onprogress: OnTransfer): Promise<UploadResult> {
  const { file, checkSum: checksum } = task
  const reply = await ask(task, async () =>
    cloudDiskApi.upload({ ...(await target(task)), ststoken: await getStsToken(), file, checksum, onprogress }),
  )
  return confirmed(task, reply, ConfirmMode.File, checksum)
}

/** Goes on at `checkSumRangeIndex`, which stays at a part that fails. */
async function sendParts(task: UploadingFile, onprogress: OnTransfer): Promise<UploadResult> {
  const { partSize, metaId } = task
  if (!(partSize > 0)) return 'abandon'
  const count = Math.ceil(task.fileSize / partSize)
  for (let partidx = task.checkSumRangeIndex; partidx < count; partidx++) {
    task.checkSumRangeIndex = partidx
    const file = task.file.slice(partidx * partSize, (partidx + 1) * partSize)
    const checkSum = await getFileCheckSum(file)
    task.checkSumRange[partidx] = checkSum
    const part = { file, checkSum, partidx, length: file.size, onprogress }
    const reply = await ask(task, async () =>
      cloudDiskApi.rangeUpload({ ...(await target(task)), stsToken: await getStsToken(), ...part }),
    )
    const result = await confirmed(task, reply, ConfirmMode.Part, checkSum, partidx)
    if (result !== 'success') return result
  }
  const whole = { metaId, fileCheckSum: task.checkSum, checkSumList: task.checkSumRange }
  const confirm = () => ask(task, () => cloudDiskApi.confirmRangeUpload(whole))
  return resultOf((await confirm()) ?? (await confirm()))
}

async function target({ domain, metaId, cancelTokenSource }: UploadingFile) {
  return { domain, metaId, openId: await getOpenId(), cancelToken: cancelTokenSource.token }
}

/** The outcome of a file server's reply, after the confirmation that it may ask for. */
async function confirmed(
  task: UploadingFile,
  reply: DiskReply | undefined,
  mode: ConfirmMode,
  checkSum: string,
  partIdx: number | '' = '',
): Promise<UploadResult> {
  if (reply && reply.code !== NEEDS_CONFIRMATION) return resultOf(reply)
  // Also without a reply: only that may have been lost, and the service knows whether the bytes have arrived.
  const confirmation = await ask(task, () =>
    cloudDiskApi.confirmUpload({ metaId: task.metaId, partIdx, mode, checkSum }),
  )
  return reply || confirmation?.code === 0 ? resultOf(confirmation) : 'fail'
}

function resultOf(reply: DiskReply | undefined): UploadResult {
  if (!reply) return 'fail'
  return reply.code === 0 ? 'success' : 'abandon'
}

/** Undefined when there is no reply: the page is offline, the task is stopped, or the call failed. */
async function ask<Reply>(task: UploadingFile, call: () => Promise<Reply>): Promise<Reply | undefined> {
  for (let tries = 0; tries < RETRY_COUNT && navigator.onLine && !task.delete; tries++) {
    const reply = await call().catch((error: unknown) => void commonLog(`An upload's call failed: ${error}`, 'error'))
    if (reply) return reply
  }
  return undefined
}

/**
 * Sends the program's logs to the feedback service, for a feedback that the user has written. An upload is owed until it
 * has succeeded: one that fails, or that the program's end cuts short, is tried again at the next start.
 */
import axios from 'axios'
import { LOG_MESSAGE_ENUM } from '@/base/common/app-channels'
import type { PackedLogs } from '@/base/common/app-messages'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { upgradeAddress } from '@/data/common/room-addresses'
import { once, send } from '@/platform/channels'

const TIMEOUT_MS = 600_000
const MIB = 1024 * 1024

/** The main process puts the archive into one of the page's global variables. */
const page = globalThis as Record<string, unknown>

/** `timeStamp` names the archive: decimal digits. */
export function uploadLog(id: string | number, timeStamp: string) {
  commonLog('enter uploadLog process')
  const url = `${upgradeAddress()}/feedback/upload/log`
  rememberUpload(id, timeStamp)
  commonLog(`timeStamp:${timeStamp}`)
  commonLog(`日志上传url:${url}`)
  once(LOG_MESSAGE_ENUM.PACK_LOG_FILES_REPLY, async (packed) => {
    let failure = '上传日志异常：'
    try {
      const form = formWith(id, packed)
      failure = '请求日志上传接口出错：'
      commonLog('开始上传日志')
      const { data } = await axios.post<{ code?: number } | undefined>(url, form, { timeout: TIMEOUT_MS })
      if (data?.code !== 0) throw new Error(`the server answered ${JSON.stringify(data)?.slice(0, 200)}`)
      commonLog('完成日志上传')
      forgetUpload(timeStamp)
      removeLogZip(timeStamp, packed.errCode)
    } catch (error) {
      commonLog(`${failure}${error}`, 'error')
    } finally {
      delete page[packed.zipBuffer]
    }
  })
  send(LOG_MESSAGE_ENUM.PACK_LOG_FILES, timeStamp)
}

/** Called once the main window is mounted. Nothing here blocks the page. */
export function reUploadLog() {
  const isOwed = Storage.getItem('isReUploadLog')
  commonLog(`isReUploadLog:${isOwed}`)
  if (isOwed !== true) return
  try {
    uploadLog(Storage.getItem('logId') ?? '', Storage.getItem('logTimeStamp') ?? '')
  } catch (error) {
    commonLog(`reUploadLog error:${error}`, 'error')
  }
}

/** @public */
export function removeLogZip(timeStamp: string, errCode: number) {
  send(LOG_MESSAGE_ENUM.REMOVE_LOG_FILES, timeStamp, errCode)
}

function formWith(id: string | number, { errCode, zipBuffer }: PackedLogs): FormData {
  if (errCode === 2) throw new Error('the logs could not be packed')
  const archive = page[zipBuffer] as File
  commonLog(`意见反馈日志文件大小：${Math.ceil(archive.size / MIB)}M`)
  const form = new FormData()
  // The file itself: a copy of it in memory would pass through the main process and end the browser's connection.
  form.append('file', archive, 'log.zip')
  form.append('id', String(id))
  return form
}

function rememberUpload(id: string | number, timeStamp: string) {
  commonLog(`storage存储信息到本地，id:${id},timeStamp:${timeStamp}`)
  Storage.setItem('isReUploadLog', true)
  Storage.setItem('logId', id)
  Storage.setItem('logTimeStamp', timeStamp)
}

function forgetUpload(timeStamp: string) {
  // Another feedback may have been written meanwhile.
  if (Storage.getItem('logTimeStamp') !== timeStamp) return
  Storage.setItem('isReUploadLog', false)
  Storage.removeItem('logId')
  Storage.removeItem('logTimeStamp')
}

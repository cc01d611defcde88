/** Turns what a phone answers to an action into the action's result, and fetches the files that the answer names. */
import { errorText } from '@/base/common/error-text'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { logFrom } from '../log'
import { getDownloadFile } from './downloads'
import { TRACE_REASON, WS_ACTION, WS_CODE, type ActionResult } from './vocabulary'

/** Resolves with the success, or rejects with the failure: either way an `ActionResult`. */
type Operation = (data: never, device: DeviceRecord) => Promise<ActionResult>

const log = logFrom('websocket-to-phone', 'results')

const succeed = (action: WS_ACTION, data: unknown): ActionResult => ({
  action,
  code: WS_CODE.SUCCESS,
  msg: '成功',
  data,
})

/**
 * Callers throw this plain object, not an `Error`, from async functions. `requestPhone` hands it
 * on unchanged, so whoever asked can read `code` and `msg` directly.
 */
const failure = (action: WS_ACTION, msg: string, data: unknown = null): ActionResult => ({
  action,
  code: WS_CODE.ERROR,
  msg,
  data,
  reason: TRACE_REASON.RESOURCE_EXCEPTION,
})

const DOWNLOAD_FAILED = '下载出错了'

/**
 * Downloads one file after another, so the files keep the order of the paths. The first failed
 * download ends the whole action, while a path without content leaves a null in its place: of
 * three paths with an empty second one, the result is file, null, file.
 */
async function takePhoto(paths: string[] | null, device: DeviceRecord) {
  const action = WS_ACTION.TAKE_PHOTO
  if (!Array.isArray(paths) || !paths.length) throw failure(action, '未获取到照片信息')
  const files: (File | null)[] = []
  for (const path of paths) files.push(await download(path, action, device))
  return succeed(action, files)
}

/**
 * Gives a failed download the form of an `ActionResult` and keeps the original error in `data`. A
 * null passes through, as it is no error.
 */
async function download(path: string, action: WS_ACTION, device: DeviceRecord) {
  try {
    return await getDownloadFile(path, action, device)
  } catch (error) {
    throw failure(action, DOWNLOAD_FAILED, error)
  }
}

async function takeGraffiti(paths: { savePath?: string; sourcePath?: string } | null, device: DeviceRecord) {
  const action = WS_ACTION.TAKE_GRAFFITI
  if (!paths?.savePath) throw failure(action, '未获取到涂鸦信息')
  const files = [await download(paths.savePath, action, device)]
  if (paths.sourcePath) {
    try {
      // Calls `getDownloadFile` directly, since a failure here is only logged and needs no
      // `ActionResult`. The result then holds the picture alone.
      files.push(await getDownloadFile(paths.sourcePath, WS_ACTION.TAKE_GRAFFITI_SOURCE, device))
    } catch (error) {
      // The picture has arrived; it just can't be edited.
      log(`no doodle source: ${errorText(error)}`)
    }
  }
  return succeed(action, files)
}

/**
 * An empty text fails just like a missing one.
 */
async function takeDoc(text: string | null) {
  if (!text) throw failure(WS_ACTION.TAKE_DOC, '未获取到文本信息')
  return succeed(WS_ACTION.TAKE_DOC, text)
}

/**
 * Downloads nothing: the entries are passed on as the phone sent them.
 */
async function takeAlbum(items: unknown[] | null) {
  if (!Array.isArray(items) || !items.length) throw failure(WS_ACTION.TAKE_ALBUM, '未获取到图片/视频信息')
  return succeed(WS_ACTION.TAKE_ALBUM, items)
}

/** The version of the phone's notes app. */
async function isSupport(text: string | null) {
  const action = WS_ACTION.IS_SUPPORT
  if (!text) throw failure(action, '未获取到笔记版本信息')
  try {
    const version = JSON.parse(text) as { versionCode?: unknown }
    // A text of `null` is valid JSON, but reading its `versionCode` throws, so it ends in the same
    // failure as broken JSON.
    log(`versionCode: ${version.versionCode}`)
    return succeed(action, version)
  } catch (error) {
    throw failure(action, 'json数据解析失败', error)
  }
}

interface PushedDocument {
  pushType?: unknown
  fileInfo?: { savePath: string }
}

async function takePushDoc(pushed: PushedDocument | null, device: DeviceRecord): Promise<ActionResult> {
  const action = WS_ACTION.TAKE_PUSH_DOC
  // Read before anything is checked, so that failures carry it too and the phone can tell which
  // push a reply belongs to.
  const postBackData = { pushType: pushed?.pushType }
  const fail = (code: WS_CODE, msg: string, data: unknown = null) => ({ action, code, msg, data, postBackData })
  if (!pushed?.fileInfo) throw fail(WS_CODE.ERROR, '未获取到文档信息')
  try {
    const file = await getDownloadFile(pushed.fileInfo.savePath, action, device)
    return { ...succeed(action, [file]), postBackData }
  } catch (error) {
    throw fail(WS_CODE.DOWNLOAD_ERR, DOWNLOAD_FAILED, error)
  }
}

/**
 * Looked up by the `cmd` of a phone's answer. An action without an entry here can't be completed
 * by an answer.
 */
export const operations: Partial<Record<string, Operation>> = {
  [WS_ACTION.TAKE_PHOTO]: takePhoto,
  [WS_ACTION.TAKE_DOC]: takeDoc,
  [WS_ACTION.TAKE_GRAFFITI]: takeGraffiti,
  [WS_ACTION.TAKE_ALBUM]: takeAlbum,
  [WS_ACTION.IS_SUPPORT]: isSupport,
  [WS_ACTION.TAKE_PUSH_DOC]: takePushDoc,
}

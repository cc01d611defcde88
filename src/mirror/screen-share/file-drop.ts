/** Sends the files that are dropped on the picture to the phone: announces them together, then uploads one by one. */
import { ref } from 'vue'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { PORTS } from '@/base/common/ports'
import { randomUuid } from '@/base/common/random-words'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import type { Picture } from './phone-input'
import { getMousePos, type Point } from './pointer'

const DROP_TYPE = 'TO_PC_PHONE_MIRROR'
const SAVE_PATH = '/storage/emulated/0/Download/'
/** A phone that takes no byte for this long is gone. Without a limit its batch would refuse every later drop. */
const SILENCE_MS = 30_000
const PROBE_BYTES = 10

/** Present from a drop to the end of its batch. */
let batch: AbortController | undefined
/** The last batch stopped at a failure. Its figures can't tell: a refused file has been sent in full. */
export const hasFailed = ref(false)

/** Resolves with false while an earlier batch is being sent. The uploads go on after it has resolved. */
export async function dropFiles(event: DragEvent, address: string, picture: Picture): Promise<boolean> {
  if (batch) {
    $message.error('有正在上传的文件，请等待')
    return false
  }
  const point = getMousePos(picture.video, event, picture.propertion)
  const dropped = Array.from(event.dataTransfer?.files ?? [])
  if (!dropped.length) return true

  const own = (batch = new AbortController())
  const files = await filterFileList(dropped)
  if (files.length < dropped.length) $message.error('不能拖拽上传文件夹')
  if (files.length && !own.signal.aborted) {
    void sendBatch(address, files, makeDropUploadFilesInfo(files, picture, point), own.signal).finally(release)
  } else release()
  return true

  function release() {
    if (batch === own) batch = undefined
  }
}

/** Ends the running batch, if any, and hides the progress. */
export function closeUpload() {
  batch?.abort()
  batch = undefined
  const store = useCommonStore()
  store.setProgressVisible(false)
  store.setUploadPercent([{ loaded: 0, total: 0 }])
}

/** True for a file: a dropped folder looks like one, but can't be read. */
const isDictionary = (entry: File) =>
  (entry.size ? entry.slice(0, PROBE_BYTES) : entry).text().then(
    () => true,
    () => false,
  )

async function filterFileList(entries: File[]): Promise<File[]> {
  const areFiles = await Promise.all(entries.map(isDictionary))
  return entries.filter(({ size }, at) => areFiles[at] && size > 0)
}

function makeDropUploadFilesInfo(files: File[], { screen_w, screen_h }: Picture, { x, y }: Point) {
  return {
    id: randomUuid(),
    dropFileItems: files.map((file) => ({
      fileName: file.name,
      isDirectory: false,
      savePath: SAVE_PATH,
      fileSize: file.size,
      date: file.lastModified,
      mimeType: file.type,
    })),
    totalSize: files.reduce((sum, { size }) => sum + size, 0),
    totalCount: files.length,
    screen_w,
    screen_h,
    x,
    y,
    type: DROP_TYPE,
    savePath: SAVE_PATH,
  }
}

/** Never rejects. After a failure the progress stays where it got to, until it is closed or the next drop replaces it. */
async function sendBatch(address: string, files: File[], record: { id: string }, signal: AbortSignal) {
  const store = useCommonStore()
  const service = `http://${address}:${PORTS.phoneScreenShare}`
  const progress = files.map(({ size }) => ({ loaded: 0, total: size }))
  store.setUploadPercent([...progress])
  store.setProgressVisible(true)
  hasFailed.value = false
  try {
    await post(`${service}/pc_file_manager/drop_files_info`, JSON.stringify(record), signal)
    for (const [index, file] of files.entries()) {
      const url = `${service}/upload/web_drop_file_to_phone?type=1&id=${record.id}&index=${index}`
      const status = await post(url, bodyOf(file), signal, ({ loaded, total }) => {
        progress[index] = { loaded, total }
        store.setUploadPercent([...progress])
      })
      if (status !== 200) throw new Error(`The phone answered file ${index} with status ${status}`)
    }
    store.setProgressVisible(false)
  } catch (error) {
    if (signal.aborted) return
    commonLog(`[screenShare] A drop failed: ${errorText(error)}`, 'error')
    hasFailed.value = true
  }
}

/**
 * Either way the browser streams the file from disk, whatever its size. As a blob it goes twice as fast, but the desktop
 * shell, which looks at every request, would be sent a copy of a blob's bytes.
 */
const bodyOf = (file: File): Blob => (isWeb ? file.slice() : file)

/** Resolves with the answer's status. */
function post(url: string, body: string | Blob, signal: AbortSignal, onProgress?: (event: ProgressEvent) => void) {
  return new Promise<number>((resolve, reject) => {
    signal.throwIfAborted()
    const xhr = new XMLHttpRequest()
    const abort = () => xhr.abort()
    let silence = setTimeout(abort, SILENCE_MS)
    signal.addEventListener('abort', abort)
    xhr.upload.onprogress = (event) => {
      clearTimeout(silence)
      silence = setTimeout(abort, SILENCE_MS)
      if (event.lengthComputable && !signal.aborted) onProgress?.(event)
    }
    xhr.onloadend = () => {
      clearTimeout(silence)
      signal.removeEventListener('abort', abort)
      if (xhr.status) resolve(xhr.status)
      else reject(new Error(`No answer from ${url}`))
    }
    xhr.open('POST', url)
    xhr.setRequestHeader('content-type', typeof body === 'string' ? 'application/json' : 'application/octet-stream')
    xhr.send(body)
  })
}

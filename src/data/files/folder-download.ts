/** Downloads to the disk: a list of addresses into a folder, with progress on the event bus, or one file quietly. */
import { commonLog } from '@/base/common/log'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { safeFileName } from '@/base/program'
import * as files from '@/platform/files'

export interface FolderDownload {
  dirPath: string
  /** Addresses with `filename` and `size` in their query. */
  fileList: string[]
}

/** A cancelled download rejects with this string. */
export const DOWNLOAD_CANCELLED = '用户手动取消下载'

/** How long a server may stay silent. A transfer that flows may take any time. */
const LIST_IDLE_MS = 10_000
const SINGLE_IDLE_MS = 15_000

let running: AbortController | undefined

export async function downloadFiles({ dirPath, fileList }: FolderDownload) {
  await files.makeFolder(dirPath)
  const control = new AbortController()
  const { signal } = control
  running = control
  eventBus.emit(EVENT_BUS_ENUM.FILE_DOWNLOAD_START, { dirPath, fileList })
  const wanted = fileList.map(describe)
  const total = wanted.reduce((sum, { size }) => sum + size, 0)
  const done: { fileName: string; url: string }[] = []
  let received = 0
  const onProgress = ({ loaded }: files.Progress) =>
    eventBus.emit(EVENT_BUS_ENUM.FILE_DOWNLOAD_PROGRESS, total && ((received + loaded) * 100) / total)
  try {
    for (const { fileName, url } of wanted) {
      const { size } = await files
        .download(encodeURI(url), `${dirPath}/${fileName}`, { idleMs: LIST_IDLE_MS, signal, onProgress })
        .catch((error: unknown) => logAndThrow(`downloadFiles ${fileName} ${withoutQuery(url)}`, error))
      commonLog(`downloadFiles 文件下载完成：${fileName} ${withoutQuery(url)}`)
      received += size
      done.push({ fileName, url })
      signal.throwIfAborted()
    }
    return done
  } finally {
    if (running === control) running = undefined
    if (signal.aborted) await Promise.allSettled(done.map(({ fileName }) => files.remove(`${dirPath}/${fileName}`)))
    eventBus.emit(EVENT_BUS_ENUM.FILE_DOWNLOAD_END)
  }
}

/** Stops the running download, which then deletes the files that it has written, and no others. */
export function cancelDownload(_download?: FolderDownload) {
  running?.abort(DOWNLOAD_CANCELLED)
}

/** Resolves once the file is complete and closed. */
export async function downloadFile(url: string, path: string, signal?: AbortSignal) {
  const { size } = await files
    .download(encodeURI(url), path, { idleMs: SINGLE_IDLE_MS, signal })
    .catch((error: unknown) => logAndThrow(`[downloadFile] ${path} ${withoutQuery(url)}`, error))
  commonLog(`[downloadFile] received total bytes:${size}`)
  commonLog(`[downloadFile] end：${path} ${withoutQuery(url)}`)
}

function describe(url: string) {
  const query = new URLSearchParams(url.split('?')[1])
  return { url, fileName: safeFileName(query.get('filename') ?? ''), size: Number(query.get('size')) || 0 }
}

/** For the log: a query may hold a token. */
const withoutQuery = (url: string) => url.split('?')[0]

function logAndThrow(what: string, error: unknown): never {
  commonLog(`${what} ${error}`, 'error')
  throw error
}

/** Uploads a file to the phone for a page, which follows it and may call it off: the upgrade of the phone's apps. */
import axios, { isCancel } from 'axios'
import { createReadStream } from 'node:fs'
import { Readable } from 'node:stream'
import { FILE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { on, type PageHandle } from '@/platform/main/channels'

const TIMEOUT_MS = 3_600_000

/** Aborts the latest upload. Earlier ones can't be cancelled. */
let latest: AbortController | undefined

export function answerForUploads() {
  on(FILE_MESSAGE_ENUM.UPDATE_FILE_GET_PROGRESS, uploadFile)
  on(FILE_MESSAGE_ENUM.UPDATE_FILE_ABORT, () => latest?.abort())
}

async function uploadFile(sender: PageHandle, url: string, file: string) {
  __log.info(`[update-file-get-progress] start url: ${url}`)
  const upload = new AbortController()
  latest = upload
  try {
    const { lookup } = await import('mime-types')
    const { status, data } = await axios.post(url, Readable.from(readFile(sender, file), { objectMode: false }), {
      headers: { 'content-type': lookup(file) || 'application/octet-stream' },
      timeout: TIMEOUT_MS,
      signal: upload.signal,
      maxBodyLength: Infinity,
      // To be able to follow a redirect, the client would keep the whole file in memory.
      maxRedirects: 0,
      validateStatus: () => true,
    })
    __log.info(`[update-file-get-progress] response: ${JSON.stringify(data)}`)
    if (status !== 200) return sender.send(FILE_MESSAGE_ENUM.UPDATE_FILE_ERROR, data)
    __log.info('[update-file-get-progress] update file success')
    sender.send(FILE_MESSAGE_ENUM.UPDATE_FILE_SUCCESS, data)
  } catch (error) {
    if (isCancel(error)) {
      __log.info('on abort ')
      sender.send(FILE_MESSAGE_ENUM.UPDATE_FILE_ABORT_SUCCESS)
    } else {
      __log.error('request error ', String(error))
      sender.send(FILE_MESSAGE_ENUM.UPDATE_FILE_ERROR, error)
    }
  }
}

async function* readFile(sender: PageHandle, file: string): AsyncGenerator<Buffer> {
  let bytesReceived = 0
  const stream = createReadStream(file).on('error', (error) => __log.error('createReadStream error ', error))
  for await (const chunk of stream) {
    bytesReceived += chunk.length
    sender.send(FILE_MESSAGE_ENUM.UPDATE_FILE_PROGRESS, { bytesReceived })
    yield chunk
  }
}

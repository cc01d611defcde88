/** Downloads to the disk and uploads from it, as streams: the size of a file costs no memory. */
import axios, { type AxiosResponse } from 'axios'
import { randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat, writeFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { Readable } from 'node:stream'
import type { Downloaded, DownloadOptions, UploadAnswer, UploadOptions } from '../../common/files'
import { reachableAddress } from '../cloud-address'
import { completeFile } from '../temporary-paths'
import { clampRange, failure, makeFolder, type Job } from './disk'

const IDLE_MS = 100_000

export function download(url: string, path: string, options: DownloadOptions = {}, job: Job = {}): Promise<Downloaded> {
  return whileMoving(options.idleMs, job, async (signal, moved) => {
    const answer = await axios<Readable>(httpAddress(url), {
      method: options.method ?? 'GET',
      headers: options.headers,
      data: options.body,
      responseType: 'stream',
      signal,
      validateStatus: null,
    })
    const { status, data: body } = answer
    // The error reaches the loop below; without a listener, one that comes earlier would end the process.
    body.on('error', () => {})
    const total = Number(answer.headers['content-length']) || 0
    let loaded = 0
    async function* counted() {
      for await (const chunk of body) {
        moved()
        yield chunk
        loaded += chunk.length
        job.onProgress?.({ loaded, total })
      }
    }
    try {
      if (status < 200 || status > 299) throw failure(`HTTP_${status}`, `Request failed with status code ${status}`)
      await makeFolder(dirname(path))
      await completeFile(path, (temporary) => writeFile(temporary, counted(), { signal }))
    } finally {
      body.destroy()
    }
    return { size: loaded, headers: headersOf(answer) }
  })
}

export function upload(url: string, path: string, options: UploadOptions = {}, job: Job = {}): Promise<UploadAnswer> {
  return whileMoving(options.idleMs, job, async (signal, moved) => {
    const { start, end } = clampRange(options, (await stat(path)).size)
    const total = end - start
    const { type, head, tail } = envelope(options.form, path)
    async function* chunks() {
      yield head
      let loaded = 0
      for await (const chunk of total ? createReadStream(path, { start, end: end - 1 }) : []) {
        yield chunk
        moved()
        loaded += chunk.length
        job.onProgress?.({ loaded, total })
      }
      if (loaded < total) throw failure('EIO', `${path} became shorter while it was sent`)
      yield tail
    }
    const body = Readable.from(chunks(), { objectMode: false })
    try {
      const answer = await axios<string>(httpAddress(url), {
        method: options.method ?? 'POST',
        headers: { 'content-type': type, ...options.headers, 'content-length': head.length + total + tail.length },
        data: body,
        responseType: 'text',
        signal,
        validateStatus: null,
        // To follow a redirect, the whole file would be kept in memory.
        maxRedirects: 0,
      })
      return { status: answer.status, headers: headersOf(answer), body: answer.data }
    } finally {
      body.destroy()
    }
  })
}

/** What stands before and after the file's bytes in the request's body. */
function envelope(form: UploadOptions['form'], path: string) {
  const BYTES = 'application/octet-stream'
  if (!form) return { type: BYTES, head: Buffer.alloc(0), tail: Buffer.alloc(0) }
  const boundary = randomUUID()
  const quoted = (text: string) => `"${text.replace(/["\r\n]/g, encodeURIComponent)}"`
  const part = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name=${quoted(name)}`
  const fields = Object.entries(form.fields ?? {}).map(([name, value]) => `${part(name)}\r\n\r\n${value}\r\n`)
  const file = `${part(form.field)}; filename=${quoted(form.fileName ?? basename(path))}`
  return {
    type: `multipart/form-data; boundary=${boundary}`,
    head: Buffer.from(`${fields.join('')}${file}\r\nContent-Type: ${form.type || BYTES}\r\n\r\n`),
    tail: Buffer.from(`\r\n--${boundary}--\r\n`),
  }
}

/** Runs a transfer, and aborts it when the job is cancelled or `moved` hasn't been called for `idleMs`. */
async function whileMoving<T>(
  idleMs = IDLE_MS,
  job: Job,
  transfer: (signal: AbortSignal, moved: () => void) => Promise<T>,
): Promise<T> {
  const idle = new AbortController()
  const timer = setTimeout(() => idle.abort(failure('ETIMEDOUT', `timeout of ${idleMs}ms exceeded`)), idleMs)
  const signal = job.signal ? AbortSignal.any([job.signal, idle.signal]) : idle.signal
  try {
    return await transfer(signal, () => timer.refresh())
  } catch (error) {
    throw signal.aborted ? signal.reason : error
  } finally {
    clearTimeout(timer)
  }
}

function httpAddress(url: string): string {
  if (!/^https?:\/\//i.test(url)) throw failure('ERR_INVALID_URL', 'Not an HTTP address')
  return reachableAddress(url)
}

const headersOf = ({ headers }: AxiosResponse) =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, String(value)]))

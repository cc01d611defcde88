/** Downloads to the disk as a stream: the size of a file costs no memory. */
import axios, { type AxiosResponse } from 'axios'
import { writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Readable } from 'node:stream'
import type { Downloaded, DownloadOptions } from '../../common/files'
import { reachableAddress } from '../cloud-address'
import { completeFile } from '../temporary-paths'
import { failure, makeFolder, type Job } from './disk'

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

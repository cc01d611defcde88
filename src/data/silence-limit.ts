/** The way out of both HTTP clients. A slow line may take any time: a request's limit is for the time in which nothing moves. */
import { AxiosError, getAdapter, type AxiosAdapter } from 'axios'

/** What the system has taken from the browser counts as sent, and goes out this fast at least. */
const SLOWEST_BYTES_PER_MS = 4
/** More than this the system doesn't take before the line has carried some of it away. */
const MOST_TAKEN_BYTES = 4 * 1024 ** 2

const defaultAdapter = getAdapter(['xhr', 'http'])

function sizeOf(body: unknown): number {
  if (body instanceof FormData) return [...body.values()].reduce((size, value) => size + sizeOf(value), 0)
  return body instanceof Blob ? body.size : String(body ?? '').length
}

export const limitSilence: AxiosAdapter = async (config) => {
  const { data, timeout = 0, onDownloadProgress, onUploadProgress } = config
  const limitMs = timeout + Math.min(sizeOf(data), MOST_TAKEN_BYTES) / SLOWEST_BYTES_PER_MS
  const silence = new AbortController()
  let limit: ReturnType<typeof setTimeout> | undefined
  function wait() {
    clearTimeout(limit)
    if (timeout) limit = setTimeout(() => silence.abort(), limitMs)
  }
  wait()
  try {
    return await defaultAdapter({
      ...config,
      timeout: 0,
      signal: silence.signal,
      onDownloadProgress(event) {
        wait()
        onDownloadProgress?.(event)
      },
      // A request without a body would need the other site's permission to be watched.
      onUploadProgress:
        data &&
        ((event) => {
          wait()
          onUploadProgress?.(event)
        }),
    })
  } catch (error) {
    if (!silence.signal.aborted) throw error
    throw new AxiosError(`timeout of ${timeout}ms exceeded`, AxiosError.ETIMEDOUT, config)
  } finally {
    clearTimeout(limit)
  }
}

/** Small tools that the outside calendars share. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { sleep } from '@/base/common/sleep'
import { createRandomStr } from '@/base/random'

/** So long may the page be busy with a large calendar before it gets to draw. */
const SLICE_MS = 12

export const logFailure = (what: string) => (error: unknown) =>
  commonLog(`[calendar][outside] ${what}: ${errorText(error)}`, 'error')

export const newLocalId = () => createRandomStr(24)

/** As `flatMap`, with pauses. */
export async function flatMapInSlices<T, R>(items: Iterable<T>, convert: (item: T) => R[]): Promise<R[]> {
  const results: R[] = []
  let sliceStart = -Infinity
  for (const item of items) {
    if (performance.now() - sliceStart > SLICE_MS) {
      await sleep(0)
      sliceStart = performance.now()
    }
    results.push(...convert(item))
  }
  return results
}

/** The browser's own hashes and ciphers are missing where the web build is served over plain http. */
export async function sha256(text: string): Promise<Uint8Array> {
  const hash = await (await import('hash-wasm')).createSHA256()
  return hash.update(text).digest('binary')
}

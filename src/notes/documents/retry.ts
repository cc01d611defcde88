/** Gives a request of the documents feature a second chance. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'

const ATTEMPTS = 2

/** Tries again after a failure or an empty result. Never rejects: undefined means that no attempt got an answer. */
export async function retryHttpRequest<Args extends unknown[], Result>(
  request: (...args: Args) => Promise<Result>,
  ...args: Args
): Promise<Result | undefined> {
  let result: Result | undefined
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    try {
      result = await request(...args)
      if (Array.isArray(result) ? result.length : result) break
    } catch (error) {
      commonLog(`A request about documents failed: ${errorText(error)}`, 'error')
    }
  }
  return result
}

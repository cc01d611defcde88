/** The log lines of the album's bridge. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import type { Failure } from '../../common/bridge'

export const log = (line: string, level?: 'error') => commonLog(`[Album][bridge] ${line}`, level)

/** Logs a failure, and answers it as a page gets it. */
export function failed(step: string, cause: unknown): Failure {
  const error = errorText(cause)
  log(`${step}: [${error}]`, 'error')
  return { error }
}

/** The log lines of the album's utilities. */
import { commonLog } from '@/base/common/log'

export const log = (line: string, level?: 'error') => commonLog(`[Album][utils] ${line}`, level)

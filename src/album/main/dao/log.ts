/** The log lines of the album's database operations. */
import { commonLog } from '@/base/common/log'

export const log = (line: string, level?: 'error') => commonLog(`[Album][album-dao] ${line}`, level)

export const idsOf = (rows?: readonly { _id: number }[]) => rows?.map(({ _id }) => _id) ?? []

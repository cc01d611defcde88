/** Tells the sync service that album records have changed. */
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { hybridBridgeAsync } from '@/base/bridge'
import { SyncModuleEnum, type AlbumMsg } from '@/base/common/sync-messages'
import { getMsgTemplate } from '@/sync/sync-listener'
import { log } from './log'

/** Two marks in a list of ids that set `exdata` to "1". The leading one is sent along, the trailing one taken out. */
const LEADING_MARK = -1
const TRAILING_MARK = -42

export function quorSyncChange(cmd: AlbumMsg, recordIdTable: (number | string)[] = [], exdata?: string) {
  const hasLeadingMark = Number(recordIdTable[0]) === LEADING_MARK
  const hasTrailingMark = recordIdTable.at(-1) === TRAILING_MARK
  if (hasTrailingMark) recordIdTable.pop()
  const message = {
    ...getMsgTemplate(),
    moduleId: SyncModuleEnum.SYNC_MODULE_ALBUM,
    cmd,
    exdata: hasLeadingMark || hasTrailingMark ? '1' : exdata,
    recordIdTable,
  }
  sendTask({ eventId: EVENT.PC_TRIGGER_SYNCHRONIZATION, params: { model: 'photo' } })
  log(`quorSyncChange msg ${JSON.stringify(message)}`)
  return hybridBridgeAsync('album/triggerOperateMessage', message)
}

/**
 * Puts right what a program that ended during a move, copy or split has left: rows whose files have never come, and
 * finished edits that the sync service hasn't heard of.
 */
import { AlbumMsg, SyncModuleEnum } from '@/base/common/sync-messages'
import { withoutScheme } from '@/platform/common/local-address'
import * as disk from '@/platform/main/files/disk'
import { ItemStatus, pathsOf, type AlbumRow } from '../../common/rows'
import type { SendCommand } from '../bridge'
import { IN_LIST, type AlbumDatabase } from '../dao/album-database'
import { idsOf } from '../dao/log'
import { isCreatedHere } from '../dao/move-rows'
import type { PendingEdit } from '../dao/pending-edits'
import { hasSameContent } from './copy'
import { failed } from './log'

export async function settleEdits(database: AlbumDatabase): Promise<void> {
  const { pending } = database
  for (const edit of pending.latestFirst()) {
    try {
      const [row] = await database.items('_id = ? AND original_data = ?', edit._id, edit.original_data)
      // Without such a row, the edit was never stored, or the item has gone on since.
      if (!row) pending.drop(edit)
      else if (await hasArrived(database, row, edit)) pending.confirm(edit)
      else await pending.undo(edit)
    } catch (error) {
      failed(`settleEdits error. id: [${edit._id}], error`, error)
    }
  }
  pending.save()
}

async function hasArrived(database: AlbumDatabase, row: AlbumRow, edit: PendingEdit): Promise<boolean> {
  const source = withoutScheme(edit.oldFilePath)
  const target = pathsOf(row).originUrl
  if (!(await disk.stat(target))) return false
  if (!(await disk.stat(source))) return true
  // Another photo may lie there. A split's file differs from its source, and has its digest in the row.
  if ((await disk.md5(target)) !== row.md5 && !(await hasSameContent(source, target))) return false
  // Between two drives, a move copies the file first and then removes the source. It got no further than that.
  const before = edit.former.find(({ _id, columns }) => _id === row._id && columns)
  const isLeftOver = before && !(await database.otherItemAt({ ...row, ...before.columns }))
  if (isLeftOver) await disk.rename(source, target)
  return true
}

/** The service learns of changes by command only. The page that should have sent these has ended with its program. */
export async function tellOfEdits(database: AlbumDatabase, sendCommand: SendCommand): Promise<void> {
  const ids = database.pending.untold()
  if (!ids.length) return
  try {
    const rows = Map.groupBy(await database.items(`_id ${IN_LIST}`, ids), commandFor)
    for (const [cmd, changed] of rows) {
      const recordIdTable = idsOf(changed)
      await sendCommand({ moduleId: SyncModuleEnum.SYNC_MODULE_ALBUM, cmd, taskId: 0, recordIdTable })
    }
    database.pending.confirmTold(ids)
  } catch (error) {
    failed('tellOfEdits error', error)
  }
}

function commandFor(row: AlbumRow): AlbumMsg {
  if (row.user_status === ItemStatus.GONE) return AlbumMsg.DELETE_PIC
  return isCreatedHere(row) ? AlbumMsg.COPY_PIC : AlbumMsg.MOVE_PIC
}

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
import { isNew, type PendingEdit } from '../dao/pending-edits'
import { hasSameContent } from './copy'
import { failed } from './log'

export async function settleEdits(database: AlbumDatabase): Promise<void> {
  const { pending } = database
  // A file that has certainly moved comes first: it must not be taken for an equal one that was to come there too.
  for (const hasArrived of [hasMoved, liesThere, hasMoved]) {
    for (const edit of pending.all()) {
      try {
        const [row] = await database.items('_id = ?', edit._id)
        if (row && (await isFree(database, row)) && (await hasArrived(database, row, edit))) pending.confirm(edit)
      } catch (error) {
        failed(`settleEdits error. id: [${edit._id}], error`, error)
      }
    }
  }
  for (const edit of pending.all().toReversed()) await pending.undo(edit)
  pending.save()
}

const sourceOf = ({ oldFilePath = '' }: PendingEdit) => withoutScheme(oldFilePath)

/** Whether a file at the row's place can be the row's own. */
async function isFree(database: AlbumDatabase, row: AlbumRow): Promise<boolean> {
  const { pending } = database
  const target = pathsOf(row).originUrl
  if (pending.isTaken(target, row._id) || !(await disk.stat(target))) return false
  return (await database.otherItemsAt(row)).every(({ _id }) => pending.get(_id))
}

async function hasMoved(_database: AlbumDatabase, row: AlbumRow, edit: PendingEdit): Promise<boolean> {
  const source = sourceOf(edit)
  return !isNew(edit) && (!(await disk.stat(source)) || disk.isSameFile(source, pathsOf(row).originUrl))
}

async function liesThere(database: AlbumDatabase, row: AlbumRow, edit: PendingEdit): Promise<boolean> {
  const source = sourceOf(edit)
  const target = pathsOf(row).originUrl
  // Another photo may lie there. A split's file differs from its source, and has its digest in the row.
  if ((await disk.md5(target)) !== row.md5 && !(await hasSameContent(source, target))) return false
  if (isNew(edit)) return true
  // Between two drives, a move copies the file first and then removes the source. It got no further than that.
  const before = edit.former.findLast(({ _id, columns }) => _id === row._id && columns)
  const successors = await database.otherItemsAt({ ...row, ...before?.columns })
  if (!successors.length) await disk.rename(source, target)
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

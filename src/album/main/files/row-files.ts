/** Brings the files of copied, moved and split items to the places that their rows name. Where one fails, its edit is undone. */
import { open, stat } from 'node:fs/promises'
import { dirname, isAbsolute, relative, resolve, sep } from 'node:path'
import { completeFile } from '@/platform/main/temporary-paths'
import { TaskQueue } from '@/data/main/task-queue'
import { withoutScheme } from '@/platform/common/local-address'
import * as disk from '@/platform/main/files/disk'
import type { Failure, RowFailure, RowTransfer } from '../../common/bridge'
import { GROUP_ID_FROM_END, hasGroupMarker, TAIL_BYTES } from '../../common/photo-trailer'
import type { EditedRow } from '../../common/requests'
import { isInGroup, pathsOf, type AlbumRow } from '../../common/rows'
import { IN_LIST, type AlbumDatabase } from '../dao/album-database'
import { idsOf } from '../dao/log'
import { isNew, type PendingEdit, type PendingEdits } from '../dao/pending-edits'
import { updateSaveGroupInfo } from '../dao/split-group'
import { readSingles } from '../dao/stored-rows'
import { copyPhoto, failedStream, hasSameContent } from './copy'
import { failed } from './log'
import { pathWithoutStepBack } from './page-path'

/** A row's paths come from the cloud, so they may try to leave the folder. */
function below(folder: string, path: string): string {
  if (!folder) throw new Error(`There is no folder for ${path}`)
  const target = resolve(folder + path)
  const way = relative(folder, target)
  if (!way || way.split(sep)[0] === '..' || isAbsolute(way)) throw new Error(`${path} doesn't lie inside ${folder}`)
  return target
}

const sourcePath = (path = '') => pathWithoutStepBack(withoutScheme(path))

interface Way {
  from: string
  to: string
}

/** Two calls at once would both find a place free, and the second photo would replace the first. */
const calls = new TaskQueue()

/**
 * The page's rows only tell whose files are due: an item may have been edited again since they were answered. One file's
 * failure doesn't keep the other rows from theirs. Returns the first failure.
 */
function bringFiles(
  database: AlbumDatabase,
  rows: EditedRow[],
  step: (row: EditedRow) => string,
  customSavePath = '',
): Promise<RowFailure | undefined> {
  const { pending } = database
  return calls.add(async () => {
    const failures: Failure[] = []
    const undoneIds = new Set<number>()
    // An edit also returns the rows that it has retired; their files stay where they are.
    for (const row of rows.filter(({ oldFilePath }) => oldFilePath)) {
      let edit = pending.get(row._id)
      try {
        if (pending.wasUndone(row._id)) throw new Error(`The edit of ${row.fileName} has been undone`)
        const due = await readEdit(database, row._id, customSavePath)
        edit = due?.edit
        // Without an edit, an earlier call has brought the file already.
        if (!due || isEarly(pending, row, due)) continue
        pending.confirm(due.edit, await bringFile(database, due))
      } catch (error) {
        failures.push(failed(step(row), error))
        if (edit) for (const id of await pending.undo(edit)) undoneIds.add(id)
      }
    }
    pending.save()
    return failures[0] && { ...failures[0], undoneIds: [...undoneIds] }
  })
}

/** An item that was edited again gets another call, and by then its new place may be free. */
const isEarly = (pending: PendingEdits, { original_data }: EditedRow, { item }: DueFile) =>
  item.original_data !== original_data && pending.isTaken(pathsOf(item).originUrl, item._id)

export const copysData = (database: AlbumDatabase, { updateData, customSavePath }: RowTransfer) =>
  bringFiles(database, updateData, () => 'copysData error', customSavePath)

export const movesData = (database: AlbumDatabase, { updateData, customSavePath }: RowTransfer) =>
  bringFiles(database, updateData, () => 'movesData error', customSavePath)

export async function saveGroups(database: AlbumDatabase, { insertData }: { insertData: EditedRow[] }) {
  const failure = await bringFiles(database, insertData, ({ _id }) => `saveGroups error. id: [${_id}], error`)
  const stored = await database.items(`_id ${IN_LIST}`, idsOf(insertData))
  const digests = new Map(stored.map(({ _id, md5 }) => [_id, md5]))
  const savedList = insertData.flatMap((row) => {
    const md5 = digests.get(row._id)
    return md5 && !database.pending.get(row._id) ? [{ ...row, md5 }] : []
  })
  return failure ? { ...failure, savedList } : savedList
}

async function itemOf(database: AlbumDatabase, id: number): Promise<AlbumRow> {
  const [row] = await database.items('_id = ?', id)
  if (!row) throw new Error('The item is no longer in the album')
  return row
}

interface DueFile {
  edit: PendingEdit
  item: AlbumRow
}

/** The item as of one moment: a further edit of it waits for its own call. */
async function readEdit(database: AlbumDatabase, id: number, customSavePath: string): Promise<DueFile | undefined> {
  for (;;) {
    const edit = database.pending.get(id)
    if (!edit) return undefined
    const row = await itemOf(database, id)
    const save_dir = (isNew(edit) && row.save_dir) || customSavePath || row.save_dir
    // The page may name another folder than the one that the edit wrote into the row.
    if (row.save_dir !== save_dir) await database.updateItem(id, { save_dir })
    // Edited again meanwhile, it has another place by now.
    if (database.pending.get(id) === edit) return { edit, item: { ...row, save_dir } }
  }
}

/** Returns where the item's file and thumbnail lie now. */
async function bringFile(database: AlbumDatabase, { edit, item }: DueFile) {
  const source = edit.sourceId === undefined ? undefined : await itemOf(database, edit.sourceId)
  const { oldFilePath, old_thumb_data } = source ? filesOf(database, source) : edit
  const way = { from: sourcePath(oldFilePath), to: below(item.save_dir, item.original_data) }

  const isSplit = source && isInGroup(source.groupId) && !isInGroup(item.groupId)
  if (!isNew(edit)) await moveFile(database, item, way)
  else if (isSplit) await copyWithoutGroup(database, item, source, way)
  else await copyFile(database, item, source, way)

  const thumbnail = item.save_dir + item.thumb_data
  // A thumbnail is never moved, but a row that has changed its `save_dir` looks for it there.
  if (old_thumb_data !== thumbnail) await copyThumbnail(old_thumb_data, item)
  return { oldFilePath: way.to, old_thumb_data: thumbnail }
}

/** An item that waits to be moved still has its files at their former places, and a new one has none before its own call. */
function filesOf({ pending }: AlbumDatabase, row: AlbumRow): Pick<PendingEdit, 'oldFilePath' | 'old_thumb_data'> {
  const edit = pending.get(row._id)
  if (edit && isNew(edit)) throw new Error(`${row.fileName} has no file yet`)
  if (edit) return edit
  const { originUrl, thumbUrl } = pathsOf(row)
  return { oldFilePath: originUrl, old_thumb_data: thumbUrl }
}

/**
 * The database found the name free, but another photo may lie there all the same: it may still wait to be moved away, two
 * albums can share a folder, and most drives ignore the case of names. The same content is no obstacle, unless it is another
 * item's file: whatever happened to one of the two items would then befall the other.
 */
async function refuseToReplace(database: AlbumDatabase, item: AlbumRow, { from, to }: Way) {
  const isThere = !!(await disk.stat(to))
  const others = isThere ? await database.otherItemsAt(item) : []
  // Asked last: another item's row may just have left.
  const isFree = !database.pending.isTaken(to, item._id) && !others.length
  if (!isFree || (isThere && !(await hasSameContent(to, from)))) throw new Error(`${to} exists already`)
}

async function moveFile(database: AlbumDatabase, item: AlbumRow, way: Way) {
  const isThere = await disk.isSameFile(way.from, way.to)
  if (!isThere) await refuseToReplace(database, item, way)
  await disk.rename(way.from, way.to)
}

async function copyFile(database: AlbumDatabase, item: AlbumRow, source: AlbumRow | undefined, way: Way) {
  await refuseToReplace(database, item, way)
  // A photo out of a burst gets its digest with its file, and may have been copied before that.
  if (source && item.md5 !== source.md5) await storeDigest(database, item, source.md5, source)
  await copyPhoto(way.from, way.to)
}

async function copyWithoutGroup(database: AlbumDatabase, item: AlbumRow, source: AlbumRow, { from, to }: Way) {
  await disk.makeFolder(dirname(to))
  await completeFile(to, async (temporary) => {
    await disk.copy(from, temporary)
    await clearGroupId(temporary)
    // By its digest the next start recognises a file that has arrived just before a kill.
    await storeDigest(database, item, await disk.md5(temporary), source)
    await refuseToReplace(database, item, { from: temporary, to })
  })
}

function storeDigest(database: AlbumDatabase, item: AlbumRow, md5: string, { _id: oldId }: AlbumRow) {
  const updateDataList = [{ ...item, md5, oldId }]
  return database.transaction(async () =>
    updateSaveGroupInfo(database, await readSingles(database, { updateDataList })),
  )
}

/** An item can be used without its thumbnail, so a failure is only logged. */
async function copyThumbnail(source = '', { save_dir, thumb_data }: AlbumRow): Promise<void> {
  try {
    await copyPhoto(sourcePath(source), below(save_dir, thumb_data))
  } catch (error) {
    failed(`copyData ${failedStream(error, source)} error`, error)
  }
}

/** In a file without the trailer, those four bytes are part of the picture. */
async function clearGroupId(path: string): Promise<void> {
  const { size } = await stat(path)
  if (size < TAIL_BYTES || !hasGroupMarker(await disk.read(path, size - TAIL_BYTES, TAIL_BYTES))) return
  const file = await open(path, 'r+')
  await file.write(new Uint8Array(4), 0, 4, size - GROUP_ID_FROM_END).finally(() => file.close())
}

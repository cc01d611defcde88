/** Brings the files of copied, moved and split items to the paths that their rows name. Where one fails, its edit is undone. */
import { open, stat } from 'node:fs/promises'
import { dirname, isAbsolute, relative, resolve, sep } from 'node:path'
import { completeFile } from '@/base/main/complete-file'
import { TaskQueue } from '@/data/main/task-queue'
import { withoutScheme } from '@/platform/common/local-address'
import * as disk from '@/platform/main/files/disk'
import type { Failure, RowFailure, RowTransfer } from '../../common/bridge'
import { GROUP_ID_FROM_END, hasGroupMarker, TAIL_BYTES } from '../../common/photo-trailer'
import type { EditedRow } from '../../common/requests'
import type { AlbumDatabase } from '../dao/album-database'
import { updateSaveGroupInfo } from '../dao/split-group'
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

/**
 * The database found the name free, but another photo may lie there all the same: two albums can share a folder, and
 * most drives ignore the case of names. The same content is no obstacle, unless it is another item's file: whatever
 * happened to one of the two items would then befall the other.
 */
async function refuseToReplace(database: AlbumDatabase, row: EditedRow, folder: string, source: string) {
  const target = below(folder, row.original_data)
  if (!(await disk.stat(target))) return
  const isTaken = await database.otherItemAt({ ...row, save_dir: folder })
  if (isTaken || !(await hasSameContent(target, source))) throw new Error(`${target} exists already`)
}

const sourceOf = ({ oldFilePath = '' }: EditedRow) => pathWithoutStepBack(withoutScheme(oldFilePath))

/** An item can be used without its thumbnail, so a failure is only logged. */
async function copyThumbnail({ old_thumb_data: source = '', thumb_data }: EditedRow, folder: string): Promise<void> {
  try {
    await copyPhoto(pathWithoutStepBack(withoutScheme(source)), below(folder, thumb_data))
  } catch (error) {
    failed(`copyData ${failedStream(error, source)} error`, error)
  }
}

/** Two calls at once would both find a place free, and the second photo would replace the first. */
const calls = new TaskQueue()

/** One file's failure doesn't keep the other rows from their files. Returns the first failure. */
function forEachRow(
  { pending }: AlbumDatabase,
  rows: EditedRow[],
  step: (row: EditedRow) => string,
  work: (row: EditedRow) => Promise<void>,
): Promise<RowFailure | undefined> {
  return calls.add(async () => {
    const failures: Failure[] = []
    const undoneIds = new Set<number>()
    // An edit also answers the rows that it has retired; their files stay where they are.
    for (const row of rows.filter(({ oldFilePath }) => oldFilePath)) {
      try {
        if (pending.wasUndone(row)) throw new Error(`The edit of ${row.fileName} has been undone`)
        await work(row)
        pending.confirm(row)
      } catch (error) {
        failures.push(failed(step(row), error))
        for (const id of await pending.undo(row)) undoneIds.add(id)
      }
    }
    pending.save()
    return failures[0] && { ...failures[0], undoneIds: [...undoneIds] }
  })
}

export function copysData(database: AlbumDatabase, { updateData, customSavePath }: RowTransfer) {
  async function copy(row: EditedRow) {
    const folder = row.save_dir || customSavePath
    await refuseToReplace(database, row, folder, sourceOf(row))
    await followFolder(database, row, folder)
    await copyPhoto(sourceOf(row), below(folder, row.original_data))
    await copyThumbnail(row, folder)
  }
  return forEachRow(database, updateData, () => 'copysData error', copy)
}

export function movesData(database: AlbumDatabase, { updateData, customSavePath }: RowTransfer) {
  async function move(row: EditedRow) {
    await refuseToReplace(database, row, customSavePath, sourceOf(row))
    await followFolder(database, row, customSavePath)
    await disk.rename(sourceOf(row), below(customSavePath, row.original_data))
    // A thumbnail is never moved, but a row that has changed its `save_dir` looks for it there.
    if (row.old_thumb_data !== customSavePath + row.thumb_data) await copyThumbnail(row, customSavePath)
  }
  return forEachRow(database, updateData, () => 'movesData error', move)
}

/** The page may name another folder than the one that the edit wrote into the row. */
async function followFolder(database: AlbumDatabase, row: EditedRow, save_dir: string): Promise<void> {
  if (row.save_dir !== save_dir && database.pending.has(row)) await database.updateItem(row._id, { save_dir })
}

export async function saveGroups(database: AlbumDatabase, { insertData }: { insertData: EditedRow[] }) {
  const savedList: EditedRow[] = []
  async function save(row: EditedRow) {
    const saved = { ...row, md5: await copyWithoutGroup(database, row) }
    // The page stores this as well, unless it is closed before it gets to it.
    if (database.pending.has(row)) await updateSaveGroupInfo(database, { updateDataList: [saved] })
    await copyThumbnail(row, row.save_dir)
    savedList.push(saved)
  }
  const failure = await forEachRow(database, insertData, ({ _id }) => `saveGroups error. id: [${_id}], error`, save)
  return failure ? { ...failure, savedList } : savedList
}

/** Returns the MD5 of the new file. */
async function copyWithoutGroup(database: AlbumDatabase, row: EditedRow): Promise<string> {
  const target = below(row.save_dir, row.original_data)
  await disk.makeFolder(dirname(target))
  await completeFile(target, async (temporary) => {
    await disk.copy(sourceOf(row), temporary)
    await clearGroupId(temporary)
    await refuseToReplace(database, row, row.save_dir, temporary)
  })
  return disk.md5(target)
}

/** In a file without the trailer, those four bytes are part of the picture. */
async function clearGroupId(path: string): Promise<void> {
  const { size } = await stat(path)
  if (size < TAIL_BYTES || !hasGroupMarker(await disk.read(path, size - TAIL_BYTES, TAIL_BYTES))) return
  const file = await open(path, 'r+')
  await file.write(new Uint8Array(4), 0, 4, size - GROUP_ID_FROM_END).finally(() => file.close())
}

/** Brings the files of copied, moved and split items to the paths that their rows name. Where one fails, its edit is undone. */
import { open, stat } from 'node:fs/promises'
import { dirname, isAbsolute, relative, resolve, sep } from 'node:path'
import { completeFile } from '@/base/main/complete-file'
import { withoutScheme } from '@/platform/common/local-address'
import * as disk from '@/platform/main/files/disk'
import type { Failure, RowFailure, RowTransfer } from '../../common/bridge'
import { GROUP_ID_FROM_END, hasGroupMarker, TAIL_BYTES } from '../../common/photo-trailer'
import type { EditedRow } from '../../common/requests'
import type { AlbumDatabase } from '../dao/album-database'
import { copyPhoto } from './copy'
import { failed } from './log'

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
 * most drives ignore the case of names. The same content is no obstacle.
 */
async function refuseToReplace(target: string, source: string): Promise<void> {
  if (!(await disk.stat(target))) return
  if ((await disk.md5(target)) !== (await disk.md5(source))) throw new Error(`${target} exists already`)
}

const sourceOf = (row: EditedRow) => withoutScheme(row.oldFilePath ?? '')

/** An item can be used without its thumbnail, so a failure is only logged. */
async function copyThumbnail({ old_thumb_data = '', thumb_data }: EditedRow, folder: string): Promise<void> {
  try {
    await copyPhoto(old_thumb_data, below(folder, thumb_data))
  } catch (error) {
    failed('copyData readStream error', error)
  }
}

/** One file's failure doesn't keep the other rows from their files. Answers the first failure. */
async function forEachRow(
  { pending }: AlbumDatabase,
  rows: EditedRow[],
  step: (row: EditedRow) => string,
  work: (row: EditedRow) => Promise<void>,
): Promise<RowFailure | undefined> {
  const failures: Failure[] = []
  const undoneIds: number[] = []
  // An edit also answers the rows that it has retired; their files stay where they are.
  for (const row of rows.filter(({ oldFilePath }) => oldFilePath)) {
    try {
      if (pending.wasUndone(row)) throw new Error(`The edit of ${row.fileName} has been undone`)
      await work(row)
      pending.confirm(row)
    } catch (error) {
      failures.push(failed(step(row), error))
      await pending.undo(row).then(
        (ids) => undoneIds.push(...ids),
        (cause) => failed(`undo error. id: [${row._id}], error`, cause),
      )
    }
  }
  return failures[0] && { ...failures[0], undoneIds }
}

export function copysData(database: AlbumDatabase, { updateData, customSavePath }: RowTransfer) {
  async function copy(row: EditedRow) {
    const folder = row.save_dir || customSavePath
    const target = below(folder, row.original_data)
    await refuseToReplace(target, sourceOf(row))
    await followFolder(database, row, folder)
    await copyPhoto(sourceOf(row), target)
    await copyThumbnail(row, folder)
  }
  return forEachRow(database, updateData, () => 'copysData error', copy)
}

export function movesData(database: AlbumDatabase, { updateData, customSavePath }: RowTransfer) {
  async function move(row: EditedRow) {
    const target = below(customSavePath, row.original_data)
    await refuseToReplace(target, sourceOf(row))
    await followFolder(database, row, customSavePath)
    await disk.rename(sourceOf(row), target)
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
    savedList.push({ ...row, md5: await copyWithoutGroup(sourceOf(row), below(row.save_dir, row.original_data)) })
    await copyThumbnail(row, row.save_dir)
  }
  const failure = await forEachRow(database, insertData, ({ _id }) => `saveGroups error. id: [${_id}], error`, save)
  return failure ? { ...failure, savedList } : savedList
}

/** Answers the MD5 of the new file. */
async function copyWithoutGroup(source: string, target: string): Promise<string> {
  await disk.makeFolder(dirname(target))
  await completeFile(target, async (temporary) => {
    await disk.copy(source, temporary)
    await clearGroupId(temporary)
    await refuseToReplace(target, temporary)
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

/** Brings the files of copied, moved and split items to the paths that their rows name. */
import { open, stat } from 'node:fs/promises'
import { dirname, isAbsolute, relative, resolve, sep } from 'node:path'
import { completeFile } from '@/base/main/complete-file'
import * as disk from '@/platform/main/files/disk'
import type { Failure, RowTransfer } from '../../common/bridge'
import { GROUP_ID_FROM_END, hasGroupMarker, TAIL_BYTES } from '../../common/photo-trailer'
import type { EditedRow } from '../../common/requests'
import { withoutScheme } from '../../common/rows'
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
 * most drives ignore the case of names. The same content is no obstacle, so that a call can be repeated.
 */
async function refuseToReplace(target: string, source: string): Promise<void> {
  if (!(await disk.stat(target))) return
  if ((await disk.md5(target)) !== (await disk.md5(source))) throw new Error(`${target} exists already`)
}

const sourceOf = (row: EditedRow) => withoutScheme(row.oldFilePath ?? '')

/** An item can be used without its thumbnail, so a failure is only logged. */
export async function copyThumbnail({ old_thumb_data = '', thumb_data }: EditedRow, folder: string): Promise<void> {
  try {
    await copyPhoto(old_thumb_data, below(folder, thumb_data))
  } catch (error) {
    failed('copyData readStream error', error)
  }
}

/** One file's failure doesn't keep the other rows from their files. Answers the first failure. */
async function forEachRow(
  rows: EditedRow[],
  step: (row: EditedRow) => string,
  work: (row: EditedRow) => Promise<void>,
) {
  const failures: Failure[] = []
  for (const row of rows) await work(row).catch((error) => failures.push(failed(step(row), error)))
  return failures.at(0)
}

export function copysData({ updateData, customSavePath }: RowTransfer): Promise<Failure | undefined> {
  return forEachRow(
    updateData.filter(hasFilesToFetch),
    () => 'copysData error',
    async (row) => {
      const folder = row.save_dir || customSavePath
      await copyThumbnail(row, folder)
      const target = below(folder, row.original_data)
      await refuseToReplace(target, sourceOf(row))
      await copyPhoto(sourceOf(row), target)
    },
  )
}

export function movesData({ updateData, customSavePath }: RowTransfer): Promise<Failure | undefined> {
  return forEachRow(
    updateData.filter(hasFilesToFetch),
    () => 'movesData error',
    async (row) => {
      const target = below(customSavePath, row.original_data)
      await refuseToReplace(target, sourceOf(row))
      await disk.rename(sourceOf(row), target)
    },
  )
}

/** An edit also answers the rows that it has retired; their files stay where they are. */
const hasFilesToFetch = (row: EditedRow) => !!row.oldFilePath

export async function saveGroups({ insertData }: { insertData: EditedRow[] }) {
  const savedList: EditedRow[] = []
  const failure = await forEachRow(
    insertData,
    ({ _id }) => `saveGroups error. id: [${_id}], error`,
    async (row) => {
      await copyThumbnail(row, row.save_dir)
      savedList.push({ ...row, md5: await copyWithoutGroup(sourceOf(row), below(row.save_dir, row.original_data)) })
    },
  )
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

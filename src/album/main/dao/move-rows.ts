/** Moves items into an album, as rows. The bridge's `movesData` then moves their files. */
import type { RowValues } from '@/data/main/sqlite-database'
import type { ConflictRow, EditedRow, TransferRequest } from '../../common/requests'
import { isInGroup, ItemStatus, pathsOf, type AlbumRow } from '../../common/rows'
import type { AlbumDatabase } from './album-database'
import { handleRename, uploadRecordOf } from './arriving-names'
import { idsOf, log } from './log'
import { nameInTarget, otherMembers, targetColumns, targetFields } from './transfer'

/** Until the cloud knows an item, its album path serves as its id. */
export const isCreatedHere = (row: AlbumRow) => row.metaId === row.original_data

export async function updateDataForMove(database: AlbumDatabase, request: TransferRequest, isRenaming = false) {
  log('updateDataForMove begin.')
  log(`updateDataForMove sourceMetaIdList: ${idsOf(request.sourceMetaIdList)}`)
  const moveData: EditedRow[] = []
  const repeatFileList: ConflictRow[] = []
  /** A source may have been moved already, with an earlier member of its group. */
  const moved = new Set<number>()

  // Each row is written before the next name is chosen, or two photos would get the same one.
  async function move(row: AlbumRow, fileName: string) {
    moved.add(row._id)
    moveData.push(await handleMoveFile(database, request, row, fileName))
    if (isCreatedHere(row)) moveData.push({ ...row, user_status: ItemStatus.GONE, isOnceData: true })
  }

  for (const source of request.sourceMetaIdList) {
    if (moved.has(source._id)) continue
    log(`updateDataForMove handle id: [${source._id}, metaId: [${source.metaId}]]`)
    if (isCreatedHere(source)) log(`updateDataForMove change item data. metaId = ${source.metaId}`)
    const { newFileName, repeatFileObj } = await nameInTarget(database, source, request, isRenaming)
    if (repeatFileObj) {
      repeatFileList.push(repeatFileObj)
      continue
    }
    await move(source, newFileName)
    if (!isInGroup(source.groupId)) continue

    log(`updateDataForMove special file. id: [${source._id}], metaId: [${source.metaId}], groupId: [${source.groupId}]`)
    const members = await otherMembers(database, source)
    log(`updateDataForMove special group files. ids: [${idsOf(members)}]`)
    for (const member of members)
      await move(member, await handleRename(database, member.fileName, request.clientBucketId))
  }
  log(`updateDataForMove end. moveData: ${idsOf(moveData)}; repeatFileList: ${idsOf(repeatFileList)}; `)
  return { moveData, repeatFileList }
}

async function handleMoveFile(
  database: AlbumDatabase,
  request: TransferRequest,
  source: AlbumRow,
  fileName: string,
): Promise<EditedRow> {
  const place = targetColumns(request, fileName)
  const changes = {
    ...place,
    // The page has the file moved below the album's save folder, wherever it lay before.
    save_dir: database.saveDir || source.save_dir,
    ...(isCreatedHere(source) && { metaId: place.original_data }),
    ...(source.original_media && {
      original_media: JSON.stringify({ ...uploadRecordOf(source), fileName, ...targetFields(request) }),
    }),
  }
  await database.updateItem(source._id, changes)

  const { thumbUrl, originUrl } = pathsOf(source)
  const row = { ...source, ...changes, old_thumb_data: thumbUrl, oldFilePath: originUrl }
  const columns = Object.fromEntries(Object.keys(changes).map((column) => [column, (source as RowValues)[column]]))
  database.pending.add(row, { _id: row._id, columns })
  return { ...row, ...pathsOf(row) }
}

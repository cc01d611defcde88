/**
 * Pages hand in the rows that they show. Since these were read, the items can have been moved, renamed or deleted, so each
 * edit starts by reading them again.
 */
import type { ConflictRequest, EditedRow, SplitRequest, TransferRequest } from '../../common/requests'
import { ItemStatus, type AlbumRow } from '../../common/rows'
import { IN_LIST, type AlbumDatabase } from './album-database'
import { idsOf } from './log'
import { contestedName } from './transfer'

async function storedRows(database: AlbumDatabase, given: readonly Pick<AlbumRow, '_id'>[]) {
  const stored = await database.items(`_id ${IN_LIST}`, idsOf(given))
  return new Map(stored.map((row) => [row._id, row]))
}

/** In the given order. An item that has been removed is left out, unless none is left. */
export async function readSources(database: AlbumDatabase, request: TransferRequest): Promise<TransferRequest> {
  const ids = new Set(idsOf(request.sourceMetaIdList))
  const stored = await storedRows(database, request.sourceMetaIdList)
  const rows = [...ids].flatMap((id) => stored.get(id) ?? [])
  const sourceMetaIdList = rows.filter(({ user_status }) => user_status !== ItemStatus.GONE)
  if (ids.size && !sourceMetaIdList.length) throw new Error('The items are no longer in the album')
  return { ...request, sourceMetaIdList }
}

/** A row that has left its place since no longer stands in the way, and must not be replaced: it comes as gone. */
export async function readConflicts(database: AlbumDatabase, request: ConflictRequest): Promise<ConflictRequest> {
  const stored = await storedRows(database, request.data)
  const data = request.data.map((given) => {
    const row = stored.get(given._id)
    const isInPlace = row?.fileName === given.fileName && row.original_data === given.original_data
    const sourceFileName = contestedName(given)
    return isInPlace ? { ...row, sourceFileName } : { ...given, sourceFileName, user_status: ItemStatus.GONE }
  })
  // Imported photos have no rows yet.
  const params = request.type === 'import' ? request.params : await readSources(database, request.params)
  return { ...request, data, params }
}

export async function readGroup(database: AlbumDatabase, request: SplitRequest): Promise<SplitRequest> {
  const firstItem = (await storedRows(database, [request.firstItem])).get(request.firstItem._id)
  if (!firstItem) throw new Error('The item is no longer in the album')
  return { ...request, firstItem }
}

/** Only the digest comes from the page, and the shot that the photo was made from. */
export async function readSingles(database: AlbumDatabase, { updateDataList }: { updateDataList: EditedRow[] }) {
  const stored = await storedRows(database, updateDataList)
  const rows = updateDataList.flatMap(({ _id, md5, oldId }): EditedRow[] => {
    const row = stored.get(_id)
    return row ? [{ ...row, md5, oldId }] : []
  })
  return { updateDataList: rows }
}

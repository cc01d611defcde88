/**
 * A move or copy as the user sees it: first the items whose names are free in the target album, then, once the user
 * has chosen, the others, which replace their namesakes or are kept beside them.
 */
import type { ConflictRequest, ConflictRow, EditedRow, TransferRequest } from '../../common/requests'
import { ItemStatus, pathsOf, type AlbumRow } from '../../common/rows'
import type { AlbumDatabase } from './album-database'
import { liveItemsNamed } from './arriving-names'
import { updateDataForCopy } from './copy-rows'
import { idsOf, log } from './log'
import { updateDataForMove } from './move-rows'
import { contestedName, sourcesInConflict } from './transfer'

const DONE = { status: 0, success: true }

const only = (request: TransferRequest, sourceMetaIdList: AlbumRow[]) => ({ ...request, sourceMetaIdList })

async function findConflicts(
  database: AlbumDatabase,
  name: string,
  { sourceMetaIdList, clientBucketId }: TransferRequest,
) {
  log(`${name} begin. target: ${clientBucketId}`)
  const lookUps = sourceMetaIdList.map(async ({ fileName }) => {
    const rows = await liveItemsNamed(database, fileName, clientBucketId)
    return rows.map((row): ConflictRow => ({ ...row, sourceFileName: fileName }))
  })
  const namesakes = await Promise.all(lookUps)
  const conflicts = namesakes.flat()
  log(`${name} has: ${idsOf(conflicts)}`)
  return { conflicts, free: sourceMetaIdList.filter((_, at) => !namesakes[at]!.length) }
}

export async function moveMetas(database: AlbumDatabase, request: TransferRequest) {
  const { conflicts, free } = await findConflicts(database, 'moveMetas', request)
  const { moveData, repeatFileList } = await updateDataForMove(database, only(request, free))
  const has = [...conflicts, ...repeatFileList]
  log(`moveMetas end. updateData: ${idsOf(moveData)}, has: ${idsOf(has)}`)
  return { ...DONE, updateData: moveData, has: has.length ? has : null }
}

export async function copyMetas(database: AlbumDatabase, request: TransferRequest) {
  const { conflicts, free } = await findConflicts(database, 'copyMetas', request)
  if (free.length) log('copyMetas copy handle')
  const copied = free.length ? await updateDataForCopy(database, only(request, free)) : undefined
  const has = [...conflicts, ...(copied?.repeatFileList ?? [])]
  log(`copyMetas end. updateData: ${idsOf(copied?.insertData)}; has: ${idsOf(has)}`)
  return { ...DONE, updateData: copied?.insertData, has: has.length ? has : null }
}

/** Finds sources that already lie in the target album. */
function ownConflicts(name: string, { params, data }: ConflictRequest): (row: AlbumRow) => boolean {
  log(`${name} begin.`)
  const sourceIds = new Set(idsOf(params.sourceMetaIdList))
  const sameIds = new Set(idsOf(data).filter((id) => sourceIds.has(id)))
  log(`${name} sameIds: ${[...sameIds]}`)
  return ({ _id }) => sameIds.has(_id)
}

async function transferRenamed(database: AlbumDatabase, request: TransferRequest, type: ConflictRequest['type']) {
  if (type === 'move') return (await updateDataForMove(database, request, true)).moveData
  return (await updateDataForCopy(database, request, true)).insertData
}

/** Keeps both. An item that is moved onto itself is copied. */
export async function moveMetasSaveAll(database: AlbumDatabase, request: ConflictRequest) {
  const { params, data, type } = request
  const isOwnConflict = ownConflicts('moveMetasSaveAll', request)
  const isSetApart = (row: AlbumRow) => type === 'move' && isOwnConflict(row)
  const setApart = params.sourceMetaIdList.filter(isSetApart)
  const others = params.sourceMetaIdList.filter((row) => !isSetApart(row))
  log(`moveMetasSaveAll moveSameFiles: ${idsOf(setApart)}`)
  log(`moveMetasSaveAll sourceList: ${idsOf(others)}`)

  // Without conflicts, none of them has been brought over yet.
  const sources = data.length ? sourcesInConflict(others, data) : others
  log(`moveMetasSaveAll begin handle: ${idsOf(sources)}`)
  const updateData = await transferRenamed(database, only(params, sources), type)
  const insertData = setApart.length ? await transferRenamed(database, only(params, setApart), 'copy') : []
  log(`moveMetasSaveAll end. insertData: ${idsOf(insertData)}; updateData: ${idsOf(updateData)}; `)
  return { ...DONE, insertData, updateData }
}

/** The arriving item gets a counter all the same: the retired one's file stays until the sync service removes it. */
export async function moveMetasReplaceAll(database: AlbumDatabase, request: ConflictRequest) {
  const { params, data, type } = request
  const isOwnConflict = ownConflicts('moveMetasReplaceAll', request)
  const repeatList = data.filter((row) => !isOwnConflict(row))
  const others = params.sourceMetaIdList.filter((row) => !isOwnConflict(row))
  log(`moveMetasReplaceAll repeatList: ${idsOf(repeatList)}`)
  log(`moveMetasReplaceAll sourceList: ${idsOf(others)}`)

  const sources = sourcesInConflict(others, repeatList)
  log(`moveMetasReplaceAll begin handle: ${idsOf(sources)}`)
  const newDataList = await transferRenamed(database, only(params, sources), type)
  const successors = new Map(sources.map((source) => [source.fileName, arrivalOf(source, newDataList)]))
  const deleteData = await retire(database, repeatList, successors)
  log(`moveMetasReplaceAll deleteData: ${idsOf(deleteData)}`)
  const lists = `newDataList: ${idsOf(newDataList)}; deleteData: ${idsOf(deleteData)}`
  log(`moveMetasReplaceAll end. ${lists}; updateData: ${newDataList.length} + ${deleteData.length}`)
  return { ...DONE, newDataList, deleteData, updateData: [...deleteData, ...newDataList] }
}

/** A photo is only replaced by one that arrives. */
function arrivalOf(source: AlbumRow, arriving: EditedRow[]): EditedRow {
  const { originUrl } = pathsOf(source)
  // A moved item keeps its id; a copy names its source's file.
  const arrival = arriving.find((row) => row._id === source._id || row.oldFilePath === originUrl)
  if (arrival?.user_status !== ItemStatus.LIVE)
    throw new Error(`${source.fileName} can't be brought into the album, so it replaces nothing`)
  return arrival
}

/** A row that can't be written stays live, and the arriving item is kept beside it. */
async function retire(database: AlbumDatabase, rows: ConflictRow[], successors: Map<string, EditedRow>) {
  const replaced = rows.filter((row) => row.user_status === ItemStatus.LIVE && successors.has(contestedName(row)))
  const gone = { user_status: ItemStatus.GONE }
  const writes = await Promise.allSettled(replaced.map(({ _id }) => database.updateItem(_id, gone)))
  const retired = replaced.filter((_, at) => writes[at]!.status === 'fulfilled')
  for (const row of retired) {
    database.pending.add(successors.get(contestedName(row))!, {
      _id: row._id,
      columns: { user_status: ItemStatus.LIVE },
    })
  }
  return retired.map((row): EditedRow => ({ ...row, ...gone }))
}

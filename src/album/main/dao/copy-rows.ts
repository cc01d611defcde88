/** Copies items into an album, as rows. The bridge's `copysData` then copies their files. */
import type { RowValues } from '@/data/main/sqlite-database'
import type { ConflictRow, EditedRow, TransferRequest } from '../../common/requests'
import { ClientSource, isInGroup, ItemStatus, type AlbumRow, type GroupId } from '../../common/rows'
import type { AlbumDatabase } from './album-database'
import { handleRename, uploadRecordOf } from './arriving-names'
import { insertDerivedRow } from './derived-row'
import { downloadedRecord } from './items'
import { idsOf, log } from './log'
import { nameInTarget, otherMembers, targetColumns, targetFields } from './transfer'

// prettier-ignore
const CARRIED_ALONG = [
  'mediaFormat', 'mediaType', 'groupType', 'duration', 'width', 'height', 'indexInGroup', 'md5', 'dimension',
  'clientCreateTime', 'totalSize', 'orientation', 'version', 'longitude', 'latitude', 'geoHash', 'status', 'address',
  'label_type', 'label_name', 'user_action', 'user_sync', 'extData1', 'extData2', 'extData3', 'extData4', 'extData5',
  'extAttrMap',
]

/**
 * A record with fewer fields is reported in the log as an error, yet its item is still copied.
 */
const FIELDS_OF_A_FULL_RECORD = 35

/**
 * Takes the sources one by one. A source ends as a stored row in `insertData`, as its namesake in
 * `repeatFileList`, or, when its row can't be stored, as a log line only, so the result doesn't
 * tell the caller of that failure. A source set aside as a repeat doesn't bring its group along.
 */
export async function updateDataForCopy(database: AlbumDatabase, request: TransferRequest, isRenaming = false) {
  log('updateDataForCopy begin.')
  log(`updateDataForCopy sourceMetaIdList: ${idsOf(request.sourceMetaIdList)}`)
  const insertData: EditedRow[] = []
  const repeatFileList: ConflictRow[] = []
  /** A source may have been copied already, with an earlier member of its group. */
  const copied = new Set<number>()

  async function copy(source: AlbumRow, fileName: string, groupId: GroupId) {
    // Noted before the insert, so that a member whose insert failed isn't tried again when the
    // request lists it too.
    copied.add(source._id)
    const row = await handleCopyFile(database, request, source, { fileName, groupId })
    if (row) insertData.push(row)
    else log('handleCopyFile error.')
  }

  for (const source of request.sourceMetaIdList) {
    if (copied.has(source._id)) continue
    const { newFileName, repeatFileObj } = await nameInTarget(database, source, request, isRenaming)
    if (repeatFileObj) {
      repeatFileList.push(repeatFileObj)
      continue
    }
    // The copies need a group id of their own, or they would join the burst they come from. An
    // item outside a group keeps its value, with null stored as 0.
    const groupId = isInGroup(source.groupId) ? await unusedGroupId(database) : (source.groupId ?? 0)
    await copy(source, newFileName, groupId)
    if (!isInGroup(groupId)) continue

    const about = `id: [${source._id}], metaId: [${source.metaId}], oldGroupId: [${source.groupId}]`
    log(`updateDataForCopy special file.  ${about}, newGroupId: [${groupId}]`)
    const members = await otherMembers(database, source)
    log(`updateDataForCopy special group files. ids: [${idsOf(members)}]`)
    for (const member of members) {
      // One after the other: `handleRename` reads the names stored in the album, so each copy must
      // have its row before the next name is chosen. Two members called `same.jpg` could otherwise
      // get one name.
      await copy(member, await handleRename(database, member.fileName, request.clientBucketId), groupId)
    }
  }
  log(`updateDataForCopy end. insertData: ${idsOf(insertData)}; repeatFileList: ${idsOf(repeatFileList)}; `)
  return { insertData, repeatFileList }
}

/** The current second, or the next one that no group bears. */
async function unusedGroupId(database: AlbumDatabase): Promise<string> {
  let id = Math.floor(Date.now() / 1000)
  // Asks for the number and for its text, as either may be stored. With 1700000000 taken,
  // 1700000001 is tried next. Nothing reserves the id until a row with it is stored.
  while (await database.get('SELECT 1 FROM AlbumFront WHERE groupId IN (?, ?)', [id, String(id)])) id++
  return String(id)
}

async function handleCopyFile(
  database: AlbumDatabase,
  request: TransferRequest,
  source: AlbumRow,
  { fileName, groupId }: Pick<AlbumRow, 'fileName' | 'groupId'>,
): Promise<EditedRow | undefined> {
  log(`handleCopyFile. sid: [${source._id}], name: ${fileName}, groupId: ${groupId}`)
  const now = Date.now()
  const record = source.original_media ? uploadRecordOf(source) : await downloadedRecord(database, source._id)
  if (Object.keys(record).length < FIELDS_OF_A_FULL_RECORD) {
    const about = `id: ${source._id}, metaId: ${source.metaId}, originalMediaObj: ${JSON.stringify(record)}`
    log(`handleCopyFile original_media length error: ( ${about})`, 'error')
  }
  const ownFields = { fileName, groupId, clientSource: ClientSource.DESKTOP }
  const place = targetColumns(request, fileName)
  // Later entries win over earlier ones. `metaId` is the path in the target, so `insertDerivedRow`
  // finds a second row for one place as a twin and drops it. It also fills `thumb_data`, whose
  // name needs the new row's id.
  const columns = {
    ...Object.fromEntries(CARRIED_ALONG.map((column) => [column, (source as RowValues)[column]])),
    ...ownFields,
    ...place,
    metaId: place.original_data,
    modifiedTime: now,
    createTime: String(now),
    thumb_data: '',
    save_dir: database.saveDir || source.save_dir,
    user_status: ItemStatus.LIVE,
    original_media: JSON.stringify({ ...record, ...ownFields, ...targetFields(request), createTime: now }),
  }
  return insertDerivedRow(database, columns, source)
}

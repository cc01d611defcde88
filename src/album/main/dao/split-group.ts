/** Splits a burst group into single photos, as rows. The bridge's `saveGroups` then writes their files. */
import { getNoRepeatName } from '../../common/names'
import type { EditedRow, SplitRequest } from '../../common/requests'
import { isInGroup, ItemStatus } from '../../common/rows'
import { IN_LIST, type AlbumDatabase } from './album-database'
import { namesIn, uploadRecordOf } from './arriving-names'
import { insertDerivedRow } from './derived-row'
import { downloadedRecord } from './items'
import { LIVE } from './list-statements'
import { idsOf, log } from './log'

const NO_GROUP = { groupId: '0', groupType: 0, indexInGroup: 0 }

export async function saveGroups(database: AlbumDatabase, { isSaveAll, list, firstItem }: SplitRequest) {
  const { groupId, clientBucketId, original_data } = firstItem
  const folder = original_data.slice(0, original_data.lastIndexOf('/') + 1)
  const about = `groupId: ${groupId}, clientBucketId: ${clientBucketId}, clientPath: ${folder}`
  log(`saveGroups begin. isSaveAll: ${isSaveAll}, ${about}`)
  // Taken for a group, the id 0 would retire every single item of the album.
  if (!isInGroup(groupId)) throw new Error('The item is in no burst group')

  const group = await database.items(`${LIVE} AND groupId = ? AND clientBucketId = ?`, groupId, clientBucketId)
  const chosenIds = new Set(idsOf(isSaveAll ? group : list))
  const chosen = group.filter(({ _id }) => chosenIds.has(_id))
  const unchosen = group.filter(({ _id }) => !chosenIds.has(_id))
  log(`saveGroups checkedIds: ${JSON.stringify(idsOf(chosen))}`)
  // The group may have been split since the page read it.
  if (!chosen.length) throw new Error('No photo of the group was chosen')
  const names = await namesIn(database, clientBucketId)

  const insertData: EditedRow[] = []
  const notSaved = new Set<number>()
  for (const member of chosen) {
    const { _id: oldId, ...columns } = member
    const fileName = getNoRepeatName(member.fileName, names)
    names.push(fileName)
    const path = folder + fileName
    const single = { ...columns, ...NO_GROUP, fileName, metaId: path, original_data: path }
    const row = await insertDerivedRow(database, single, member)
    if (row) {
      insertData.push({ ...row, oldId })
      // The shots that weren't chosen are only given up once all chosen ones are safe.
      for (const { _id, user_status } of [...unchosen, member]) {
        database.pending.add(row, { _id, columns: { user_status } })
      }
    } else {
      log(`saveGroups insert data error. metaId: [${path}]`)
      notSaved.add(oldId)
    }
  }
  log(`saveGroups insertIds: ${JSON.stringify(idsOf(insertData))}`)

  const deleteData = group
    .filter(({ _id }) => !notSaved.has(_id))
    .map((row) => ({ ...row, user_status: ItemStatus.GONE }))
  await database.run(`UPDATE AlbumFront SET user_status = ? WHERE _id ${IN_LIST}`, [ItemStatus.GONE, idsOf(deleteData)])
  log(`saveGroups deleteIds: ${JSON.stringify(idsOf(deleteData))}`)
  return { insertData, deleteData }
}

/** Stores the digests of the files that the bridge has written. */
export async function updateSaveGroupInfo(
  database: AlbumDatabase,
  { updateDataList }: { updateDataList: EditedRow[] },
) {
  for (const row of updateDataList) {
    const { _id, md5, fileName, groupId, groupType, indexInGroup, clientPathMode, clientSource } = row
    log(`updateSaveGroupInfo id: [${_id}], md5: [${md5}]`)
    // Once the row has a record of its own, moves keep that up to date.
    const record = row.original_media ? uploadRecordOf(row) : await downloadedRecord(database, row.oldId)
    const own = { fileName, groupId, groupType, indexInGroup, clientPathMode, clientSource, checkSum: md5 }
    await database.updateItem(_id, { md5, original_media: JSON.stringify({ ...record, ...own }) })
  }
}

/** Chooses the name of an item that is moved, copied or imported into an album. */
import { getJsonParse } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { splitName } from '@/data/files/common/file-names'
import { getNoRepeatName } from '../../common/names'
import type { Arrival, ArrivalName } from '../../common/requests'
import { ItemStatus, type AlbumRow, type BucketId } from '../../common/rows'
import type { PreUploadRecord } from '../../common/pre-upload-record'
import { IN_LIST, type AlbumDatabase } from './album-database'
import { LIVE } from './list-statements'
import { idsOf } from './log'

const NOT_LIVE = [ItemStatus.RECYCLED, ItemStatus.RECYCLED_WITH_FOLDER, ItemStatus.GONE]

const log = (line: string) => commonLog(`[Album] [renameRepeatFileInDel] ${line}`)

export const uploadRecordOf = (row: AlbumRow) => getJsonParse(row.original_media) as Partial<PreUploadRecord>

/** Most drives ignore the case of names. */
export const liveItemsNamed = (database: AlbumDatabase, fileName: string, bucket: BucketId) =>
  database.items(`${LIVE} AND clientBucketId = ? AND fileName = ? COLLATE NOCASE`, bucket, fileName)

/** The names in an album, whatever their items' state: a deleted item's file may still lie there. */
export async function namesIn(database: AlbumDatabase, bucket: BucketId): Promise<string[]> {
  const sql = 'SELECT fileName FROM AlbumFront WHERE clientBucketId = ?'
  return (await database.allWithParams<AlbumRow>(sql, [bucket])).map(({ fileName }) => fileName)
}

export async function handleRename(database: AlbumDatabase, fileName: string, bucket: BucketId): Promise<string> {
  return getNoRepeatName(fileName, await namesIn(database, bucket))
}

/** Steps aside for deleted items and for live ones of another size; a live one of the same size is a repeat. */
export async function renameRepeatFileInDel(database: AlbumDatabase, arrival: Arrival): Promise<ArrivalName> {
  const { fileName, clientBucketId, newFileSize } = arrival
  const { base, extension } = splitName(fileName)
  log(`${fileName.lastIndexOf('.')} * ${extension} * ${base}`)

  async function similarNames(states: ItemStatus[], label: string): Promise<string[]> {
    const condition = `clientBucketId = ? AND fileName LIKE ? AND user_status ${IN_LIST}`
    const rows = await database.items(condition, clientBucketId, `${base}%${extension}`, states)
    const names = rows.map((row) => row.fileName)
    log(`${label}: ${names} and ${names.length}`)
    return names
  }

  /** Undefined when no live item bears the name. */
  async function againstLive(name: string, mark = ''): Promise<ArrivalName | undefined> {
    const namesakes = await liveItemsNamed(database, name, clientBucketId)
    log(`${mark}repeatFiles: ${idsOf(namesakes)} and ${namesakes.length}`)
    const [namesake] = namesakes
    if (!namesake) return undefined
    const { fileSize } = uploadRecordOf(namesake)
    commonLog(`${mark ? `${mark}repeatFileSize` : 'repeatFileSize and newFileSize'}: ${fileSize} and ${newFileSize}`)
    const isRepeat = String(fileSize ?? '') === String(newFileSize ?? '')
    if (isRepeat) return { newFileName: name, repeatFileObj: { ...namesake, sourceFileName: fileName } }
    const taken = await similarNames([ItemStatus.LIVE, ...NOT_LIVE], `${mark}likeRepeatNameDel`)
    return { newFileName: getNoRepeatName(name, taken) }
  }

  async function againstDeleted(): Promise<ArrivalName> {
    const newFileName = getNoRepeatName(fileName, await similarNames(NOT_LIVE, 'likeFileNameInDel'))
    return (newFileName !== fileName && (await againstLive(newFileName, '** '))) || { newFileName }
  }

  const result = (await againstLive(fileName)) ?? (await againstDeleted())
  log(`${result.newFileName} and ${result.repeatFileObj?._id}`)
  return result
}

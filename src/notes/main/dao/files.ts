/** The records of the local files behind attachments and documents. The sync service uploads the files they name. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { guid as newGuid } from '@/base/common/random-words'
import { TaskQueue } from '@/data/main/task-queue'
import { isWindows } from '@/platform/main/facts'
import type { FileInfo } from '../../common/database-methods'
import { LIST, type Methods } from './methods'

/**
 * The table name becomes part of the SQL text, where it can't be a bound value, so it has to come
 * from this map. For a kind that isn't listed, `file_isUploadCloud` answers an empty object.
 */
const OWNER_TABLES = new Map([
  ['note', 'Resource'],
  ['doc', 'Document'],
])

/** @public */
export const FileSql = {
  searchByIds: `SELECT guid, path, hasThumb, thumbPath FROM File WHERE guid IN ${LIST}`,
  create: `INSERT INTO File (guid, path, fileSize, checkSum, fileCreateTime, metaType, hasThumb, mimeType, width, height,
      duration, rotate, thumbPath, thumbCheckSum, thumbStyle,
      checkSumVersion, thumbCheckSumVersion, source, category, relateFlag, requestFrom)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 2, 2, 'ZEDURA', 'NOTES', 1, 'ROZUZE_DODUD')`,
  get_file_usn: (table: string) => `SELECT updateSequenceNum AS usn, guid FROM ${table} WHERE guid IN ${LIST}`,
}

const inserts = new TaskQueue()

export const fileReads = {
  async file_getFileInfoById(guids) {
    // `console.log` returns nothing, so a failed query ends in the same empty list as one that
    // found no rows.
    return (await this.allWithParams<FileInfo>(FileSql.searchByIds, [guids]).catch(console.log)) ?? []
  },

  async file_isUploadCloud({ type, guids }) {
    if (guids?.length === 0) return [] as []
    const table = OWNER_TABLES.get(type)
    if (!table) return {}
    const sql = FileSql.get_file_usn(table)
    const rows = await this.allWithParams<{ guid: string; usn: number | null }>(sql, [guids]).catch(console.log)
    // A number of 3 gives true, while 0 and null give false. A guid without a row gets no key at
    // all.
    return Object.fromEntries((rows ?? []).map(({ guid, usn }) => [guid, Boolean(usn)]))
  },
} satisfies Methods

export const fileWrites = {
  async file_addFileInfo(file) {
    const guid = newGuid()
    try {
      // The three lists follow the column order of `FileSql.create`: guid and path, then 5, 5 and
      // 3 values for its 15 placeholders. A value moved here lands in another column.
      const facts = [file.fileSize, file.checkSum, file.lastModified, file.metaType, Boolean(file.thumbPath)]
      const media = [file.mimeType, file.width, file.height, file.duration, file.rotate]
      const thumbnail = [storedPath(file.thumbPath), file.checkSumThumbnail, file.thumbStyle]
      await inserts.add(() =>
        this.run(FileSql.create, [guid, storedPath(file.domain), ...facts, ...media, ...thumbnail]),
      )
      return guid
    } catch (error) {
      commonLog(`file_addFileInfo#${errorText(error)}`)
      // A failed insert doesn't reject: the caller gets an empty guid and has to check for it.
      return ''
    }
  },
} satisfies Methods

/**
 * Only Windows uses the backslash as a separator; elsewhere it may belong to a file's name and
 * stays.
 */
const storedPath = (path?: string) => (isWindows() ? path?.replaceAll('\\', '/') : path)

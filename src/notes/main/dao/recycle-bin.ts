/** The recycle bin: notes go in, notes and documents are listed for 60 days, and come out again. */
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import {
  BIN_KEEPS_MS,
  BINNED,
  CONTENT_MISSING,
  ERASED,
  LIVE,
  SyncType,
  type BinnedDocument,
  type NoteRecord,
} from '../../common/records'
import { LIST, type Methods } from './methods'

const DEFAULT_ENTRIES = 50

// The bin's pages go by `updateSequenceNum`, which a row that was never uploaded lacks: the time stands in for it.
const BINNED_NOTES = `SELECT guid, updateTime AS updateSequenceNum, createTime, updateTime, deleted, title, contentDigest,
    thumbnail, importantLevel, bgColor, alarmTime, encryptType, type, pictureMode, stickTop, stickTopTime, paperTexture,
    pageMargins, noteBookGuid, oldAlarmTime
  FROM Note b`
/**
 * The left join keeps a document that has no File row; its documentKey, domainAddr and status are
 * then null.
 */
const BINNED_DOCUMENTS = `SELECT b.guid, b.deleted, b.name, b.mime, b.documentSize, b.updateTime, b.createTime,
    b.updateTime AS updateSequenceNum, f.guid AS documentKey, f.path AS domainAddr, f.status
  FROM Document b LEFT JOIN File f ON f.guid = b.fileID`
/**
 * The placeholders are the oldest time allowed, the page length and the offset, in that order. The
 * guid comes last to settle ties, so that equal times can't shuffle rows between pages. With its
 * `b.` prefix, `updateSequenceNum` is the table's column here and not the alias.
 */
const RECENT_PAGE = `WHERE b.deleted = ${BINNED} AND b.updateTime > ?
  ORDER BY b.updateTime DESC, b.updateSequenceNum DESC, b.createTime DESC, b.guid LIMIT ? OFFSET ?`

export const recycleBinReads = {
  async note_getRecentlyDeleted({ type, maxEntries = DEFAULT_ENTRIES, page = 1 }) {
    // Pages count from one: page 3 of 50 entries starts at offset 100. Page 0 is read as the first
    // page.
    const values = [Date.now() - BIN_KEEPS_MS, maxEntries, Math.max(page - 1, 0) * maxEntries]
    const read = <Row>(rows: string) => this.allWithParams<Row>(`${rows} ${RECENT_PAGE}`, values)
    return {
      notes: type === SyncType.Note ? await read<NoteRecord>(BINNED_NOTES) : [],
      documents: type === SyncType.Doc ? await read<BinnedDocument>(BINNED_DOCUMENTS) : [],
    }
  },
} satisfies Methods

export const recycleBinWrites = {
  async note_deleteNote(request) {
    await markNotes(this, request.remove, BINNED)
    // This runs second, so a guid that is in both lists ends up erased.
    await markNotes(this, request.delete, ERASED)
    return { data: [] as [] }
  },

  async note_recover({ type, notes, documents }) {
    if (type === SyncType.Note) await markNotes(this, notes, LIVE)
    if (type === SyncType.Doc) {
      // Documents have no `attrUpdateTime` or `ex1`, so they need a statement of their own beside
      // `markNotes`.
      const sql = `UPDATE Document SET deleted = ${LIVE}, updateTime = ?, dirty = 1 WHERE guid IN ${LIST}`
      await this.run(sql, [Date.now(), documents])
    }
    return [] as []
  },
} satisfies Methods

/**
 * All three moves of a note come through here. A missing or empty list touches nothing. `ex1`
 * survives only if it equals `CONTENT_MISSING`; any other value, NULL included, becomes NULL.
 */
async function markNotes(database: SqliteDatabase, guids: string[] | undefined, deleted: number) {
  if (!guids?.length) return
  // For a binned note, `updateTime` is also where the count of `BIN_KEEPS_MS` starts.
  const now = Date.now()
  // Whether its content is on this computer doesn't change with the move.
  await database.run(
    `UPDATE Note SET deleted = ?, updateTime = ?, attrUpdateTime = ?, dirty = 1, ex1 = iif(ex1 = ?, ex1, NULL)
     WHERE guid IN ${LIST}`,
    [deleted, now, now, CONTENT_MISSING, guids],
  )
}

/**
 * The program's own table `UnsentEdits`: which fields of an outside event are still to be sent. The table of the events
 * belongs to the sync service, and has no room for it.
 */
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import { Pending } from '../../common/records'
import type { EventChange } from '../common/operations'
import type { EventRow, UnsentEdits } from '../common/records'
import { nextUnsent } from '../common/unsent-edits'

const TABLE = 'UnsentEdits'

/** The first time, it also ends an earlier version's mark for refused changes, which the sync service doesn't know. */
export async function makeUnsentEditsTable(db: SqliteDatabase) {
  if (await db.get('SELECT 1 FROM sqlite_master WHERE name = ?', [TABLE])) return
  await db.exec(`CREATE TABLE IF NOT EXISTS ${TABLE} (localId TEXT PRIMARY KEY, fields TEXT, isRefused INTEGER);
    UPDATE caldavEvent SET synced = IIF(etag > '', ${Pending.NONE}, ${Pending.ADD}) WHERE synced = ${Pending.REFUSED}`)
}

/** Notes what a change of an event leaves to be sent, and gives the mark for its row. */
export async function noteUnsentEdits(db: SqliteDatabase, change: EventChange): Promise<number | undefined> {
  await makeUnsentEditsTable(db)
  const { localId, synced, edits, sent } = change
  const sql = `SELECT synced, etag, fields FROM caldavEvent LEFT JOIN ${TABLE} USING (localId) WHERE localId = ?`
  const stored = await db.get<Partial<EventRow> & { fields?: string }>(sql, [localId])
  const isRefused = synced === Pending.REFUSED
  // The event follows its provider again. One without a tag exists only here, and stays marked as new.
  const mark = isRefused ? (stored?.etag ? Pending.NONE : Pending.ADD) : (synced ?? stored?.synced)
  const unsent = nextUnsent({ synced: stored?.synced, unsent: unsentIn(stored?.fields) }, edits, sent)
  await db.delete(TABLE, localId, 'localId')
  // Without a list of its changes, the event is sent whole.
  const fields = unsent ? JSON.stringify(unsent) : null
  if (mark) await db.insert(TABLE, { localId, fields, isRefused: Number(isRefused) })
  return mark
}

export const unsentIn = (fields?: string | null): UnsentEdits | undefined => (fields ? JSON.parse(fields) : undefined)

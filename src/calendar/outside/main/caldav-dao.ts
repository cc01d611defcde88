/** `caldavDao`: everything that a page may run on the tables of the outside calendars, which the sync service creates. */
import type { SqlValue } from '@/data/main/database-protocol'
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import { Pending } from '../../common/records'
import type { CaldavOperations, OwnedEventRow } from '../common/operations'
import { DEFAULT_FREQUENCY, type NewAccount } from '../common/records'
import { makeUnsentEditsTable, noteUnsentEdits, unsentIn } from './unsent-edits-table'

type CaldavDao = {
  [Name in keyof CaldavOperations]: (
    ...argument: Parameters<CaldavOperations[Name]>
  ) => Promise<ReturnType<CaldavOperations[Name]>>
}

/**
 * The column lists serve both as SQL text and as the filter of `rowOf`, which splits them at a
 * comma and one space.
 */
const ACCOUNT_COLUMNS =
  'account, source, authorization, refresh_token, syncURL, frequency, status, syncToken, lastSyncTime'
const CALENDAR_COLUMNS =
  'account_id, accountDisplayName, accountURL, source, ctag, color, syncToken, canEdit, visible, synced'
const EVENT_COLUMNS = 'content, accountURL, eventURL, etag, localId, synced, active, reminder_lastupdate'
const EVENTS_WITH_CALENDARS = 'caldavEvent JOIN caldavCalendar USING (accountURL)'
/**
 * `isRefused` comes from the joined `UnsentEdits`, and is NULL for an event without a row there.
 * IS NOT 1 lets those through, where <> 1 would drop them.
 */
const WHERE_PENDING = `WHERE caldavEvent.synced BETWEEN ${Pending.ADD} AND ${Pending.DELETE} AND isRefused IS NOT 1`

/** The fields of a page's record that are columns of the table. */
function rowOf(columns: string, record: object): Record<string, SqlValue> {
  const names = columns.split(', ')
  return Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name)))
}

/**
 * Gives each account column a value, so that a field missing from the record is written as null
 * and no older value stays behind.
 */
const NO_ACCOUNT = Object.fromEntries(ACCOUNT_COLUMNS.split(', ').map((name) => [name, null]))
const accountRow = (account: NewAccount) => ({ ...NO_ACCOUNT, ...rowOf(ACCOUNT_COLUMNS, account) })

export const caldavDao = (db: SqliteDatabase): CaldavDao => ({
  async insertAccount(account) {
    const row = accountRow(account)
    const _id = await db.insertWithResult('caldavAccount', row)
    return db.formatData({ _id, ...(row as unknown as NewAccount) }, 'SAVE_CODE')
  },

  async updateRefreshToken(account) {
    // The whole row is written, so the caller has to pass a complete record: a lone new token
    // would clear the other columns. `rowOf` drops `_id`, which is no listed column, so it is
    // added again.
    await db.update('caldavAccount', { ...accountRow(account), _id: account._id }, '_id')
    return account
  },

  async setFrequency(change) {
    await db.update('caldavAccount', { _id: change._id, frequency: change.frequency ?? DEFAULT_FREQUENCY }, '_id')
    return change
  },

  async deleteAccount({ _id }) {
    await db.delete('caldavAccount', _id, '_id')
    return db.formatData({ _id }, 'DELETE_CODE')
  },

  getAccountList: () => db.all(`SELECT _id, ${ACCOUNT_COLUMNS} FROM caldavAccount`),

  getAccountBySeriesMasterId: (eventURL) =>
    db.allWithParams(`SELECT account_id, accountURL FROM ${EVENTS_WITH_CALENDARS} WHERE eventURL = ?`, [eventURL]),

  // Name and source count together: the same name at two providers makes two accounts.
  isLogin: async ({ account, source }) =>
    Boolean(await db.get('SELECT 1 FROM caldavAccount WHERE account = ? AND source = ?', [account, source])),

  // Without an account the parameter is null, and `account_id` is compared with itself. IS makes
  // that true even for a NULL, so all calendars are listed; with 7, only those of account 7.
  getCalendarList: (accountId) =>
    db.allWithParams(
      `SELECT _id, ${CALENDAR_COLUMNS}, accountDisplayName AS displayName, 'caldav' AS accountName, accountURL AS id
        FROM caldavCalendar WHERE account_id IS COALESCE(?, account_id)`,
      [accountId ?? null],
    ),

  async updateCalendar(change) {
    await db.update('caldavCalendar', rowOf(CALENDAR_COLUMNS, change), 'accountURL')
    return change
  },

  // A plain address asks for everything, since SQLite takes a negative LIMIT as none. For pages,
  // the last `_id` received is the next `afterId`: after a page ending at 250, the next one starts
  // above 250, even if earlier rows have been deleted meanwhile.
  getEventListByCalendar(calendar) {
    const page = typeof calendar === 'string' ? { accountURL: calendar, afterId: -1, limit: -1 } : calendar
    return db.allWithParams(
      `SELECT _id, content, accountURL, eventURL, localId, synced FROM caldavEvent
        WHERE accountURL = ? AND _id > ? ORDER BY _id LIMIT ?`,
      [page.accountURL, page.afterId, page.limit],
    )
  },

  async getEventList(filter) {
    // The query below names this table, so it must exist by then. Making it also corrects old
    // marks, on which the pending filter depends.
    await makeUnsentEditsTable(db)
    const rows = await db.all<OwnedEventRow & { fields?: string }>(`
      SELECT content, accountURL, eventURL, caldavEvent.synced, localId, account_id, fields
      FROM caldavEvent LEFT JOIN caldavCalendar USING (accountURL) LEFT JOIN UnsentEdits USING (localId)
      ${filter?.isPending ? WHERE_PENDING : ''}`)
    return rows.map(({ fields, ...row }) => ({ ...row, unsent: unsentIn(fields) }))
  },

  async countEventByAccount(accountId) {
    const sql = `SELECT COUNT(*) AS count FROM ${EVENTS_WITH_CALENDARS} WHERE account_id = ?`
    // COUNT without GROUP BY gives a row even when nothing matches, so an account without events
    // gets 0.
    return (await db.get<{ count: number }>(sql, [accountId]))!.count
  },

  addEvent: (row) =>
    db.transaction(async () => {
      // Has to precede the insert. While no row is stored, `nextUnsent` starts from an empty list
      // and keeps the edits; a row already marked but without a note would make it return
      // undefined, and the edits would be lost.
      await noteUnsentEdits(db, row)
      await db.insert('caldavEvent', rowOf(EVENT_COLUMNS, row))
      return row
    }),

  updateEvent: (change) =>
    db.transaction(async () => {
      // `accountURL` is set apart because an update must not move the event to another calendar.
      // It is used only to insert an event whose row is gone.
      const { accountURL, ...row } = rowOf(EVENT_COLUMNS, change)
      const isGone = !(await db.find('caldavEvent', change.localId, 'localId'))
      if (isGone && !accountURL) return change
      // Reads the stored `synced` and `etag`, so it must run before the row is written. A refused
      // change never puts its own mark in the row: an event with a tag gets `NONE`, one without
      // gets `ADD`.
      row.synced = await noteUnsentEdits(db, change)
      await (isGone ? db.insert('caldavEvent', { accountURL, ...row }) : db.update('caldavEvent', row, 'localId'))
      return change
    }),

  deleteEvent: ({ localId }) =>
    db.transaction(async () => {
      // `NONE` is 0, so the note for this event is deleted and no new one is inserted.
      await noteUnsentEdits(db, { localId, synced: Pending.NONE })
      await db.delete('caldavEvent', localId, 'localId')
      return db.formatData({ localId }, 'DELETE_CODE')
    }),
})

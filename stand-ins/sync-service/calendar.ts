/** The module "calendar": uploads what the `Sync` rows announce, and on command brings changes as if from the phone. */
import type { DatabaseSync } from 'node:sqlite'
import { Pending } from '../../src/calendar/common/records.ts'
import type { Commands } from '../control-route.ts'
import { changeCalendarDatabase, FIRST_GUID } from './calendar-tables.ts'
import type { SyncFrame, SyncHost, SyncModule } from './module.ts'

const MODULE_ID = 1
const HOUR_MS = 3_600_000
/**
 * Each of these serves only as a signal: the record that the message names isn't read, because
 * `upload` finds its work in the `Sync` table.
 */
const UPLOAD_COMMANDS = ['ADD_CALLENDAR', 'SAVE_CALLENDAR', 'DELETE_CALLENDAR']

interface SyncRow {
  _id: number
  tableId: string
  guid: string
  status: number
  moduleData: string
}

/**
 * Data runs two ways here. A command from the program makes `receive` empty the pending `Sync`
 * rows into `cloud`; a command from the console writes straight to the tables and then tells the
 * programs which rows to read again.
 */
export class CalendarModule implements SyncModule {
  /** What has been uploaded, by cloud id. */
  readonly cloud = new Map<string, Record<string, unknown>>()
  private readonly host: SyncHost

  readonly commands: Commands = {
    /** `event-add Lunch 2027-03-01T12:00 FREQ=WEEKLY` */
    'event-add': (title = 'From the phone', start = '', rule = '') =>
      this.addEvent(title, start ? Date.parse(start) : Date.now(), rule),
    'event-rename': (id = '', title = 'Renamed on the phone') => this.renameEvent(Number(id), title),
    'event-delete': (id = '') => this.deleteEvent(Number(id)),
    'calendar-cloud': () => Object.fromEntries(this.cloud),
  }

  constructor(host: SyncHost) {
    this.host = host
  }

  receive({ moduleId, msg }: SyncFrame) {
    if (moduleId !== MODULE_ID || !UPLOAD_COMMANDS.includes(msg.cmd)) return
    const ids = this.change((db) => this.upload(db))
    // The ids go out after the change has returned, and nothing is sent if no row was pending.
    if (ids.length) this.announce('HAS_UPLOAD_DATA', ids)
  }

  /** Adds an event of one hour to the first calendar, and gives its row id. */
  addEvent(title: string, start: number, rule = ''): number {
    const id = this.change((db) => {
      // A single event stores its end and no duration; a repeating one stores the duration and a
      // null end. With start 1,000,000 and no rule, `dtEnd` is 4,600,000.
      const { lastInsertRowid } = db
        .prepare(
          `INSERT INTO Events (calendar_id, title, dtStart, dtEnd, duration, rule, allDay, eventStatus, isModified, synced)
            VALUES ((SELECT MIN(_id) FROM Calendar), ?, ?, ?, ?, ?, 0, 1, 0, ${Pending.ADD})`,
        )
        .run(title, start, rule ? null : start + HOUR_MS, rule ? 'P3600S' : null, rule)
      // The prefix is the event's row id, as in `12_event`, a form that `upload` takes apart
      // again. Status 0 keeps the row out of the next upload, since this event counts as coming
      // from the cloud.
      db.prepare('INSERT INTO Sync (tableId, dataClass, status) VALUES (?, 20, 0)').run(`${lastInsertRowid}_event`)
      // This must directly follow the insert into `Sync`, because `last_insert_rowid()` means the
      // latest insert of the connection. The guid is built as in `upload`, so both ways give
      // distinct numbers from the same row ids.
      db.prepare('UPDATE Sync SET guid = ? + _id WHERE _id = last_insert_rowid()').run(FIRST_GUID)
      return Number(lastInsertRowid)
    })
    this.announce('HAS_NEW_DATA', [id])
    return id
  }

  renameEvent(id: number, title: string) {
    this.change((db) =>
      db.prepare(`UPDATE Events SET title = ?, synced = ${Pending.UPDATE} WHERE _id = ?`).run(title, id),
    )
    this.announce('HAS_UPDATE_DATA', [id])
  }

  /** The real service only marks the row, too. */
  deleteEvent(id: number) {
    // The row stays in the table with its mark; the message tells the program which one it is.
    this.change((db) => db.prepare(`UPDATE Events SET synced = ${Pending.DELETE} WHERE _id = ?`).run(id))
    this.announce('HAS_DELETE_DATA', [id])
  }

  /** Takes every pending row, not only those that the command names: earlier commands may have been lost. */
  private upload(db: DatabaseSync): number[] {
    // Rows that the program made still have guid 0. They need their own before the query below, as
    // `cloud` is keyed by it and they would otherwise overwrite each other.
    db.prepare('UPDATE Sync SET guid = ? + _id WHERE status > 0 AND guid = 0').run(FIRST_GUID)
    // The guid is read as text because node:sqlite refuses to return an integer beyond 2^53 - 1 as
    // a number.
    const pending = 'SELECT _id, tableId, CAST(guid AS TEXT) AS guid, status, moduleData FROM Sync WHERE status > 0'
    const rows = db.prepare(pending).all() as unknown as SyncRow[]
    for (const { tableId, guid, status, moduleData } of rows) {
      // For a deleted row `moduleData` isn't parsed, so it may be empty; for the others it must be
      // valid JSON, or the whole upload throws.
      if (status === Pending.DELETE) this.cloud.delete(guid)
      else this.cloud.set(guid, JSON.parse(moduleData))
      const table = tableId.endsWith('event') ? 'Events' : 'Calendar'
      // `parseInt` stops at the underscore, so `12_event` gives 12.
      db.prepare(`UPDATE ${table} SET isModified = 0 WHERE _id = ?`).run(parseInt(tableId, 10))
    }
    // The deletion has to come first: the update sets each pending status to 0, after which
    // deleted rows could no longer be told from the rest.
    db.exec(`DELETE FROM Sync WHERE status = ${Pending.DELETE};
      UPDATE Sync SET status = 0, localStatus = 0, cloudVersion = ${Date.now()} WHERE status > 0`)
    return rows.map(({ _id }) => _id)
  }

  private change<T>(work: (db: DatabaseSync) => T): T {
    return changeCalendarDatabase(this.host.folder, work)
  }

  private announce(cmd: string, recordIdTable: number[]) {
    this.host.send(MODULE_ID, cmd, '', 0, { recordIdTable })
  }
}

/** The outside accounts of the module "calendar": reads a provider into the tables when told to. It keeps no timers. */
import { createDecipheriv, createHash, randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { PORTS } from '../../src/base/common/ports.ts'
import { defaultColor, isHolidayCalendar, type OutsideAccount } from '../../src/calendar/outside/common/records.ts'
import { changeCalendarDatabase } from './calendar-tables.ts'
import type { SyncFrame, SyncHost, SyncModule } from './module.ts'
import { CredentialsRefused, readProvider, type ReadCalendar } from './outside-providers.ts'

const MODULE_ID = 1
const SYNC_COMMANDS = ['ADD_ACCOUNT', 'SYNC_ACCOUNT']
const IV_BYTES = 16
const TAG_BYTES = 16

/**
 * A sync goes from the account row through decryption and the provider's reader to `store`, and
 * ends with messages to the program. The database is opened separately before and after the
 * network requests, so it isn't held while a provider answers.
 */
export class OutsideAccounts implements SyncModule {
  cloud = `http://127.0.0.1:${PORTS.cloudStandIn}`
  private readonly host: SyncHost

  constructor(host: SyncHost) {
    this.host = host
  }

  async receive({ moduleId, msg }: SyncFrame) {
    if (moduleId !== MODULE_ID) return
    const accountId = Number(msg.exdata)
    if (SYNC_COMMANDS.includes(msg.cmd)) await this.sync(accountId)
    if (msg.cmd !== 'DELETE_ACCOUNT') return
    // An empty list makes `store` remove the account's calendars and then their events. The row in
    // `caldavAccount` isn't touched here.
    this.change((db) => store(db, accountId, []))
    this.host.send(MODULE_ID, 'DATA_UPDATE')
  }

  private async sync(_id: number) {
    const read = (db: DatabaseSync) => db.prepare('SELECT * FROM caldavAccount WHERE _id = ?').get(_id)
    const account = this.change(read) as unknown as OutsideAccount | undefined
    if (!account) return
    // The account goes out as it was read, with its credentials still encrypted and the earlier
    // `lastSyncTime`. JSON leaves out an undefined `result`.
    const report = (cmd: string, result?: number) => this.host.send(MODULE_ID, cmd, JSON.stringify({ account, result }))
    try {
      // Each kind of account may lack one of the two fields; `each &&` passes null or an empty
      // text on without decrypting it. A failure here lands in the `catch` below, so the program
      // still hears of the end.
      const [authorization, refresh_token] = [account.authorization, account.refresh_token].map(
        (each) => each && this.decrypt(each),
      )
      const calendars = await readProvider({ ...account, authorization, refresh_token }, this.cloud)
      this.change((db) => {
        // The account may have been deleted while the provider was being read. Then no row
        // changes, and skipping `store` keeps its calendars from coming back.
        const { changes } = db.prepare('UPDATE caldavAccount SET lastSyncTime = ? WHERE _id = ?').run(Date.now(), _id)
        if (changes) store(db, _id, calendars)
      })
      this.host.send(MODULE_ID, 'DATA_UPDATE')
      report('SYNC_ACCOUNT_END', 1)
    } catch (error) {
      // Refused credentials are also recorded in the account's status and reported by their own
      // message, while other errors are just logged. Both cases end with result 0.
      if (error instanceof CredentialsRefused) {
        this.change((db) => db.prepare('UPDATE caldavAccount SET status = 1 WHERE _id = ?').run(_id))
        report('THIRDPARTY_TOKEN_EXPIRE')
      } else console.error(`The sync of account ${_id} failed: ${error}`)
      report('SYNC_ACCOUNT_END', 0)
    }
  }

  /** The key follows from the device id in the program's own store. */
  private decrypt(stored: string): string {
    const { deviceId } = JSON.parse(readFileSync(join(this.host.folder, '../../halvorn/store.json'), 'utf8'))
    // AES-256 needs a key of 32 bytes: 64 hex digits give them directly, and a device id of
    // another length is hashed to that size.
    const key = deviceId.length === 64 ? Buffer.from(deviceId, 'hex') : createHash('sha256').update(deviceId).digest()
    const bytes = Buffer.from(stored, 'hex')
    // The stored bytes are the IV, the encrypted text and the tag, in this order. Of 42 bytes, the
    // first 16 and the last 16 are cut off, and 10 are text.
    const cipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, IV_BYTES)).setAuthTag(
      bytes.subarray(-TAG_BYTES),
    )
    // `final` throws if the tag doesn't match, so a wrong key gives an error and not garbled
    // credentials.
    return cipher.update(bytes.subarray(IV_BYTES, -TAG_BYTES), undefined, 'latin1') + cipher.final('latin1')
  }

  private change<T>(work: (db: DatabaseSync) => T): T {
    return changeCalendarDatabase(this.host.folder, work)
  }
}

/** Rows with a change that the program has yet to send stay as they are. */
function store(db: DatabaseSync, accountId: number, calendars: ReadCalendar[]) {
  // The list travels as one JSON parameter because its length varies. If it is empty, `NOT IN`
  // holds for each row of the account.
  const listed = JSON.stringify(calendars.map(({ accountURL }) => accountURL))
  db.prepare(
    'DELETE FROM caldavCalendar WHERE account_id = ? AND accountURL NOT IN (SELECT value FROM json_each(?))',
  ).run(accountId, listed)
  // Events are tied to an account just by their calendar's URL, so this must run after the
  // calendars are gone.
  db.exec('DELETE FROM caldavEvent WHERE accountURL NOT IN (SELECT accountURL FROM caldavCalendar)')
  // On a conflict the name is renewed, but the color only if `synced` is 0. `visible` keeps its
  // stored value, so a sync doesn't show again what was hidden.
  const putCalendar = db.prepare(`INSERT INTO caldavCalendar
      (account_id, source, accountURL, accountDisplayName, color, canEdit, visible, synced)
    VALUES (?1, (SELECT source FROM caldavAccount WHERE _id = ?1), ?2, ?3, ?4, ?5, ?6, 0)
    ON CONFLICT DO UPDATE SET accountDisplayName = ?3, color = IIF(synced, color, ?4)`)
  const addEvent = db.prepare(
    'INSERT INTO caldavEvent (accountURL, eventURL, etag, content, localId, synced, active) VALUES (?, ?, ?, ?, ?, 0, 1)',
  )
  const changeEvent = db.prepare('UPDATE caldavEvent SET etag = ?, content = ? WHERE _id = ? AND NOT synced')
  const removeEvent = db.prepare('DELETE FROM caldavEvent WHERE _id = ? AND NOT synced')

  for (const { accountURL, name, color, canEdit = false, events } of calendars) {
    // An empty color also falls back to the default, and a holiday calendar starts hidden.
    putCalendar.run(
      accountId,
      accountURL,
      name,
      color || defaultColor,
      Number(canEdit),
      Number(!isHolidayCalendar(name)),
    )
    // An event without a URL isn't known to the provider yet. It is left out here, or it would
    // count as removed there.
    const rows = db
      .prepare('SELECT _id, eventURL FROM caldavEvent WHERE accountURL = ? AND eventURL NOT NULL')
      .all(accountURL)
    // This starts with each stored event and loses those that the provider lists; what remains has
    // been deleted there.
    const unlisted = new Map(rows.map(({ _id, eventURL }) => [eventKey(String(eventURL)), Number(_id)]))
    for (const { eventURL, etag, content } of events) {
      // Both sides go through `eventKey`, so a stored `abc` matches a listed URL that ends in
      // `/events/abc%40google.com.ics`, and the event isn't added twice.
      const rowId = unlisted.get(eventKey(eventURL))
      if (rowId) changeEvent.run(etag, content, rowId)
      else addEvent.run(accountURL, eventURL, etag, content, randomUUID())
      unlisted.delete(eventKey(eventURL))
    }
    for (const rowId of unlisted.values()) removeEvent.run(rowId)
  }
}

/** The program stores Google's bare id for an event that it has sent. */
const eventKey = (eventURL: string) => eventURL.replace(/^.*\/events\/(.*)%40google\.com\.ics$/, '$1')

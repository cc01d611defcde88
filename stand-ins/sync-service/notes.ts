/**
 * The module "note": works on the notes database beside the program, and holds its lock while it does. It uploads dirty
 * rows, and on command brings notes as if from the phone.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, extname, join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import type { Commands } from '../control-route.ts'
import { picture } from '../phone/picture.ts'
import type { SyncFrame, SyncHost, SyncModule } from './module.ts'
import { openNotesDatabase, putRow } from './note-tables.ts'

const MODULE_ID = 2
const POLL_MS = 5000
/** The real service keeps the file locked while it talks to the cloud. */
const UPLOAD_MS = 200
const SYNCED_TABLES = ['NoteBook', 'Note', 'Tag', 'Resource', 'ToDo', 'Document']

type Row = Parameters<typeof putRow>[2]

/** What other devices and the cloud make of a note, beside changing its text. */
const STATES = {
  /** Its content isn't on this computer. */
  missing: { ex1: '-1', contentNote: '' },
  newer: { syncProtocolVersion: 101 },
  encrypted: { encryptType: 1 },
  binned: { deleted: 0 },
  /** Deleted for good, or by clearing the local data: there is no row any more. */
  gone: undefined,
  plain: { ex1: '', syncProtocolVersion: 100, encryptType: 0, deleted: 1 },
}
export type NoteState = keyof typeof STATES

const newGuid = () => randomUUID().replaceAll('-', '')

export class NotesModule implements SyncModule {
  /** What has been uploaded, by guid. */
  readonly cloud = new Map<string, Record<string, unknown>>()
  /** Notes that only the phone has so far; the program fetches one by relay. */
  readonly onPhone = new Map<string, Row>()
  private readonly host: SyncHost
  private lastWork: Promise<unknown> = Promise.resolve()

  readonly commands: Commands = {
    /** `note-add Title Text [guid]`: adds a note, or changes the one with that guid. */
    'note-add': (title = 'From the phone', text = '', guid = newGuid()) =>
      this.bring([{ guid, title, contentDigest: text, contentNote: `<p>${text}</p>` }]),
    /** `note-state GUID gone`: gives a stored note one of the `STATES`. */
    'note-state': (guid = '', state = '') => {
      if (!Object.hasOwn(STATES, state)) throw new Error(`States: ${Object.keys(STATES).join(', ')}`)
      return this.setState(guid, state as NoteState)
    },
    'note-bin': (count = '3') => this.bringBinned(Number(count)),
    /** `note-picture GUID`: the phone adds a picture at the end of a note. */
    'note-picture': (guid = '') => this.bringPicture(guid),
    /** `doc-add Plan.txt`: brings a document; `doc-bin Plan.txt` one that is in the recycle bin. */
    'doc-add': (name = 'From the phone.txt') => this.bringDocument(name),
    'doc-bin': (name = 'Deleted.txt') => this.bringDocument(name, 0),
    'note-upload': () => this.upload(),
    'note-lock': (ms = '5000') => this.holdLock(Number(ms)),
    'note-cloud': () => Object.fromEntries(this.cloud),
  }

  constructor(host: SyncHost) {
    this.host = host
  }

  receive({ moduleId, msg }: SyncFrame) {
    if (moduleId !== MODULE_ID || msg.cmd !== 'NOTE_SYNC_SINGLE') return
    const { guid } = JSON.parse(msg.exdata ?? '{}')
    const note = this.onPhone.get(guid)
    this.onPhone.delete(guid)
    if (note) this.bring([note]).catch(console.error)
    else this.send('NOTE_RELAY_SYNC', { guid, status: 0 })
  }

  uploadRegularly() {
    setInterval(() => this.upload().catch(console.error), POLL_MS).unref()
  }

  /** Resolves with the number of uploaded rows. */
  async upload(): Promise<number> {
    const uploaded = await this.locked(async (database) => {
      const dirty = SYNCED_TABLES.flatMap((table) =>
        database
          .prepare(`SELECT * FROM ${table} WHERE dirty = 1`)
          .all()
          .map((row) => ({ table, row, guid: String(row.guid) })),
      )
      if (!dirty.length) return dirty
      this.send('START_SYNC_NORMAL')
      await wait(UPLOAD_MS)
      let usn = lastUsn(database)
      for (const { table, row, guid } of dirty) {
        this.cloud.set(guid, { ...row, dirty: 0, updateSequenceNum: ++usn })
        if (row.deleted === -1) database.prepare(`DELETE FROM ${table} WHERE guid = ?`).run(guid)
        else putRow(database, table, { guid, dirty: 0, updateSequenceNum: usn })
      }
      this.send('END_SYNC_NORMAL')
      return dirty
    })
    const documents = uploaded.filter(({ table }) => table === 'Document').map(({ guid }) => guid)
    if (documents.length) this.send('UPLOAD_DOCUMENT_SUCCESS', { documents })
    return uploaded.length
  }

  /** Stores notes from the phone and reports each. One that has changes here keeps them, and gets a conflict time. */
  async bring(notes: Row[]): Promise<string[]> {
    this.send('START_SYNC_NORMAL')
    await this.locked((database) => this.store(database, notes))
    for (const { guid } of notes) this.send('NOTE_RELAY_SYNC', { guid, status: 1 })
    this.send('END_SYNC_NORMAL')
    return notes.map(({ guid }) => guid)
  }

  /** Adds a picture at the end of a stored note, and resolves with the picture's guid. */
  async bringPicture(noteGuid: string): Promise<string> {
    const [guid, fileID, now] = [newGuid(), newGuid(), Date.now()]
    const name = `IMG_20240125_15450705_guid(${guid}).png`
    const path = join(this.host.folder, 'Picture', name)
    const bytes = picture(320, 240, [46, 139, 87])
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, bytes)
    await this.upload()
    await this.locked((database) => {
      const note = database.prepare('SELECT contentNote FROM Note WHERE guid = ?').get(noteGuid)
      if (!note) throw new Error(`There is no note ${noteGuid}`)
      const file = { name, mime: 'png', resourceSize: bytes.length, resType: 1, category: 3, domainAddr: path }
      const marks = { createTime: now, updateTime: now, deleted: 1, dirty: 0, updateSequenceNum: lastUsn(database) + 1 }
      putRow(database, 'File', { guid: fileID, path, fileSize: bytes.length })
      putRow(database, 'Resource', { guid, noteGuid, ...file, fileID, resourceKey: fileID, ...marks })
      const contentNote = `${note.contentNote}<qnote-image filename="${name}"></qnote-image>`
      this.store(database, [{ guid: noteGuid, contentNote }])
    })
    this.send('NOTE_RELAY_SYNC', { guid: noteGuid, status: 1 })
    return guid
  }

  /** The service doesn't report each change of a note that the program has open. */
  async setState(guid: string, state: NoteState, isReported = true) {
    await this.locked((database) => {
      const columns = STATES[state]
      if (columns) putRow(database, 'Note', { guid, ...columns })
      else database.prepare('DELETE FROM Note WHERE guid = ?').run(guid)
    })
    if (isReported) this.send('NOTE_RELAY_SYNC', { guid, status: 1 })
  }

  /** Fetches notes of the cloud's recycle bin, one by one. */
  async bringBinned(count: number) {
    this.send('START_SYNC_RECYCLE')
    for (let done = 1; done <= count; done++) {
      await this.locked((database) => this.store(database, [{ guid: newGuid(), title: `Deleted ${done}`, deleted: 0 }]))
      this.send('SYNC_NOTE_FROM_RECYCLEBIN', { progress: `${done}/${count}` })
    }
    this.send('END_SYNC_RECYCLE')
  }

  /** Stores a document from the cloud with its file, and resolves with its guid. */
  async bringDocument(name: string, deleted = 1): Promise<string> {
    const command = deleted ? 'DOWNLOAD_DOCUMENT' : 'DOWNLOAD_DOCUMENT_RECYCLE_BIN'
    const [guid, fileID, now] = [newGuid(), newGuid(), Date.now()]
    const path = join(this.host.folder, 'Document', guid, name)
    this.send(`${command}_START`)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, name)
    await this.locked((database) => {
      const file = { name, mime: extname(name).slice(1), documentSize: Buffer.byteLength(name), fileID }
      const marks = { createTime: now, updateTime: now, deleted, dirty: 0, updateSequenceNum: lastUsn(database) + 1 }
      putRow(database, 'File', { guid: fileID, path })
      putRow(database, 'Document', { guid, ...file, ...marks })
    })
    this.send(`${command}_SUCCESS`, { documents: [guid] })
    return guid
  }

  holdLock(ms: number): Promise<void> {
    return this.locked(() => wait(ms))
  }

  private store(database: DatabaseSync, notes: Row[]) {
    const now = Date.now()
    const find = database.prepare('SELECT dirty FROM Note WHERE guid = ?')
    let usn = lastUsn(database)
    for (const note of notes) {
      const stored = find.get(note.guid)
      const fresh = !stored && { createTime: now, noteBookGuid: '0', type: 1, deleted: 1 }
      const row = { ...fresh, updateTime: now, dirty: 0, updateSequenceNum: ++usn, ...note }
      putRow(database, 'Note', stored?.dirty ? { guid: note.guid, ex3: now } : row)
    }
  }

  /** One transaction at a time: a second one of this process would wait for the first with its thread stopped. */
  private locked<T>(work: (database: DatabaseSync) => T | Promise<T>): Promise<T> {
    const result = this.lastWork.then(async () => {
      const database = openNotesDatabase(this.host.folder)
      try {
        database.exec('BEGIN IMMEDIATE')
        const value = await work(database)
        database.exec('COMMIT')
        return value
      } finally {
        database.close()
      }
    })
    this.lastWork = result.catch(() => {})
    return result
  }

  private send(cmd: string, exdata?: object) {
    this.host.send(MODULE_ID, cmd, exdata && JSON.stringify(exdata))
  }
}

function lastUsn(database: DatabaseSync): number {
  const greatest = (table: string) => database.prepare(`SELECT max(updateSequenceNum) AS usn FROM ${table}`).get()!.usn
  return Math.max(...SYNCED_TABLES.map((table) => Number(greatest(table))))
}

/**
 * The notes cloud: lists, notebooks, the recycle bin, and sync in chunks. An upload that builds on an older version of a
 * note than the stored one is a conflict, and is refused as a whole.
 */
import { randomUUID } from 'node:crypto'
import { ALREADY_EXISTS, RECORD_KINDS } from '../../src/notes/common/cloud-sync.ts'
import type { ChunkRequest, CombinedUpload, DeleteSet, Receipt } from '../../src/notes/common/cloud-sync.ts'
import type { RecordKind, UploadSet } from '../../src/notes/common/cloud-sync.ts'
import type { NoteMove, RecycleBinQuery } from '../../src/notes/common/database-methods.ts'
import type { Note, NoteBook, NoteListQuery, SyncedRecord } from '../../src/notes/common/records.ts'
import type { Commands } from '../control-route.ts'
import type { CloudDocuments } from './documents.ts'
import { noteRoutes } from './note-gateway.ts'
import { NoteRecords } from './note-records.ts'
import { RawAnswer, Refusal, type CloudService } from './service.ts'

const CONFLICT = 50_200
const NO_SUCH_NOTE = 50_100
const WRONG_PASSWORD = 50_400

/** The `type` of a request that is about documents. */
const DOCUMENTS = 2

type Guids = string[]

const guidsOf = (records: { guid: string }[]) => records.map(({ guid }) => guid)
const isEncrypted = (note: Note) => note.encryptType === 1
/**
 * A note without a protocol version gives NaN here, which is not above 100, so it counts as old
 * format, as does a note with exactly 100.
 */
const isNewer = (note: Note) => Number(note.syncProtocolVersion) > 100

/**
 * Records are never taken out of their tables here. `deleted` tells their state: 1 is live, 0 is
 * in the recycle bin, -1 is gone for good. A record that is gone stays stored so that later sync
 * chunks can still report it.
 */
export class NotesService implements CloudService {
  readonly needsLogin = true
  /**
   * Handlers and commands look this up through `this` on each call, so a replaced store takes
   * effect at once.
   */
  records = new NoteRecords()
  password = '123456'
  /** The notes settings as JSON. */
  config: string | null = null
  private readonly documents: CloudDocuments

  constructor(documents: CloudDocuments) {
    this.documents = documents
  }

  readonly commands: Commands = {
    /** `note-write Title Text [guid]`: adds or changes a note, as another device would. */
    'note-write': (title = 'From elsewhere', text = '', guid = randomUUID().replaceAll('-', '')) =>
      this.write({ guid, title, contentDigest: text, content: `<p>${text}</p>` }),
    notes: () => this.records.all('notes'),
  }

  /**
   * This initializer runs before the constructor body sets `documents`, so handlers may only touch
   * that field when they are called, not while the table is built.
   */
  readonly routes = noteRoutes({
    '/note/getAllNote/v2': (query: NoteListQuery) => this.page(query),
    '/note/getNoteForNoteBook': (query: NoteListQuery) => this.page(query, this.notesOf([query.guid ?? ''])),
    '/note/getContent/v2': ({ guid }: Note) => {
      // Finds binned and deleted notes too, since `get` doesn't look at `deleted`. Only an unknown
      // guid is refused, whereas `getIncludeItem` answers that with an empty object.
      const note = this.records.get('notes', guid)
      if (!note) throw new Refusal(NO_SUCH_NOTE, 'no such note')
      return note.content ?? ''
    },
    '/note/getIncludeItem/v2': ({ guid }: Note) => {
      const note = this.records.get('notes', guid)
      return note ? this.records.listed(note) : {}
    },
    '/note/update/v2': ({ syncUp }: { syncUp: NoteMove[] }) =>
      syncUp.flatMap((move) => this.records.change('notes', [move.guid], move)),
    '/note/expunge': (request: { remove?: Guids; delete?: Guids }) => [
      ...this.mark(request.remove, 0),
      ...this.mark(request.delete, -1),
    ],
    '/resource/getNoteResType': ({ list }: { list: Guids }) =>
      Object.groupBy(
        this.records.live('resources').filter(({ noteGuid }) => list.includes(noteGuid)),
        ({ noteGuid }) => noteGuid,
      ),
    '/service/getRecentlyDeleted/v2': (query: RecycleBinQuery) =>
      query.type === DOCUMENTS ? { documents: this.documents.binned(query) } : { notes: this.binned(query) },
    '/service/recover': ({ notes, documents }: { notes?: Guids; documents?: Guids }) => [
      ...this.mark(notes, 1),
      ...this.documents.mark(documents, 1),
    ],

    '/noteBook/getList': () => this.records.live('noteBooks'),
    '/noteBook/getTreeList': ({ omitEncryptedNotes }: NoteListQuery) => {
      const { otherNotes, ...totals } = this.counts(omitEncryptedNotes)
      return { data: { ...totals, uncategorized: otherNotes['0'] } }
    },
    '/statistics/note': ({ encryptType }: NoteListQuery) => this.counts(encryptType),
    '/noteBook/statisticEncryptAndNewFormat': ({ list }: { list: Guids }) => {
      const notes = this.notesOf(list)
      // An encrypted note in the new format counts only as encrypted, so the two counts never
      // overlap, and notes that are neither appear in `noteCount` alone.
      const newFormatCount = notes.filter((note) => !isEncrypted(note) && isNewer(note)).length
      return { noteCount: notes.length, encryptNoteCount: notes.filter(isEncrypted).length, newFormatCount }
    },
    '/noteBook/checkExistByName': ({ name }: NoteBook) => this.records.live('noteBooks').some((b) => b.name === name),
    '/noteBook/create': ({ syncUp }: { syncUp: NoteBook[] }) => syncUp.map((b) => this.records.put('noteBooks', b)),
    '/noteBook/update': ({ syncUp }: { syncUp: NoteBook[] }) =>
      syncUp.flatMap((change) => this.records.change('noteBooks', [change.guid], change)).toReversed(),
    '/noteBook/expungeNoCascade': ({ list, moveToGuid }: { list: Guids; moveToGuid: string }) => {
      // The notes are moved first and so get lower update counts than the notebooks. A client that
      // syncs in small chunks learns of the move before the notebook goes. Binned notes keep their
      // old notebook, as `notesOf` sees live ones only.
      this.records.change('notes', guidsOf(this.notesOf(list)), { noteBookGuid: moveToGuid })
      this.records.change('noteBooks', list, { deleted: -1 })
      return { updateCount: this.records.updateCount }
    },
    '/noteBook/expungeCascade': ({ delete: guids }: { delete: Guids }) => {
      // Encrypted and new-format notes are not binned with their notebook but move to notebook
      // '0'. That has to happen before the second `notesOf`, which then finds only the notes still
      // inside; in the other order the spared ones would be binned as well.
      const spared = this.notesOf(guids).filter((note) => isEncrypted(note) || isNewer(note))
      this.records.change('notes', guidsOf(spared), { noteBookGuid: '0' })
      this.mark(guidsOf(this.notesOf(guids)), 0)
      // `change` hands out rising update counts, so the reversed receipts start with the highest:
      // 7, 8 becomes 8, 7.
      return this.records.change('noteBooks', guids, { deleted: -1 }).toReversed()
    },

    '/sync/getSyncState': ({ type }: { type: number }) => ({
      updateCount: (type === DOCUMENTS ? this.documents : this.records).updateCount,
    }),
    '/sync/getSyncChunk/v2': ({ type, afterUsn, maxEntries }: ChunkRequest) =>
      type === DOCUMENTS ? this.documents.chunk(afterUsn) : this.records.chunk(afterUsn, maxEntries),
    '/sync/combineSync/v2': (upload: CombinedUpload) => this.take(upload),
    '/sync/createSync/v2': (createSync: UploadSet) => this.take({ createSync }),
    '/sync/updateSync/v2': (updateSync: UploadSet) => this.take({ updateSync }),
    '/sync/deleteSync': (deleteSync: DeleteSet) => this.take({ deleteSync }),

    '/note/html/export': ({ content }: Note) =>
      new RawAnswer({ body: `<!doctype html><meta charset="utf-8">${content}` }),
    '/migrate/submit': () => undefined,
    '/account/getConfig': () => ({ config: this.config }),
    '/account/saveConfig': (config: object) => void (this.config = JSON.stringify(config)),
    '/password/encrypt/note/check': ({ password }: { password?: string }) => {
      if (password !== this.password) throw new Refusal(WRONG_PASSWORD, 'wrong password')
      return true
    },
  })

  /** Adds or changes a note, as another device would. */
  write(note: Note): Receipt {
    const now = Date.now()
    // For a known note this is `false`, which spreads to nothing, so its creation time, notebook
    // and type stay as stored. Values in `note` come last and win over these defaults. A binned
    // note stays binned unless `note` brings its own `deleted`.
    const fresh = !this.records.get('notes', note.guid) && { createTime: now, noteBookGuid: '0', type: 1 }
    return this.records.put('notes', { ...fresh, updateTime: now, ...note })
  }

  private notesOf(notebooks: Guids) {
    return this.records.live('notes').filter(({ noteBookGuid = '' }) => notebooks.includes(noteBookGuid))
  }

  private binned({ beforeUsn, maxEntries = 50 }: RecycleBinQuery) {
    // Pages go by update count, newest first: with binned notes at 9, 7 and 4, a `beforeUsn` of 7
    // gives only 4. Without one, or with 0, the list starts at the top.
    return this.records
      .all('notes')
      .filter(({ deleted, updateSequenceNum }) => deleted === 0 && updateSequenceNum < (beforeUsn || Infinity))
      .sort((a, b) => b.updateSequenceNum - a.updateSequenceNum)
      .slice(0, maxEntries)
      .map((note) => this.records.listed(note))
  }

  private mark(guids: Guids | undefined, deleted: number) {
    // Missing guids mean no changes and an empty list, and unknown guids are skipped without a
    // receipt.
    return this.records.change('notes', guids, { deleted, updateTime: Date.now() })
  }

  private page(
    { encryptType, sortField, pageNum = 1, maxEntries = 50 }: NoteListQuery,
    all = this.records.live('notes'),
  ) {
    // The chosen field both orders the page and gives `chunkLowTime`, the time of the last note on
    // it, or false when the page is empty.
    const time = sortField === 1 ? 'createTime' : 'updateTime'
    const notes = all
      .filter((note) => encryptType === undefined || isEncrypted(note) === (encryptType === 1))
      .sort((a, b) => (b.stickTop ?? 0) - (a.stickTop ?? 0) || (b[time] ?? 0) - (a[time] ?? 0))
      .slice((pageNum - 1) * maxEntries, pageNum * maxEntries)
    return { notes: notes.map((note) => this.records.listed(note)), chunkLowTime: notes.at(-1)?.[time] ?? false }
  }

  private counts(omitEncrypted: unknown) {
    const all = this.records.live('notes')
    // Any truthy argument leaves out the encrypted notes, but `encryptedNotes` still counts them:
    // of 5 notes with 2 encrypted, the total is 3 and the encrypted count 2.
    const counted = all.filter((note) => !(omitEncrypted && isEncrypted(note)))
    const otherNotes: Record<string, number> = {}
    for (const { noteBookGuid = '0' } of counted) otherNotes[noteBookGuid] = (otherNotes[noteBookGuid] ?? 0) + 1
    return { totalNotes: counted.length, encryptedNotes: all.filter(isEncrypted).length, otherNotes }
  }

  /**
   * `put` writes at once and nothing is rolled back, so both checks must be through before the
   * first write for a refused upload to leave no trace.
   */
  private take({ createSync, updateSync, deleteSync }: Partial<CombinedUpload>) {
    const { records } = this
    // Binned records count as there. Unknown ones and those at -1 don't, so a guid that is gone
    // for good can be created again.
    const isThere = (kind: RecordKind) => (record: SyncedRecord) => (records.get(kind, record.guid)?.deleted ?? -1) >= 0
    for (const kind of RECORD_KINDS) {
      const double = (createSync?.[kind] as SyncedRecord[] | undefined)?.find(isThere(kind))
      // The type is the kind without its last letter, so 'notes' gives `v_note`.
      const data = { type: `v_${kind.slice(0, -1)}`, uniqueKey: double?.guid }
      // A `Refusal` carries only a code and a message, so this answer, which needs `data`, is
      // returned raw. The gateway passes it on unencrypted.
      if (double) return new RawAnswer({ body: { code: ALREADY_EXISTS, data } })
    }
    // With 12 stored, an upload that builds on 10 is stale and one that builds on 12 is not. An
    // unknown note counts as 0. Only notes are compared; records of other kinds overwrite what is
    // stored.
    const isStale = (note: Note) => (records.get('notes', note.guid)?.updateSequenceNum ?? 0) > note.updateSequenceNum!
    if (updateSync?.notes.some(isStale)) throw new Refusal(CONFLICT, 'the note has changed')

    // Within a kind, later steps win: a guid listed under both `remove` and `delete` ends at -1.
    const receipts = RECORD_KINDS.map((kind) => [
      kind,
      [
        ...[...(createSync?.[kind] ?? []), ...(updateSync?.[kind] ?? [])].map((record) => records.put(kind, record)),
        ...records.change(kind, deleteSync?.remove[kind], { deleted: 0 }),
        ...records.change(kind, deleteSync?.delete[kind], { deleted: -1 }),
      ],
    ])
    // Read after all the writes, so it covers every receipt above.
    return { ...Object.fromEntries(receipts), updateCount: records.updateCount }
  }
}

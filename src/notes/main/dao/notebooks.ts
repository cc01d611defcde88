/** Notebooks and the counts of their notes. */
import {
  BINNED,
  ERASED,
  LIVE,
  NO_NOTEBOOK,
  NOTE_SYNC_PROTOCOL_VERSION,
  type NoteBook,
  type NoteBookStatus,
  type NoteCounts,
} from '../../common/records'
import { failAs, IS_ENCRYPTED, IS_PLAIN, LIST, localResponse, pick, printFailure, type Methods } from './methods'

const DEFAULT_ENTRIES = 50
/**
 * What a caller may set. `pick` drops other fields of the record, and `createTime` is let in only
 * on creation.
 */
const CHANGEABLE = ['guid', 'name', 'nameNew', 'deleted', 'iconColor', 'updateTime', 'parentGuid', 'sort'] as const
/**
 * Spread after the caller's fields, so these values win over whatever the record says.
 */
const OWN_CHANGE = { defaultNoteBook: 0, dirty: 1 }

/**
 * SQLite ranks text above every number, so a version kept as text must be cast before comparing. A
 * missing version counts as 0, an old format.
 */
const IS_NEWER_FORMAT = `CAST(ifnull(syncProtocolVersion, 0) AS INTEGER) > ${NOTE_SYNC_PROTOCOL_VERSION}`
const ERASE_NOTEBOOKS = `UPDATE NoteBook SET deleted = ${ERASED}, dirty = 1 WHERE guid IN ${LIST}`

export const notebookReads = {
  async note_getCountNotesByType({ omitEncryptedNotes }) {
    const counted = omitEncryptedNotes ? IS_PLAIN : 'true'
    // Each `sum` adds up conditions that are 0 or 1. `IS` keeps them so for a null notebook, where
    // `=` would give null. With no live note the sums are null, while `count(*)` is 0.
    const counts = await this.get<NoteCounts>(
      `SELECT ${omitEncryptedNotes ? `sum(${IS_PLAIN})` : 'count(*)'} AS totalNotes,
         sum(noteBookGuid IS '${NO_NOTEBOOK}' AND ${counted}) AS uncategorized,
         sum(NOT ${IS_PLAIN}) AS encryptedNotes
       FROM Note WHERE deleted = ${LIVE}`,
    ).catch(printFailure('出错了'))
    return localResponse('GET_CODE', counts)
  },

  async note_getBookTreeCount({ encryptType }) {
    // The join starts from the notebooks, so one without matching notes is kept with a count of 0.
    // A truthy `encryptType` leaves encrypted notes out of the count.
    const rows = await this.all<{ guid: string; count: number }>(
      `SELECT b.guid, ifnull(n.count, 0) AS count FROM NoteBook b
       LEFT JOIN (
         SELECT noteBookGuid, count(*) AS count FROM Note
         WHERE deleted = ${LIVE} AND ${encryptType ? IS_PLAIN : 'true'} GROUP BY noteBookGuid
       ) n ON n.noteBookGuid = b.guid
       WHERE b.deleted = ${LIVE} ORDER BY b.createTime DESC`,
    ).catch(printFailure('出错了'))
    return localResponse('GET_CODE', Object.fromEntries(rows.map(({ guid, count }) => [guid, count])))
  },

  /** Notebooks that were never uploaded come last, so `beforeUsn` keeps them: no page would show them otherwise. */
  async note_getNoteBookList({ beforeUsn, maxEntries }) {
    // The limit is inclusive: with a `beforeUsn` of 5, numbers 5 and 3 are listed and 8 isn't.
    const rows = await this.allWithParams<NoteBook>(
      `SELECT * FROM NoteBook WHERE deleted = ${LIVE} AND ifnull(updateSequenceNum <= ?, true)
       ORDER BY updateSequenceNum DESC LIMIT ?`,
      [beforeUsn, maxEntries ?? DEFAULT_ENTRIES],
    )
    return localResponse('GET_CODE', rows)
  },

  async note_getNoteBookStatus({ guids }) {
    const status = await this.get<NoteBookStatus>(
      `SELECT count(*) AS noteCount, count(*) FILTER (WHERE ${IS_ENCRYPTED}) AS encryptNoteCount,
         count(*) FILTER (WHERE ${IS_PLAIN} AND ${IS_NEWER_FORMAT}) AS newFormatCount
       FROM Note WHERE deleted = ${LIVE} AND noteBookGuid IN ${LIST}`,
      [guids],
    )
    // A count without grouping gives exactly one row even when nothing matches, so there is a
    // status for an empty list too.
    return status!
  },

  async note_checkExistByName({ name }) {
    const sql = `SELECT 1 FROM NoteBook WHERE deleted = ${LIVE} AND name = ?`
    return Boolean(await this.get(sql, [name]).catch(failAs('findNoteBooks failed')))
  },

  note_findNoteBooks(guids) {
    const sql = `SELECT * FROM NoteBook WHERE guid IN ${LIST}`
    return this.allWithParams<NoteBook>(sql, [guids]).catch(failAs('findNoteBooks failed'))
  },
} satisfies Methods

export const notebookWrites = {
  async note_createNoteBook({ syncUp: [notebook] }) {
    const failed = failAs('create notebook failed')
    // `failed` throws, so nothing is inserted. Of several notebooks only the first is created.
    if (!notebook) return failed('No notebook was given')
    const row = { ...pick(notebook, [...CHANGEABLE, 'createTime']), ...OWN_CHANGE }
    await this.insert('NoteBook', row).catch(failed)
    return localResponse('SAVE_CODE', row)
  },

  async note_updateNoteBook({ syncUp }) {
    // The updates run one by one without a transaction: if the second fails, the first stays
    // changed and the third isn't tried.
    for (const notebook of syncUp) {
      const row = { ...pick(notebook, CHANGEABLE), ...OWN_CHANGE }
      await this.update('NoteBook', row, 'guid').catch(failAs('update notebook failed'))
    }
    return localResponse('UPDATE_CODE', {})
  },

  async note_expungeNoCascade({ guids, moveToGuid }) {
    // Both steps hold or neither does. Otherwise notes could leave a notebook that is still there.
    // The move takes all its notes, binned and encrypted ones included.
    await this.transaction(async () => {
      const move = `UPDATE Note SET noteBookGuid = ?, attrUpdateTime = ?, dirty = 1 WHERE noteBookGuid IN ${LIST}`
      await this.run(move, [moveToGuid, Date.now(), guids])
      await this.run(ERASE_NOTEBOOKS, [guids])
    }).catch(failAs('update notes failed'))
    return localResponse('UPDATE_CODE')
  },

  /** Notes that this program can't show are spared: the user hasn't seen what they would be deleting. */
  async note_expungeNoteBook({ delete: guids }) {
    // Without guids no transaction is opened, and the caller gets no response object.
    if (!guids?.length) return undefined
    await this.transaction(async () => {
      // One time serves both columns. In an UPDATE the right-hand sides read the old row, so `iif`
      // still sees the `deleted` from before this statement.
      const now = Date.now()
      await this.run(ERASE_NOTEBOOKS, [guids])
      // The recycle bin counts its 60 days from `updateTime`; notes that are in it already keep theirs.
      await this.run(
        `UPDATE Note SET updateTime = iif(deleted = ${LIVE}, ?, updateTime), deleted = ${BINNED},
           attrUpdateTime = ?, dirty = 1
         WHERE noteBookGuid IN ${LIST} AND deleted IS NOT ${ERASED} AND ${IS_PLAIN} AND NOT ${IS_NEWER_FORMAT}`,
        [now, now, guids],
      )
      // These are the notes that the step above passed over as encrypted or newer: a plain one of
      // a known format goes to the bin and keeps its notebook guid, which recovery can use, while
      // an encrypted one leaves for `NO_NOTEBOOK`. Left alone, it would belong to an erased
      // notebook.
      await this.run(
        `UPDATE Note SET noteBookGuid = '${NO_NOTEBOOK}', dirty = 1
         WHERE noteBookGuid IN ${LIST} AND (${IS_ENCRYPTED} OR ${IS_NEWER_FORMAT})`,
        [guids],
      )
    }).catch(failAs('update notes failed'))
    return localResponse('UPDATE_CODE')
  },
} satisfies Methods

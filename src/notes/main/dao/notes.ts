/** Single notes with their content, and the row of notes settings. */
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import type { ResultOf } from '../../common/database-methods'
import { obstacleTo } from '../../common/obstacles'
import { isSameText, LIVE, textOf, type Note, type NoteRow, type NoteUserInfo } from '../../common/records'
import { failAs, LIST, omit, pick, printFailure, type Methods } from './methods'
import { toNoteRecord, toNoteRow } from './record-forms'
import { followText } from './resources'

/** The settings row is the same for every account. */
const SETTINGS_USER = 'visitor'

export const noteReads = {
  // A guid without a row gives back the empty result of the find itself, while `note_findNote`
  // answers it with a record of nulls.
  async note_getNoteContent({ guid }) {
    const row = await this.find<NoteRow>('Note', guid, 'guid')
    return row && toNoteRecord(row)
  },

  async note_findNote(guid) {
    const row = await this.find<NoteRow>('Note', guid, 'guid')
    return row ? toNoteRecord(row) : { content: null, conflictTime: null }
  },

  async note_findNotes(guids) {
    // The whole array of guids is one bound value, hence the array within an array. Nothing orders
    // the rows, and a guid without a row is simply absent from the answer.
    const sql = `SELECT * FROM Note WHERE guid IN ${LIST}`
    return (await this.allWithParams<NoteRow>(sql, [guids]).catch(failAs('findNotes failed'))).map(toNoteRecord)
  },

  note_getNoteStatusByGuids(guids) {
    const sql = `SELECT guid, dirty, localDataStatus FROM Note WHERE guid IN ${LIST}`
    return this.allWithParams<ResultOf<'note_getNoteStatusByGuids'>[number]>(sql, [guids])
  },

  note_queryNotesHasTime() {
    // A NULL alarmTime fails the comparison too. These rows keep the table's own column names,
    // such as `contentNote`, because they don't pass through `toNoteRecord`.
    const sql = `SELECT * FROM Note WHERE deleted = ${LIVE} AND alarmTime > 0`
    return this.all<NoteRow>(sql).catch(failAs('queryNotesHasTime todo failed'))
  },

  async note_getUserinfo() {
    const row = await this.find<NoteUserInfo>('User', SETTINGS_USER, 'userId')
    return row ?? { userId: null, defaultVireZuzaed: null, defaultTodoPopover: null }
  },
} satisfies Methods

/** An edit keeps the note's format version, which may be newer than the editor knows. */
function writeEdit(database: SqliteDatabase, note: Note) {
  const row = omit(toNoteRow(note), ['originContent', 'syncProtocolVersion'])
  return database.update('Note', row, 'guid').catch(printFailure('修改笔记出错'))
}

export const noteWrites = {
  async note_insertNote(note) {
    // The two nulls stand before the spread, so they remain only where the note has no content or
    // conflictTime of its own.
    await this.insert('Note', { contentNote: null, ex3: null, ...toNoteRow(note) })
  },

  note_pc_updateNote(note) {
    return writeEdit(this, note)
  },

  note_storeEdit({ note, expected, isUnlocked }) {
    // Reading, comparing and writing share one transaction, so the text that was compared is the
    // one that gets replaced.
    return this.transaction(async () => {
      const row = await this.find<NoteRow>('Note', note.guid, 'guid')
      // A null content still counts as a text edit. Only a note without the field, such as one
      // with just a guid and a title, is an edit of its other columns.
      const isTextEdit = note.content !== undefined
      // An edit that gives a missing content up says so in its own `ex1`.
      const obstacle = obstacleTo(row && { ...row, ex1: note.ex1 ?? row.ex1 }, isUnlocked)
      // The recycle bin also takes the last text of a note, which may be recovered.
      const isRefused = isTextEdit ? obstacle && obstacle !== 'binned' : obstacle === 'gone'
      if (isRefused) return { isStored: false, obstacle }
      // The assertion relies on `obstacleTo` reporting a missing row as an obstacle that was
      // refused just above.
      const stored = toNoteRecord(row!)
      // Without `expected` the text is replaced uncompared. On a mismatch nothing is written, and
      // the caller gets the stored text to work with.
      if (isTextEdit && expected && !isSameText(stored, expected)) return { isStored: false, stored: textOf(stored) }
      await writeEdit(this, note)
      // `stored` was read before the write, so it still holds the old text that `followText` has
      // to compare with the new one.
      if (isTextEdit) await followText(this, note.guid, stored.content, note.content)
      return { isStored: true, obstacle }
    })
  },

  async note_updateNotes(notes) {
    for (const note of notes) {
      // Unlike `writeEdit`, this lets a `syncProtocolVersion` that comes with the note reach its
      // column.
      await this.update('Note', omit(toNoteRow(note), ['originContent']), 'guid').catch(printFailure('修改笔记出错'))
    }
  },

  async note_updateNote({ syncUp }) {
    for (const move of syncUp ?? []) {
      // Whatever else the record carries is ignored: a move changes the notebook and its time, and
      // marks the note for upload.
      await this.update('Note', { ...pick(move, ['guid', 'noteBookGuid', 'attrUpdateTime']), dirty: 1 }, 'guid')
    }
  },

  note_updateUserinfo(settings) {
    const flags = pick(settings, ['defaultVireZuzaed', 'defaultTodoPopover'])
    return this.update('User', { userId: SETTINGS_USER, ...flags, dirty: 1 }, 'userId')
  },
} satisfies Methods

/** Notes as lists show them: with their live tags and resources, and without their content. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import { LIVE, type Note, type NoteListQuery, type NotePage, type NoteRow } from '../../common/records'
import { columnsWith, IS_ENCRYPTED, IS_PLAIN, LIST, pick, prefixed, type Methods } from './methods'

const DEFAULT_ENTRIES = 50
const BY_CREATION = 1

const TAG_COLUMNS = 'guid noteGuid updateSequenceNum name bgColor type dirty deleted createTime'.split(' ')
const RESOURCE_COLUMNS = [
  ...'guid noteGuid updateSequenceNum name mime resourceKey domainAddr resourceSize'.split(' '),
  ...'resType dirty fileID createTime updateTime deleted sort category'.split(' '),
]
const CONTENT_COLUMNS = ['contentNote', 'originContent']

/** One combination of a note, one of its tags (`t_` columns) and one of its resources (`r_` columns). */
type JoinedRow = NoteRow & { t_guid: string | null; r_guid: string | null }

export const noteListReads = {
  async note_getAllNote(query) {
    try {
      const { sql, values } = pageStatement(await listColumns(this), query, [plainOnly(query)])
      const rows = await this.allWithParams<JoinedRow>(sql, values)
      commonLog(`查询笔记数量:#${rows.length}`)
      return foldNoteRows(rows, timeField(query))
    } catch (error) {
      commonLog(`pc sql query note list error#${errorText(error)}`)
      throw error
    }
  },

  async note_getNoteForNoteBook(query) {
    try {
      const columns = await listColumns(this)
      const { sql, values } = query.isSeachEncryptNotes
        ? pageStatement(columns, query, [IS_ENCRYPTED])
        : pageStatement(columns, query, ['noteBookGuid = ?', plainOnly(query)], [query.guid])
      commonLog(`notesql:#${sql.replace(/\s+/g, ' ')}`)
      return foldNoteRows(await this.allWithParams<JoinedRow>(sql, values), timeField(query))
    } catch (error) {
      commonLog(`查询笔记列表出错了:#${errorText(error)}`)
      throw error
    }
  },

  async note_getSingeNote({ guid }) {
    const [note] = await notesById(this, [guid])
    return note ?? {}
  },

  note_getNotesByGuids({ guids }) {
    return notesById(this, guids)
  },
} satisfies Methods

const plainOnly = (query: NoteListQuery) => (query.omitEncryptedNotes ? IS_PLAIN : 'true')
const timeField = (query: NoteListQuery) => (query.sortField === BY_CREATION ? 'createTime' : 'updateTime')

/** The bench loads it too. @public */
export function pageStatement(columns: string, query: NoteListQuery, conditions: string[], bound: unknown[] = []) {
  const size = query.maxEntries ?? DEFAULT_ENTRIES
  // `max` of two values is empty when either is, which sorts such a note behind the rest of its group.
  const time = query.sortField === BY_CREATION ? 'createTime' : 'max(stickTopTime, updateTime)'
  const page = `SELECT ${columns} FROM Note WHERE ${[`deleted = ${LIVE}`, ...conditions].join(' AND ')}
    ORDER BY stickTop DESC, ${time} DESC LIMIT ? OFFSET ?`
  return { sql: joined(page), values: [...bound, size, ((query.pageNum ?? 1) - 1) * size] as (string | number)[] }
}

async function notesById(database: SqliteDatabase, guids: string[]): Promise<Note[]> {
  const notes = `SELECT rowid AS n_position, ${await listColumns(database)} FROM Note WHERE guid IN ${LIST}`
  const sql = `${joined(notes)} ORDER BY n_position, t.updateSequenceNum DESC, r.updateSequenceNum DESC`
  return foldNoteRows(await database.allWithParams<JoinedRow>(sql, [guids]), 'updateTime').notes
}

const joined = (notes: string) =>
  `SELECT n.*, ${prefixed('t', TAG_COLUMNS)}, ${prefixed('r', RESOURCE_COLUMNS)} FROM (${notes}) n
   LEFT JOIN Tag t ON t.noteGuid = n.guid AND t.deleted = ${LIVE}
   LEFT JOIN Resource r ON r.noteGuid = n.guid AND r.deleted = ${LIVE}`

/**
 * Every column of `Note` but the content, which would be read and copied once for each joined row only to be dropped.
 * The sync service may add columns at any time, so they are looked up.
 */
async function listColumns(database: SqliteDatabase): Promise<string> {
  const columns = await database.get<{ names: string | null }>(
    `SELECT group_concat(format('"%w"', name)) AS names FROM pragma_table_info('Note') WHERE name NOT IN ${LIST}`,
    [CONTENT_COLUMNS],
  )
  // Without the table, the statement that follows fails with the database's own message.
  return columns?.names ?? '*'
}

/** Makes one note of all its joined rows. Notes keep the order of their first rows. @public */
export function foldNoteRows(rows: JoinedRow[], time: 'createTime' | 'updateTime'): NotePage {
  const notes = new Map<string, Required<Pick<Note, 'tags' | 'resources'>> & Note>()
  const isOwn = (column: string) => !/^[nrt]_/.test(column) && !CONTENT_COLUMNS.includes(column)
  const ownColumns = Object.keys(rows[0] ?? {}).filter(isOwn) as (keyof NoteRow)[]
  for (const row of rows) {
    let note = notes.get(row.guid)
    if (!note) {
      note = { ...pick(row, ownColumns), conflictTime: row.ex3, tags: [], resources: [] }
      notes.set(row.guid, note)
    }
    if (isNewTo(note.tags, row.t_guid)) note.tags.push(columnsWith('t_', row))
    if (isNewTo(note.resources, row.r_guid)) note.resources.push(columnsWith('r_', row))
  }
  const listed = [...notes.values()]
  return { notes: listed, chunkLowTime: listed.at(-1)?.[time] ?? false }
}

const isNewTo = (records: { guid: string }[], guid: string | null) =>
  Boolean(guid) && !records.some((record) => record.guid === guid)

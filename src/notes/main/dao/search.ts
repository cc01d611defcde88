/** The search over notes, to-dos and documents: runs the statements and makes hits of their rows. */
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import { LIVE, type NoteRecord, type Tag } from '../../common/records'
import type { DocumentHit, NoteHit, SearchKind, SearchRequest, SearchResult, TodoHit } from '../../common/search'
import { getRealLenOfHl, highlightKeyword, marked } from './highlight'
import { columnsWith, failAs, omit, trace, type Methods } from './methods'
import { documentStatement, NOT_ERASED, noteStatement, todoStatement, type Statement } from './search-statements'

const TITLE_LENGTH = 16
const DOCUMENT_NAME_LENGTH = 12

/** `tags` is JSON; the first picture comes in `r_` columns. */
type FoundNote = NoteRecord & { tags: string }

export const searchReads = {
  async search_getSearchResult(request) {
    const { page, pageSize, contentType } = request
    const keyword = request.keyword ?? ''
    // Each kind that the request doesn't ask about is undefined here and gives an empty list
    // without a query.
    const statements = [noteStatement(request), todoStatement(request), documentStatement(request)]
    const [notes, todos, documents] = await Promise.all([
      search(this, 'noteSql>>>', statements[0], (rows: FoundNote[]) => mapNoteHits(rows, request)),
      search(this, 'toDoSql', statements[1], (rows: TodoHit[]) => mapTodoHits(rows, keyword)),
      search(this, 'documentSql', statements[2], (rows: DocumentHit[]) => mapDocumentHits(rows, keyword)),
    ])
    const hasMore: SearchResult['hasMore'] = {}
    // `hasMore` gets true when more hits than a page are left, and false only for the kind that
    // was chosen as content type; otherwise the key stays absent. With a page size of 20, 23 hits
    // give true and the first 20.
    const onePage = <Hit>(kind: SearchKind, hits: Hit[]) => {
      if (hits.length > pageSize) hasMore[kind] = true
      else if (contentType?.key === kind) hasMore[kind] = false
      return hits.slice(0, pageSize)
    }
    // `hasMore` is still empty when it is put in here. The calls of `onePage` below fill that same
    // object.
    return {
      page,
      pageSize,
      hasMore,
      notes: onePage('note', notes),
      todos: onePage('todo', todos),
      documents: onePage('document', documents),
    }
  },

  async get_tags() {
    // A name comes once for each live tag row, so a tag on two notes appears twice.
    const sql = `SELECT name FROM Tag WHERE deleted = ${LIVE} AND noteGuid IN (SELECT guid FROM Note WHERE ${NOT_ERASED})
      ORDER BY rowid`
    return (await this.all<Tag>(sql).catch(failAs('expunge note failed'))).map(({ name }) => name)
  },

  async search_getExistsType() {
    const sql = `SELECT DISTINCT type FROM Note WHERE ${NOT_ERASED}`
    return (await this.all<{ type: number }>(sql).catch(failAs('getExistsType note failed'))).map(({ type }) => type)
  },

  getRealLenOfHl,
} satisfies Methods

/** A search that fails finds nothing, and leaves the other kinds their hits. */
async function search<Row, Hit>(
  database: SqliteDatabase,
  label: string,
  statement: Statement | undefined,
  toHits: (rows: Row[]) => Hit[],
): Promise<Hit[]> {
  if (!statement) return []
  trace('%s %s', label, statement.sql)
  try {
    // The rows are mapped inside the try, so a failure in `toHits`, such as tags that don't parse,
    // also ends in an empty list.
    return toHits(await database.allWithParams<Row>(statement.sql, statement.values))
  } catch (error) {
    console.warn(label, error)
    return []
  }
}

function mapNoteHits(rows: FoundNote[], request: SearchRequest): NoteHit[] {
  const keyword = request.keyword ?? ''
  // A null content counts as a miss, and the row then stays only if its title has the marked
  // keyword. Without a keyword each row passes.
  const holdsKeyword = (hit: NoteHit) => !keyword || hit.content !== null || hit.title?.includes(marked(keyword))
  const hasTag = (hit: NoteHit) => !request.tagName || hit.tagNames.includes(request.tagName)
  // Rows become hits before they are filtered, because both tests read what `noteHit` makes: the
  // marked title and the list of tag names.
  return rows.map((row) => noteHit(row, keyword)).filter((hit) => holdsKeyword(hit) && hasTag(hit))
}

function noteHit({ tags: tagsJson, ...row }: FoundNote, keyword: string): NoteHit {
  // Names, times and guids all come from this one sorted array, so the same position means the
  // same tag in each. A note without tags has '[]' here, which leaves no names and, through the
  // empty join, null for the other two.
  const tags = (JSON.parse(tagsJson) as Tag[]).sort((a, b) => Number(a.createTime) - Number(b.createTime))
  return {
    ...splitFirstImage(row),
    title: highlightKeyword(row.title, keyword, true, false, TITLE_LENGTH),
    content: highlightKeyword(keyword ? row.content : row.contentDigest, keyword, true, Boolean(keyword)),
    tagNames: tags.map(({ name }) => name),
    tagCreateTimes: tags.map(({ createTime }) => createTime).join() || null,
    tagGuids: tags.map(({ guid }) => guid).join() || null,
  }
}

function splitFirstImage(row: NoteRecord): NoteRecord & Pick<NoteHit, 'firstImage'> {
  // The joined resource's columns are told apart by their prefix alone: they leave the note and
  // are gathered in `firstImage`.
  const pictureColumns = Object.keys(row).filter((column) => column.startsWith('r_'))
  return { ...omit(row, pictureColumns), guid: row.guid, firstImage: columnsWith('r_', row) }
}

function mapTodoHits(rows: TodoHit[], keyword: string): TodoHit[] {
  trace('todo list %j %d', rows, rows.length)
  // The statement has already renamed `contentToDo`, so the text is found under `content`.
  return rows.map((row) => ({ ...row, content: highlightKeyword(row.content, keyword, false) }))
}

function mapDocumentHits(rows: DocumentHit[], keyword: string): DocumentHit[] {
  trace('doc list %j %d', rows, rows.length)
  // The marked name goes into `content`, and `name` stays as it was stored.
  return rows.map((row) => ({
    ...row,
    content: highlightKeyword(row.name, keyword, true, false, DOCUMENT_NAME_LENGTH),
  }))
}

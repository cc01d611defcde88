/** Turns a search request into one statement for each kind that it asks about. What the user typed is only ever bound. */
import type { SqlValue } from '@/data/main/database-protocol'
import { BINNED, LIVE, NOTE_TYPE_HAND_WRITE } from '../../common/records'
import type { ContentType, SearchRequest } from '../../common/search'
import { LIST, prefixed } from './methods'

/**
 * `values` follows the order of the placeholders in `sql`. Whoever joins two statements must join
 * both parts in the same order.
 */
export interface Statement {
  sql: string
  values: SqlValue[]
}

/** Read beyond the page, because some rows turn out to be no hits once their markup is taken out. */
const SPARE_ROWS = 20
/**
 * The list goes beyond images, so the first picture of a note may also be a table or a video.
 */
const PICTURE_TYPES = ['webp', 'jpeg', 'jpg', 'png', 'bmp', 'gif', 'ico', 'svg', 'table', 'hdwPic', 'webm', 'mp4']
const PICTURE_COLUMNS = ['guid', 'mime', 'resourceKey', 'domainAddr', 'fileID', 'sort', 'name']

export const NOT_ERASED = `deleted IN (${LIVE}, ${BINNED})`

const where = (sql: string, ...values: SqlValue[]): Statement => ({ sql, values })
/**
 * LIKE ignores the case of ASCII letters by default.
 */
const contains = (column: string, text: string) => where(`${column} LIKE ?`, `%${text}%`)

export function noteStatement(request: SearchRequest): Statement | undefined {
  const { keyword, tagName, contentType } = request
  const conditions = [where(NOT_ERASED)]
  // This only narrows the search to notes with a live tag. The name itself is compared in
  // `mapNoteHits`, once the tags have been read.
  if (tagName) conditions.push(where(`guid IN (SELECT noteGuid FROM Tag WHERE deleted = ${LIVE})`))
  else if (contentType?.key && !['todo', 'document'].includes(contentType.key)) conditions.push(ofType(contentType))
  else if (!keyword) return undefined
  if (keyword) conditions.push(holdsKeyword(keyword))

  // The window is applied inside the subquery, so its limit counts notes, and the join then adds
  // at most one resource to each. The content is read only for a keyword; otherwise the hit shows
  // the digest.
  const notes = rowWindow(
    `SELECT guid, deleted, stickTop, title, encryptType, contentDigest, alarmTime, updateTime, createTime,
       importantLevel, type, ex3 AS conflictTime, syncProtocolVersion${keyword ? ', contentNote AS content' : ''} FROM Note`,
    conditions,
    'deleted DESC, stickTopTime DESC, updateTime DESC, createTime DESC',
    request,
  )
  // Tags come as JSON, since a name may hold any separator.
  const sql = `SELECT n.*, ${prefixed('r', PICTURE_COLUMNS)},
      (SELECT json_group_array(json_object('guid', guid, 'name', name, 'createTime', createTime))
       FROM Tag WHERE noteGuid = n.guid AND deleted = ${LIVE}) AS tags
    FROM (${notes.sql}) n LEFT JOIN Resource r ON r.guid = (
      SELECT guid FROM Resource WHERE noteGuid = n.guid AND deleted = ${LIVE} AND mime IN ${LIST} ORDER BY sort LIMIT 1)`
  // The list of types is bound last, as its placeholder stands behind the whole subquery. It stays
  // one value.
  return { sql, values: [...notes.values, PICTURE_TYPES] }
}

/** Markup may stand between the keyword's characters in the content, so each is looked for by itself. */
function holdsKeyword(keyword: string): Statement {
  const inTitle = contains('title', keyword)
  // The set drops repeated characters: "noon" asks for "n" and "o" only. Their order isn't
  // checked, so the rows are candidates, and `mapNoteHits` drops those without a real match.
  const inContent = allOf([...new Set(keyword)].map((character) => contains('contentNote', character)))
  // AND binds tighter than OR, so each half needs no brackets. The outer ones do matter, because
  // `allOf` puts further conditions beside this with AND.
  const sql = `(title <> '' AND ${inTitle.sql} OR contentNote <> '' AND ${inContent.sql})`
  return where(sql, ...inTitle.values, ...inContent.values)
}

function ofType({ key, category, mimeList }: ContentType): Statement {
  // A resource counts by its category or, while that is 0, by its mime type. An empty list leaves
  // only the category to match.
  const withResource = (unclassified: string[]) =>
    where(
      `guid IN (SELECT noteGuid FROM Resource
         WHERE deleted = ${LIVE} AND (category = ? OR category = 0 AND mime IN ${LIST}))`,
      category,
      unclassified,
    )
  switch (key) {
    case 'graffiti':
    case 'video':
    case 'audio':
    case 'attenment':
      return withResource([])
    case 'table':
      return withResource(['table'])
    case 'picAndvideo':
    case 'recording':
      // This is thrown while the statements are being built, before `search` could catch it, so
      // the whole request is rejected.
      if (!Array.isArray(mimeList)) throw new Error(`The content type "${key}" needs a mimeList`)
      return withResource(mimeList)
    case 'reminder':
      return where('alarmTime > 0')
    case 'hdw':
      return where(`type = ${NOTE_TYPE_HAND_WRITE}`)
    default:
      // An unknown key narrows nothing. 'true' keeps the joined condition valid.
      return where('true')
  }
}

export function todoStatement(request: SearchRequest): Statement | undefined {
  if (!asksAbout(request, ['todo', 'reminder'])) return undefined
  // Notes and documents are also found in the recycle bin, but to-dos only while they are live.
  // Rows of type 2 are left out.
  const conditions = [where(`deleted = ${LIVE} AND type IN (0, 1)`)]
  if (request.keyword) conditions.push(contains('contentToDo', request.keyword))
  if (request.contentType?.key === 'reminder') conditions.push(where('reminderTime > 0'))
  const columns = 'guid, deleted, contentToDo AS content, type AS todoType, bgColor, sort, reminderTime AS alarmTime'
  return rowWindow(`SELECT ${columns} FROM ToDo`, conditions, 'type, sort', request)
}

export function documentStatement(request: SearchRequest): Statement | undefined {
  if (!asksAbout(request, ['document'])) return undefined
  const conditions = [where(NOT_ERASED), ...(request.keyword ? [contains('name', request.keyword)] : [])]
  const select = 'SELECT guid, deleted, name, updateTime, documentSize, mime FROM Document'
  return rowWindow(select, conditions, 'deleted DESC, updateTime DESC, createTime DESC', request)
}

/** A kind is searched when its content type is chosen, and by a keyword that nothing narrows. */
function asksAbout({ keyword, tagName, contentType }: SearchRequest, keys: string[]): boolean {
  return contentType?.key ? keys.includes(contentType.key) : Boolean(keyword) && !tagName
}

function allOf(conditions: Statement[]): Statement {
  // `flatMap` opens one level only, so an array bound to a list remains a single value. An empty
  // list of conditions would leave a bare WHERE; `rowWindow` and `holdsKeyword` pass at least one.
  return { sql: conditions.map(({ sql }) => sql).join(' AND '), values: conditions.flatMap(({ values }) => values) }
}

function rowWindow(select: string, conditions: Statement[], order: string, { page, pageSize }: SearchRequest) {
  const { sql, values } = allOf(conditions)
  // Pages count from zero: page 2 of 30 gives LIMIT 50 OFFSET 60. The spare rows are read again at
  // the start of the next page.
  const limits = [pageSize + SPARE_ROWS, page * pageSize]
  return { sql: `${select} WHERE ${sql} ORDER BY ${order} LIMIT ? OFFSET ?`, values: [...values, ...limits] }
}

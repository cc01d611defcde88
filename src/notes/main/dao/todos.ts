/** The to-do list. Its writes answer with a time in the place of the cloud's sequence number. */
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import { ERASED, LIVE, type Todo, type TodoRow } from '../../common/records'
import { failAs, LIST, omit, pick, trace, type Methods } from './methods'
import { toTodoRecord } from './record-forms'

/** Only this type has reminders. */
const OPEN_TYPE = 0
/** A row of this type stays right behind the open to-do that it follows. */
const ATTACHED_TYPE = 2
/**
 * Small enough to keep the row in front of the next whole number.
 */
const RIGHT_BEHIND = 0.00000001

/**
 * `content` is no column of the table; `updateTodo` writes it as `contentToDo`.
 */
const NEVER_UPDATED = ['content', 'id', 'createTime', 'noticeType', 'updateSequenceNum', 'ex1', 'ex2', 'ex3']
const KNOWN_TODOS = 'SELECT * FROM ToDo WHERE type IN (0, 1, 2)'
/**
 * Among rows with equal `sort`, the highest sequence number comes first, and rows without one come
 * last.
 */
const TODO_LIST = `${KNOWN_TODOS} AND deleted = ${LIVE} ORDER BY sort, updateSequenceNum DESC`

export const todoReads = {
  async todos_getTodoSyncState() {
    const sql = 'SELECT ifnull(max(updateTime), 0) AS updateCount FROM ToDo'
    // The catch logs and yields undefined, so a failed read answers 0, just as an empty table
    // does.
    const state = await this.get<{ updateCount: number }>(sql).catch(console.log)
    trace('todos_getTodoSyncState_result %j', state)
    return state ?? { updateCount: 0 }
  },

  async queryTodos(guids) {
    const sql = `${KNOWN_TODOS} AND guid IN ${LIST} ORDER BY sort`
    return (await this.allWithParams<TodoRow>(sql, [guids]).catch(failAs('queryTodos todo failed'))).map(toTodoRecord)
  },

  queryTodosHasTime() {
    const sql = `SELECT * FROM ToDo WHERE deleted = ${LIVE} AND type = ${OPEN_TYPE} AND reminderTime > 0`
    return this.all<TodoRow>(sql).catch(failAs('queryTodosHasTime todo failed'))
  },

  async todos_getTodoList() {
    return (await this.all<TodoRow>(TODO_LIST).catch(failAs('getTodoList todo failed'))).map(toTodoRecord)
  },

  todos_getTodoItem(guid) {
    return this.find<TodoRow>('ToDo', guid, 'guid').catch(failAs('get todo list failed'))
  },
} satisfies Methods

export const todoWrites = {
  async todos_createTodo({ syncUp }) {
    if (!syncUp.length) return undefined
    await this.transaction(async () => {
      // One transaction, so a failing row takes the whole batch back.
      for (const todo of syncUp) await this.insert('ToDo', newRow(todo))
    }).catch(failAs('create todo failed'))
    return [{ updateSequenceNum: syncUp.at(-1)!.updateTime }]
  },

  async todos_updateTodo({ syncUp }) {
    const [first, second] = syncUp
    const failed = failAs('update todo failed')
    if (!first) return undefined
    // A single record is answered with its own `updateTime`. Several are written in one
    // transaction, and each is answered with the time at which it was written.
    if (!second) {
      await updateTodo(this, first).catch(failed)
      return [{ guid: first.guid, updateSequenceNum: first.updateTime }]
    }
    return this.transaction(async () => {
      const marks = []
      for (const todo of syncUp) {
        await updateTodo(this, todo)
        marks.push({ guid: todo.guid, updateSequenceNum: Date.now() })
      }
      return marks
    }).catch(failed)
  },

  async todos_deleteTodo({ delete: [guid] }) {
    // The row and the answer must carry the same time, so it is taken once.
    const updateTime = Date.now()
    const row = { guid, deleted: ERASED, dirty: 1, updateTime, ex1: '' }
    await this.update('ToDo', row, 'guid').catch(failAs('expunge todo failed'))
    return [{ guid, updateSequenceNum: updateTime }]
  },

  /** The order stays what it was, so there is nothing to upload: the rows are not marked dirty. */
  async todos_resetTodoOrder() {
    const updateTime = Date.now()
    const failed = failAs('resetTodoOrder todo failed')
    // The list is read in full before the first update, since the new numbers would otherwise
    // disturb the order being read.
    const rows = await this.all<TodoRow>(TODO_LIST).catch(failed)
    for (const [position, { guid, type }] of rows.entries()) {
      const isAttached = type === ATTACHED_TYPE && rows[position - 1]?.type === OPEN_TYPE
      // Types 0, 2, 0 get 1, 1.00000001 and 3: the attached row takes its own position, which is
      // the number of the to-do before it, plus a trace. A second attached row in succession gets
      // a whole number, because the row before it isn't open.
      const sort = position + (isAttached ? RIGHT_BEHIND : 1)
      await this.update('ToDo', { guid, sort, updateTime }, 'guid').catch(failed)
    }
    return [{ updateSequenceNum: updateTime }]
  },
} satisfies Methods

/**
 * `deleted` and `dirty` are set here whatever the record says. A reminder time of 0 and an empty
 * `ex1` are stored as null.
 */
function newRow(todo: Todo) {
  return {
    ...pick(todo, ['guid', 'type', 'sort', 'symbolInfo', 'bgColor', 'updateTime', 'createTime', 'localDataStatus']),
    contentToDo: todo.content,
    noticeType: todo.noticeType,
    reminderTime: todo.reminderTime || null,
    ex1: todo.ex1 || null,
    deleted: LIVE,
    dirty: 1,
  }
}

/** A record without `content` leaves the stored text alone. */
function updateTodo(database: SqliteDatabase, todo: Todo) {
  // Only undefined means no change; a null content is written. The fixed values in the update come
  // after the record's fields and so win over them.
  const text = todo.content === undefined ? {} : { contentToDo: todo.content }
  return database.update('ToDo', { ...omit(todo, NEVER_UPDATED), ...text, dirty: 1, localDataStatus: 0 }, 'guid')
}

/** Converts between the rows of the tables and the records that callers use: a few columns go by another name there. */
import type { Note, NoteRecord, NoteRow, Todo, TodoRow } from '../../common/records'
import { omit } from './methods'

/** Lists put these on a note; the table has no such columns. */
const LIST_FIELDS = ['tags', 'resources', 'contentLoaded', 'hdwContent', 'needUpdate', 'isMultiSelectd', 'bookColor']

export function toNoteRecord({ contentNote, ex3, ...columns }: NoteRow): NoteRecord {
  return { ...columns, content: contentNote, conflictTime: ex3 }
}

/** A field that the note lacks stays out of the row, so that an update leaves its column alone. */
export function toNoteRow({ content, conflictTime, ...fields }: Note): Partial<NoteRow> {
  const row = { ...omit(fields, LIST_FIELDS), contentNote: content, ex3: conflictTime }
  return Object.fromEntries(Object.entries(row).filter(([, value]) => value !== undefined))
}

export function toTodoRecord(row: TodoRow): Todo {
  const fields = Object.entries(row).map(([column, value]) => [column === 'contentToDo' ? 'content' : column, value])
  return Object.fromEntries(fields)
}

/** A note reduced to the fields that are stored and uploaded. */
import { isWeb } from '@/base/common/build'
import type { Note } from '../common/records'

export const PURE_FIELDS = [
  ...(['guid', 'createTime', 'updateTime', 'deleted', 'title', 'contentDigest', 'content', 'conflictTime'] as const),
  ...(['originContent', 'importantLevel', 'bgColor', 'alarmTime', 'encryptType', 'type', 'pictureMode'] as const),
  ...(['stickTop', 'stickTopTime', 'paperTexture', 'pageMargins', 'extWeb', 'noteBookGuid', 'symbolCnf'] as const),
  ...(['contentUpdateTime', 'attrUpdateTime', 'syncProtocolVersion'] as const),
]

export function formatNoteToNotePure(note: Note): Note {
  return {
    ...Object.fromEntries(PURE_FIELDS.map((field) => [field, note[field]])),
    guid: note.guid,
    contentDigest: note.contentDigest || '',
    originContent: note.content,
    ...(isWeb && { updateSequenceNum: note.updateSequenceNum }),
  }
}

export type NoteField = keyof Note

export const fieldsOf = (change: Partial<Note>) => Object.keys(change) as NoteField[]

/**
 * What a change of this note writes: the fields that it names, as far as they are stored. The rest of the note may be out
 * of date, and would overwrite what a sync has stored since it was loaded.
 */
export function writtenFields(note: Note, changed: NoteField[]): Note {
  const stored = Object.entries({ ...formatNoteToNotePure(note), ex1: note.ex1 })
  const fields = stored.filter(([field]) => changed.includes(field as NoteField))
  return { ...Object.fromEntries(fields), guid: note.guid, dirty: 1 }
}

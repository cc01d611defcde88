/** A note reduced to the fields that are stored and uploaded. */
import { isWeb } from '@/base/common/build'
import { CONTENT_MISSING, type Note } from '../common/records'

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
 * What a change of this note writes. A note whose content wasn't loaded, or couldn't be, has no say about it: the empty
 * string that the list shows in its place must not replace the stored text.
 *
 * A change names its fields in `only`. The rest of the listed note may be out of date, and
 * would overwrite what a sync has stored since it was loaded.
 */
export function writtenFields(note: Note, only?: NoteField[]): Note {
  const { content, originContent, updateSequenceNum: _kept, ...fields } = formatNoteToNotePure(note)
  const isUnknown = content === undefined || (note.ex1 === CONTENT_MISSING && note.contentLoaded !== true)
  const written = Object.entries({ ...fields, ...(!isUnknown && { content, originContent }) })
  const named = written.filter(([field]) => !only || only.includes(field as NoteField))
  return { ...Object.fromEntries(named), guid: note.guid, dirty: 1 }
}

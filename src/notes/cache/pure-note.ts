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
 * What a change of this note writes. It names its fields in `only`: the rest of the listed note may be out of date, and
 * would overwrite what a sync has stored since it was loaded.
 *
 * A note that is written whole has no say about a content that wasn't loaded, or couldn't be: the empty string that the
 * list shows in its place must not replace the stored text. Once such a content is given up, it counts as loaded.
 */
export function writtenFields(note: Note, only?: NoteField[]): Note {
  const { updateSequenceNum: _kept, ...fields } = formatNoteToNotePure(note)
  const marks = { guid: note.guid, dirty: 1 }
  if (only) {
    const named = Object.entries(fields).filter(([field]) => only.includes(field as NoteField))
    return { ...Object.fromEntries(named), ...marks }
  }
  const isMissing = note.ex1 === CONTENT_MISSING
  const isKnown = note.content !== undefined && (!isMissing || note.contentLoaded === true)
  if (isKnown) return { ...fields, ...(isMissing && { ex1: '' }), ...marks }
  const { content: _text, originContent: _origin, ...others } = fields
  return { ...others, ...marks }
}

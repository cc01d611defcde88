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

/**
 * What a change of this note writes. A note whose content wasn't loaded, or couldn't be, has no say about it: the empty
 * string that the list shows in its place must not replace the stored text.
 */
export function writtenFields(note: Note): Note {
  const { content, originContent, updateSequenceNum: _kept, ...fields } = formatNoteToNotePure(note)
  const isUnknown = content === undefined || (note.ex1 === CONTENT_MISSING && note.contentLoaded !== true)
  return { ...fields, ...(!isUnknown && { content, originContent }), dirty: 1 }
}

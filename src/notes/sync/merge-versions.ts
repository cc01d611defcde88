/** Web build: brings together what the cloud has of a note, its tags and resources, and what the user has changed here. */
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { localData } from '../cache/local-data'
import { mergedText } from '../cache/merged-text'
import { PURE_FIELDS } from '../cache/pure-note'
import type { RecordChanges } from '../common/cloud-sync'
import { isNamedIn } from '../common/named-files'
import { obstacleTo, refusesEdits } from '../common/obstacles'
import { BINNED, isSameText, LIVE, textOf, type Note, type SyncedRecord } from '../common/records'
import { noteGlobalData } from '../editor-link'
import { byGuid, guidsOf, uniqueByGuid } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { includesEdit } from '../text/merge-edit'
import { documentOf } from '../text/note-record'
import { differs, RESOURCE_FIELDS, TAG_FIELDS } from './changed-fields'

export function replaceNote(note: Note) {
  noteGlobalData.noteNeedFresh = { guid: note.guid }
  localData.notes = localData.notes.map((cached) => (cached.guid === note.guid ? note : cached))
}

/** The note is changed or open here, and was changed elsewhere. The user's changes stay, and the text takes in both edits. */
export async function mergeVersions(theirs: Note) {
  const content = await answered(noteApi.getNote(theirs.guid))
  const inCloud = { ...theirs, content: typeof content === 'string' ? content : '' }
  // As it is now, with what was typed while the content was fetched.
  const ours = localData.findNote(theirs.guid)
  if (!ours) return
  const ownUpload = storedUpload(ours, inCloud)
  const base = ownUpload ?? loadedVersion(ours)
  // Here a note is binned because it was left blank, which it isn't if somebody has written in it.
  const kept = isSameText(base, inCloud) ? ['originContent'] : ['originContent', 'deleted']
  const fields = PURE_FIELDS.filter((field) => !kept.includes(field) && ours[field] !== base[field])
  const changed = Object.fromEntries(fields.map((field) => [field, ours[field]]))
  const isEdited = !isSameText(base, ours)
  if (isEdited && refusesEdits(obstacleTo(theirs, useNoteStore().isUnlocked(theirs.guid)))) {
    // The edit stays here with the text that it started from, to be copied, or merged once the note takes it.
    return replaceNote({ ...ours, ...theirs, ...changed, originContent: base.content, dirty: 1, inCloud })
  }
  const marks = { originContent: inCloud.content, contentLoaded: true }
  const text = textOfBoth(base, ours, inCloud)
  const isUnsent = ours.dirty && (!ownUpload || fields.length > 0)
  const state = isUnsent ? { dirty: 1, inCloud } : { dirty: 0, inCloud: undefined, unanswered: undefined }
  replaceNote({ ...ours, ...theirs, ...changed, ...text, ...marks, needUpdate: !isSameText(text, ours), ...state })
}

function textOfBoth(base: Note, ours: Note, inCloud: Note) {
  if (isSameText(base, ours)) return { ...textOf(inCloud), contentDigest: inCloud.contentDigest }
  if (isSameText(base, inCloud)) return { ...textOf(ours), contentDigest: ours.contentDigest }
  return mergedText(ours.guid, { base, edit: ours, stored: inCloud })
}

const loadedVersion = (ours: Note): Note => ({ ...(ours.inCloud ?? ours), content: ours.originContent })

/** The last of the page's uploads without an answer that the cloud's version is, or goes back to. */
function storedUpload(ours: Note, inCloud: Note): Note | undefined {
  const [loaded, stored] = [loadedVersion(ours), inCloud].map(documentOf) as [string, string]
  return ours.unanswered?.findLast((sent) => {
    const isSame = isSameText(sent, inCloud) && !differs(sent, inCloud, ['updateTime', 'attrUpdateTime'])
    return isSame || includesEdit(loaded, documentOf(sent), stored)
  })
}

/**
 * For the user's edits: a file lives as long as its note names it. An undo or a merge can have brought the name back or
 * taken it out, whatever has become of the file's record.
 */
export function followTexts() {
  // A deletion goes up with its note, so that the cloud refuses it when somebody has written there since.
  const deleted = localData.resources.filter(({ guid }) => localData.deleteResourceGuids.includes(guid))
  for (const { noteGuid } of deleted) Object.assign(localData.findNote(noteGuid) ?? {}, { dirty: 1 })
  for (const { guid, content, originContent } of localData.notes.filter(({ dirty }) => dirty)) {
    if (content === undefined) continue
    const [isNamed, wasNamed] = [isNamedIn(content), isNamedIn(originContent)]
    for (const resource of localData.resources.filter(({ noteGuid }) => noteGuid === guid)) {
      const isDropped = !isNamed(resource) && wasNamed(resource)
      if (resource.deleted === LIVE && isDropped) Object.assign(resource, { deleted: BINNED, dirty: 1 })
      if (resource.deleted !== LIVE && isNamed(resource)) Object.assign(resource, { deleted: LIVE, dirty: 1 })
    }
  }
  const live = guidsOf(localData.resources.filter((resource) => resource.deleted === LIVE))
  localData.deleteResourceGuids = localData.deleteResourceGuids.filter((guid) => !live.includes(guid))
}

/** Those of cached notes, also when the note itself hasn't changed. */
export function mergeAttachments({ tags = [], resources = [] }: Pick<RecordChanges, 'tags' | 'resources'>) {
  const notes = new Set(guidsOf(localData.notes))
  const own = <T extends { noteGuid: string }>(records: T[]) => records.filter(({ noteGuid }) => notes.has(noteGuid))
  localData.tags = withPulled(localData.tags, own(tags), TAG_FIELDS)
  localData.resources = withPulled(localData.resources, own(resources), RESOURCE_FIELDS)
}

/** A record that the user has changed stays as it is, and goes to the cloud as a change of what that has now. */
function withPulled<T extends SyncedRecord>(cached: T[], pulled: T[], fields: string[]): T[] {
  const known = byGuid(cached)
  const merged = pulled.map((record) => {
    const ours = known.get(record.guid)
    if (!ours?.dirty || !differs(ours, record, fields)) return record
    return { ...ours, updateSequenceNum: record.updateSequenceNum }
  })
  return uniqueByGuid([...merged, ...cached])
}

/** Saves what the user changes on a note: its text and attachments, its attributes, its pin. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { localData } from '../cache/local-data'
import { fieldsOf } from '../cache/pure-note'
import { NOTE_TYPE_HAND_WRITE, TEXT_FIELDS, type Note, type Resource } from '../common/records'
import { NOTE_PROPS } from '../constants'
import { byGuid, guidsOf, without } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { calendarBatchUpdate } from '../sync/reminders'
import { afterActionOn, changeList, changeListedNote, findNoteByGuid } from './note-list'
import {
  getUpdateResource,
  iSSourceArrayOrderEqual,
  orderSourceArray,
  updateResourcesToLocalData,
  type AttachmentInfo,
} from './resources'
import { formatResource } from './thumbnails'

/**
 * Saves an edit of the given note, else of the current one; `kind` is "content" for the editor's text. List and cache
 * have the edit before anything is awaited, so saves can't overtake each other. Resolves when it is written.
 */
export async function updateCurrentNoteInfo(
  kind: string,
  fields: Partial<Note>,
  attachments?: AttachmentInfo | null,
  noteGuid?: string,
) {
  commonLog(`updateCurrentNoteInfo: noteGuidis : ${noteGuid}`)
  const store = useNoteStore()
  store.SET_EDITING_STATUS(false)
  // An empty `noteGuid` also falls back to the current note. Nothing is saved for a note that
  // isn't listed or is handwritten.
  const old = findNoteByGuid(noteGuid || store.currentNote.guid)
  if (!old || old.type === NOTE_TYPE_HAND_WRITE) return

  const note = edited(old, fields)
  // Must come before `changeList`, as it sets `resources` on the very note that is listed next.
  const savingAttachments = attachments && saveAttachments(note, old, attachments)
  changeList((list) => [note, ...without(list, [note.guid])])
  // Only fields that differ from the listed note are passed on, so the save leaves alone what a
  // sync has meanwhile stored in the others.
  const changed = fieldsOf(note).filter((field) => note[field] !== old[field])
  // The fields that go with the text are written with it even if they are unchanged, so the row
  // never pairs the new text with their values from another one.
  if (changed.includes('content')) changed.push(...TEXT_FIELDS, 'contentDigest')
  const saving = localData.updateNote(note, changed, old)
  eventBus.emit('scroll-to-top-when-not', note.guid)
  const isRenamed = note.contentDigest !== old.contentDigest || note.title !== old.title
  if (kind === 'content' && isRenamed) void calendarBatchUpdate([note], 'note')
  await Promise.all([saving, savingAttachments])
}

/**
 * Makes a copy, so `old` stays as it was for the comparisons afterwards. `updateTime` changes only
 * if the caller gives one, and a pinned note takes it over as the time of its pin.
 */
function edited(old: Note, fields: Partial<Note>): Note {
  const note = { ...old, ...fields, dirty: 1 }
  const now = Date.now()
  // A missing mode counts as 0, so undefined, null and "0" are the same look and don't move
  // `attrUpdateTime`.
  const isSameLook = Number(note.pictureMode ?? 0) === Number(old.pictureMode ?? 0) && note.symbolCnf === old.symbolCnf
  if (!isSameLook || note.title !== old.title) note.attrUpdateTime = now
  if (note.content !== old.content) note.contentUpdateTime = now
  if (note.stickTop === 1) note.stickTopTime = note.updateTime
  return note
}

/** Sets the note's `resources` at once; writing them and finding their thumbnails goes on afterwards. */
function saveAttachments(note: Note, old: Note, info: AttachmentInfo): Promise<unknown> | undefined {
  const { newResources, newAllResources, toRemoveResources } = getUpdateResource(old, info)
  // Done before the early returns, so the editor knows the present attachments even when nothing
  // has to be written.
  keepOnEditor(note.guid, newAllResources, newResources)
  const isAddedOrRemoved = newResources.length > 0 || toRemoveResources.length > 0
  if (!isAddedOrRemoved && iSSourceArrayOrderEqual(old.resources, info.attachArray)) return undefined

  const { sortChangeArr } = orderSourceArray(newAllResources, info.attachArray)
  note.resources = newAllResources
  if (!isAddedOrRemoved && !sortChangeArr.length) return undefined
  // New attachments are inserted whole, so one that also got a new place is taken out of the
  // updates.
  const updateResources = without(sortChangeArr, guidsOf(newResources))
  return Promise.all([
    updateResourcesToLocalData({ newResources, updateResources, toRemoveResources }),
    isAddedOrRemoved && showThumbnails(note.guid, newAllResources),
  ])
}

async function showThumbnails(noteGuid: string, resources: Resource[]) {
  // Other changes can reach the list during this wait. The resources are therefore looked up again
  // afterwards and only get a new `url`; one that was removed meanwhile doesn't return.
  const formatted = byGuid(await formatResource(resources))
  const listed = findNoteByGuid(noteGuid)?.resources
  const withThumbnail = (resource: Resource) => ({
    ...resource,
    url: formatted.get(resource.guid)?.url ?? resource.url,
  })
  changeListedNote(noteGuid, { resources: listed?.map(withThumbnail) })
}

/** By these, leaving the note finds the attachments that were added and dropped again. */
function keepOnEditor(guid: string, all: Resource[], added: Resource[]) {
  const editor = globalThis.$editor
  if (!editor) return
  editor.toSaveNoteGuid = guid
  if (editor.finalAllResources) editor.finalAllResources[guid] = all
  if (!added.length) return
  const earlier = editor.addedResources?.[guid]
  // Adds to what is noted for this note without duplicates: a, then a and b, gives a and b.
  const guids = [...new Set([...(earlier ?? []), ...guidsOf(added)])]
  // The entries of other notes are kept only if this note had one already; its first addition
  // starts the record afresh.
  editor.addedResources = { ...(earlier && editor.addedResources), [guid]: guids }
}

/** Changes attributes such as the skin or the reminder. */
export async function updateSpecifyNotePropInfo(guid: string | undefined, fields: Partial<Note>) {
  const sets = (names: string[]) => Object.keys(fields).some((name) => names.includes(name))
  const now = Date.now()
  // A time is set only if one of the changed fields calls for it. Spread after `fields`, it wins
  // over a time the caller gave.
  const times = {
    ...(sets(NOTE_PROPS.ALL_PROPS) && { attrUpdateTime: now }),
    ...(sets(NOTE_PROPS.NEED_ATTR_UPDATE_TIME_CHANGE_PROPS) && { updateTime: now }),
  }
  const change = { ...fields, ...times, dirty: 1 }
  const note = guid && changeListedNote(guid, change)
  // Names just the changed fields, so the text in the row stays as it is, even if the page never
  // loaded it.
  if (note) await localData.updateNote(note, fieldsOf(change))
}

/** Pins the notes, or unpins them when all of them are pinned. Never rejects. */
export async function upateStickyTopNotes(guids: string[]) {
  const selected = useNoteStore().noteList.filter(({ guid }) => guids.includes(guid))
  if (!selected.length) return
  const now = Date.now()
  // With one note pinned and one not, this is false, and both are pinned with the same new time.
  const isUnpinning = selected.every(({ stickTop }) => stickTop === 1)
  const pin = isUnpinning ? { stickTop: 0, stickTopTime: 0 } : { stickTop: 1, stickTopTime: now }
  const change = { ...pin, attrUpdateTime: now, dirty: 1 }
  const changed = byGuid(selected.map((note) => ({ ...note, ...change })))
  // Replaces by guid in whatever list `changeList` hands over, so notes outside the selection pass
  // through unchanged.
  const replaced = (list: Note[]) => list.map((note) => changed.get(note.guid) ?? note)
  changeList((list) => afterActionOn(guids, replaced(list)))
  // The list shows the pin before it is written, and a failure here is only logged.
  await localData
    .updateNotes([...changed.values()], fieldsOf(change))
    .catch((error) => commonLog(`upateStickyTopNotes error: ${errorText(error)}`, 'error'))
}

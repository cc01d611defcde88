/** Loads the content of a note when it is opened, and deals with content that can't be had. */
import { isWeb } from '@/base/common/build'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { localData } from '../cache/local-data'
import {
  CONTENT_MISSING,
  NOTE_TYPE_HAND_WRITE,
  TEXT_FIELDS,
  textOf,
  type Note,
  type NoteRecord,
} from '../common/records'
import { useNoteStore } from '../store/note-store'
import { getHdwContent } from './handwriting'
import { changeListedNote, withFields } from './note-list'

/** The web build's `ex1` of a loaded note. */
const CONTENT_LOADED = '1'

/** Returns the list with the note's content in it; the caller publishes it. Handwriting opens in the web build only. */
export async function getOneNoteContentService(note: Note): Promise<Note[]> {
  const isHandwriting = note.type === NOTE_TYPE_HAND_WRITE
  const [hdwContent, reply] = await Promise.all([
    isWeb && isHandwriting ? getHdwContent(note) : undefined,
    answered(noteApi.getNote(note.guid)),
  ])
  if (isHandwriting && !hdwContent?.trim()) throw new Error('手写笔记内容为空')

  const unsaved = localData.unsavedEdit(note.guid)
  const loaded = {
    ...(typeof reply === 'string' ? fromCloud(reply) : fromRow(reply)),
    ...(unsaved && { ...textOf(unsaved), contentDigest: unsaved.contentDigest }),
    // The text that an edit started from stays, or a merge would take the edit for the removal of all that came since.
    ...(isWeb && unsaved && { originContent: unsaved.originContent }),
    hdwContent,
  }
  Object.assign(localData.findNote(note.guid) ?? {}, loaded)
  return withFields(useNoteStore().noteList, note.guid, loaded).map((each) => ({ ...each }))
}

const fromCloud = (content: string) => ({ content, originContent: content, ex1: CONTENT_LOADED, contentLoaded: true })

/** Also takes what decides whether the note may be opened: a sync may have changed it since the note was listed. */
function fromRow(row: NoteRecord) {
  const { contentDigest, ex1, deleted, encryptType, syncProtocolVersion } = row
  const state = { ex1, deleted, encryptType, syncProtocolVersion, contentLoaded: ex1 !== CONTENT_MISSING }
  return { ...textOf(row), contentDigest, ...state }
}

/** Marks the note's content as not loadable. From then on changes of the note leave its stored content alone. */
export function fixNoteContentWhenError(guid: string) {
  changeListedNote(guid, { content: '', originContent: '', ex1: CONTENT_MISSING, contentLoaded: false })
  Object.assign(localData.findNote(guid) ?? {}, { ex1: CONTENT_MISSING })
}

/** Gives the lost content up: the note is stored empty, and can be edited again. The caller publishes the list. */
export function fixNoteContentAndActive(guid: string): Note[] {
  const empty = { contentLoaded: true, content: '', originContent: '', ex1: '' }
  const list = withFields(useNoteStore().noteList, guid, empty)
  const note = list.find((each) => each.guid === guid)
  if (note) void localData.updateNote(note, [...TEXT_FIELDS, 'ex1'])
  // A sync makes the list anew from the cache, and the text of a note that isn't loaded is never saved.
  Object.assign(localData.findNote(guid) ?? {}, { contentLoaded: true })
  return list
}

export function setCurrentNoteNeedUpdate(guid: string, needUpdate = false) {
  changeListedNote(guid, { needUpdate })
  // Every sync makes the list anew from the cache.
  Object.assign(localData.findNote(guid) ?? {}, { needUpdate })
}

/**
 * What the notes share with the editor's host, as page globals. The host sets `$editor` while it shows a note; the
 * services also work without one.
 */
import type { Editor } from 'hugerte'
import type { Note, Resource, Tag } from './common/records'
import type { LoadedXml } from './text/merge-edit'

/** A note as it was when the editor opened it. */
export interface NoteBackup {
  note?: Note
  resources?: Resource[]
  tags?: Tag[]
}

/** What the notes and the host keep on the editor. The maps go by note guid. */
export interface NoteEditorFields {
  /** The open note's `type`. */
  qnoteType?: number
  metaDataAudioMedia?: { recording?: boolean }
  /** True for a moment after a sync has replaced the open note. */
  remoteDataFresh?: boolean
  /** The open note's text when the editor loaded it. */
  loadedXml?: LoadedXml
  noteDataBackup?: Record<string, NoteBackup>
  /** The note that was saved last. */
  toSaveNoteGuid?: string
  /** The resources when the note was opened, after its last save, and the guids of all that were added between. */
  startNewAllResources?: Record<string, Resource[]>
  finalAllResources?: Record<string, Resource[]>
  addedResources?: Record<string, string[]>
}

export type NoteEditor = Editor & NoteEditorFields

export interface NoteGlobalData {
  /** The last note whose content a sync has replaced. */
  noteNeedFresh?: { guid: string }
  /** True for a second after leaving a note has begun. */
  noteEditorLeaveFlag: boolean
  /** The editor has a call to an app of a connected device under way, of this kind. */
  isCallingApp: boolean
  curCallingType: string
}

declare global {
  var $editor: NoteEditor | undefined
}

export const noteGlobalData: NoteGlobalData = { noteEditorLeaveFlag: false, isCallingApp: false, curCallingType: '' }

Object.assign(globalThis, { noteGlobalData })

/** One note in the host's editor: opens it, saves it whenever its content has been read and differs, and leaves it. */
import { shallowRef, watch } from 'vue'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { deepCopy } from '@/base/deep-copy'
import { answered } from '@/notes/api/client'
import { noteApi } from '@/notes/api/note-api'
import { localData } from '@/notes/cache/local-data'
import { unsavedEdits } from '@/notes/cache/unsaved-edits'
import { NoteObstacle, obstacleTo, refusesEdits, type Obstacle } from '@/notes/common/obstacles'
import type { Note } from '@/notes/common/records'
import type { NoteEditor } from '@/notes/editor-link'
import { uniqueByGuid } from '@/notes/list-helpers'
import { createBlankNote } from '@/notes/services/create-note'
import { updateCurrentNoteInfo } from '@/notes/services/edit-note'
import { isFileUploadDone } from '@/notes/services/editor-tasks'
import { isNotEmptyNote } from '@/notes/services/empty-notes'
import { saveNoteTaskBeforeLeave, sendTrackingIfNoteChange } from '@/notes/services/leave-note'
import { setCurrentNoteNeedUpdate } from '@/notes/services/note-content'
import { findNoteByGuid } from '@/notes/services/note-list'
import { readLatestNote } from '@/notes/services/open-note'
import { useNoteStore } from '@/notes/store/note-store'
import { mergeEdit } from '@/notes/text/merge-edit'
import { columnsOf, documentOf } from '@/notes/text/note-record'
import { loadNote, putNote, readAfterEdits, readNote } from '../note-document'
import { readWithUnfinishedWord } from '../shared/composition'
import { later } from '../shared/events'
import { attachmentsOf } from './attachments'
import { keepPlace } from './keep-place'
import { keepUndo } from './keep-undo'
import { holdQuitForFiles, holdQuitForTyping } from './quit-guard'

const IDLE_CHECK_MS = 250
/** Whoever leaves sooner after a notice can't have read it. */
const READING_MS = 2000

interface ShownNote {
  guid: string
  loadedXml: string
  /** What a sync has brought, with the edits since, until the editor has loaded it. */
  syncedXml?: string
}

export class NoteSession {
  /** Why the shown note takes no keys. */
  readonly obstacle = shallowRef<Obstacle>()
  private obstacleSince = 0
  private readonly store = useNoteStore()
  /** Undefined while no note is shown; nothing is saved then. */
  private shown?: ShownNote
  private savedXml = ''
  private isReading = false
  private reloadTimer?: number
  private readonly stopWatching: () => void

  constructor(private readonly editor: NoteEditor) {
    globalThis.$editor = editor
    holdQuitForFiles(editor)
    holdQuitForTyping(editor)
    readAfterEdits(editor)
    editor.on('GetContent', ({ selection, format, content }) => {
      if (!selection && format === 'html') this.save(content)
    })
    // The click that takes the focus may be the one that closes the program.
    editor.on('blur QnoteCloseConfiltTips', () => this.save())
    editor.addCommand('changePictureMode', () => this.save())
    this.stopWatching = watch([() => this.store.currentNote.needUpdate, () => obstacleTo(this.store.currentNote)], () =>
      this.followSync(),
    )
  }

  get guid() {
    return this.shown?.guid
  }

  /** Without a guid, a new note. Rejects for a note that can't be edited here, which then stays untouched. */
  async open(guid?: string) {
    const note = guid
      ? await this.fetch(guid).catch((error) => this.unsavedNote(guid, error))
      : createBlankNote({ dirty: 0 })
    if (this.editor.removed) return
    this.store.SET_ACTIVE_NOTE(note)
    Object.assign(this.editor, {
      metaSourceMap: {},
      startNewAllResources: {},
      finalAllResources: {},
      addedResources: {},
    })
    this.backUp(note)
    this.show(note)
    if (guid && localData.unsavedEdit(guid)) await this.isEditable()
  }

  /**
   * Waits for uploads and recordings, and for the last save. Resolves with false when the note stays open: the user wants
   * to close the editor, the note's row refuses the save, and the user hasn't been told yet that the text can only be
   * copied. The next `byUser` call discards the text. Other callers, such as a quit, never discard it.
   */
  async leave({ byUser = false } = {}): Promise<boolean> {
    if (!this.shown) return true
    const { guid } = this.shown
    const told = Date.now() - this.obstacleSince < READING_MS ? undefined : this.obstacle.value
    readWithUnfinishedWord(this.editor)
    sendTrackingIfNoteChange(this.store.currentNote)
    await saveNoteTaskBeforeLeave({ isNeedGetContent: true })
    if (byUser && !told && this.hasUnsavedText() && !(await this.isEditable())) return false
    if (byUser && refusesEdits(told) && told === this.obstacle.value) localData.forgetEdit(guid)
    this.shown = undefined
    this.setObstacle(undefined)
    this.editor.execCommand('stopQnoteAudio')
    this.editor.execCommand('clearQnoteAudioContext')
    return true
  }

  close() {
    this.stopWatching()
    this.shown = undefined
    if (globalThis.$editor === this.editor) globalThis.$editor = undefined
    this.editor.remove()
  }

  /** An edit that its note hasn't taken is shown whatever keeps the note from opening, so that it can be copied. */
  private unsavedNote(guid: string, reason: unknown): Note {
    const edit = localData.unsavedEdit(guid)
    if (!edit) throw reason
    return { ...findNoteByGuid(guid), ...edit }
  }

  private async fetch(guid: string): Promise<Note> {
    const note = await readLatestNote(guid)
    const obstacle = obstacleTo(note, this.store.isUnlocked(guid))
    if (obstacle) throw new NoteObstacle(obstacle)
    return note!
  }

  /** Asks the row itself, which a sync may have changed without the page's knowledge. */
  async isEditable(): Promise<boolean> {
    const { guid } = this
    // A note that couldn't be inserted yet has no row.
    if (!guid || unsavedEdits.isNew(guid)) return true
    if (isWeb) this.followSync()
    else this.setObstacle(obstacleTo(await answered(noteApi.findNote(guid)), this.store.isUnlocked(guid)))
    return !this.obstacle.value
  }

  hasUnsavedText(): boolean {
    const { guid } = this
    return Boolean(guid) && (Boolean(localData.unsavedEdit(guid!)) || readNote(this.editor) !== this.savedXml)
  }

  /** Takes in what a sync has made of the note, or stops the typing. */
  private followSync() {
    const { currentNote } = this.store
    if (!this.shown || !currentNote.guid) return
    this.setObstacle(obstacleTo(currentNote))
    if (currentNote.needUpdate && !this.obstacle.value) this.takeSyncedNote()
  }

  private setObstacle(obstacle?: Obstacle) {
    if (obstacle === this.obstacle.value) return
    if (obstacle) readWithUnfinishedWord(this.editor)
    this.editor.mode.set(obstacle ? 'readonly' : 'design')
    this.obstacle.value = obstacle
    this.obstacleSince = Date.now()
  }

  private show(note: Note, load = loadNote) {
    const xml = documentOf(note)
    this.shown = undefined
    Object.assign(this.editor, { qnoteGuid: note.guid, qnoteType: note.type })
    load(this.editor, xml)
    // What the plug-ins make of a note when they load it is no edit.
    this.savedXml = readNote(this.editor)
    this.editor.loadedXml = { stored: xml, written: this.savedXml }
    this.shown = { guid: note.guid, loadedXml: xml }
  }

  /** A note that the user empties goes to the recycle bin as it was before, with what came from other devices. */
  private backUp(note: Note) {
    const { guid, tags } = note
    const resources = deepCopy(note.resources ?? [])
    const earlier = this.editor.startNewAllResources?.[guid] ?? []
    this.editor.noteDataBackup = { [guid]: { note: deepCopy(note), resources, tags } }
    this.editor.startNewAllResources = { [guid]: uniqueByGuid([...resources, ...earlier]) }
    // What a sync has brought hasn't been dropped here, though the last save didn't know it.
    this.editor.finalAllResources = { [guid]: resources }
  }

  private takeSyncedNote() {
    const note = findNoteByGuid(this.guid)
    if (!this.shown || !note?.contentLoaded) return
    setCurrentNoteNeedUpdate(note.guid)
    if (isNotEmptyNote(note)) this.backUp(note)
    const xml = documentOf(note)
    this.shown = { guid: note.guid, loadedXml: xml, syncedXml: xml }
    this.reloadWhenIdle()
  }

  /** Loading would break off a recording, a file that is on its way, or a word in the input method. */
  private reloadWhenIdle() {
    const { editor } = this
    clearTimeout(this.reloadTimer)
    if (!this.shown?.syncedXml) return
    if (editor.composing || !isFileUploadDone()) {
      this.reloadTimer = later(editor, IDLE_CHECK_MS, () => this.reloadWhenIdle())
      return
    }
    this.save()
    const note = findNoteByGuid(this.guid)
    if (note) keepUndo(editor, () => keepPlace(editor, () => this.show(note, putNote)))
  }

  private save(content?: string) {
    if (!this.shown || this.isReading || this.editor.composing) return
    let xml: string
    this.isReading = true
    try {
      xml = readNote(this.editor, content)
    } finally {
      this.isReading = false
    }
    const { guid, loadedXml } = this.shown
    const note = xml === this.savedXml ? undefined : findNoteByGuid(guid)
    if (!note) return
    const before = this.savedXml
    this.savedXml = xml
    if (this.shown.syncedXml)
      xml = this.shown.syncedXml = mergeEdit(before, xml, this.shown.syncedXml, this.editor.loadedXml)
    const fields = { ...columnsOf(xml), updateTime: Date.now() }
    const earlier = this.editor.startNewAllResources?.[guid]
    // An undo can have named a file again that the loaded text didn't.
    const known = { knownXml: loadedXml + before, resources: note.resources, earlier }
    const attachments = attachmentsOf(xml, known, this.editor.metaSourceMap)
    // The notes tell the user of a write that fails, keep the edit and try again. But the row may never take it.
    updateCurrentNoteInfo('content', fields, attachments, guid)
      .then(() => guid === this.guid && localData.unsavedEdit(guid) && this.isEditable())
      .catch((error) => commonLog(`Saving the note failed: ${errorText(error)}`, 'error'))
  }
}

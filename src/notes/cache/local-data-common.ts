/**
 * What the note cache is in both builds. It hands out its own records, not copies: services and sync change them in
 * place, and assign whole lists.
 */
import type { GoneRecords } from '../common/cloud-sync'
import { BINNED, ERASED, LIVE, type Note, type NoteBook, type Resource } from '../common/records'
import type { NoteText, ResourceChanges, Tag } from '../common/records'
import { guidsOf, uniqueByGuid, without } from '../list-helpers'
import { formatNoteToNotePure, type NoteField } from './pure-note'

export const MAX_TAGS = 2

export type SyncStatus = Pick<Note, 'guid' | 'dirty' | 'localDataStatus'>

export interface ResourceUpdate extends ResourceChanges {
  /** Desktop: only writes, and leaves the cached resources alone. */
  pureDao?: boolean
}

export abstract class LocalDataCommon {
  noteBooks: NoteBook[] = []
  notes: Note[] = []
  tags: Tag[] = []
  resources: Resource[] = []
  /** Web build: resources that were dropped from notes since the last upload. */
  deleteResourceGuids: string[] = []
  /** The note to show after a delete. */
  nextDefaultNote?: Note

  abstract addNewNote(note: Note, skipCache?: boolean): Promise<void>
  /** Takes the named fields of the note. `before` is the text that was edited, else the cached. Never rejects. */
  abstract updateNote(note: Note, changed: NoteField[], before?: NoteText): Promise<void>
  abstract updateNotes(notes: Note[], changed: NoteField[]): Promise<void>
  /** Whether the note has its full number of tags, not counting the given one. */
  abstract checkTagsIsOverlimit(noteGuid: string, exceptTagGuid?: string): Promise<boolean>
  abstract deleteResources(guids: string[]): Promise<unknown>
  abstract getVireZuzaStatus(guids: string[]): Promise<SyncStatus[]>
  /** The note as the user left it, while the database or the cloud still has an older text. */
  abstract unsavedEdit(guid: string): Note | undefined
  /** Gives up an edit that the note doesn't take any more. */
  abstract forgetEdit(guid: string): void

  findNote(guid: string): Note | undefined {
    return this.notes.find((note) => note.guid === guid)
  }

  /** @public */
  mergeNoteBooksToLocalData(notebooks: NoteBook[]) {
    this.noteBooks = [...this.noteBooks, ...notebooks]
  }

  filterNoteBooksToLocalData(guids: string[]) {
    this.noteBooks = without(this.noteBooks, guids)
  }

  /** Removes the notebook's notes; its own record stays. */
  deleteNoteBookFromLocalData(notebookGuid: string) {
    this.removeNoteAndTagsResources(...guidsOf(this.notes.filter((note) => note.noteBookGuid === notebookGuid)))
  }

  mergeNoteListToLocalData(notes: Note[], replace = false) {
    const merged = <T extends { guid: string }>(given: T[], cached: T[]) =>
      replace ? given : uniqueByGuid([...given, ...cached])
    const tags = notes.flatMap((note) => note.tags ?? [])
    const resources = notes.flatMap((note) => note.resources ?? [])
    this.notes = merged(notes.map(formatNoteToNotePure), this.notes)
    this.tags = merged(tags, this.tags)
    this.resources = merged(resources, this.resources)
  }

  clearNotesInLocalData() {
    Object.assign(this, { notes: [], tags: [], resources: [] })
  }

  clearAllInLocalData() {
    Object.assign(this, { noteBooks: [], notes: [], tags: [], resources: [] })
  }

  removeNoteOnly(...noteGuids: string[]) {
    this.notes = without(this.notes, noteGuids)
  }

  removeNoteAndTagsResources(...noteGuids: string[]) {
    this.removeNoteOnly(...noteGuids)
    this.replaceTagsAndResources(noteGuids.map((guid) => ({ guid })))
  }

  /** The given notes' own tags and resources take the place of those cached for them. */
  replaceTagsAndResources(notes: Note[]) {
    const replaced = new Set(guidsOf(notes))
    const others = <T extends { noteGuid: string }>(records: T[]) => records.filter((r) => !replaced.has(r.noteGuid))
    this.tags = [...others(this.tags), ...notes.flatMap((note) => note.tags ?? [])]
    this.resources = [...others(this.resources), ...notes.flatMap((note) => note.resources ?? [])]
  }

  /** Drops records that a sync reports as gone. */
  dropRecords(gone: GoneRecords) {
    this.noteBooks = without(this.noteBooks, guidsOf(gone.noteBooks))
    this.notes = without(this.notes, guidsOf(gone.notes))
    this.tags = without(this.tags, guidsOf(gone.tags))
    this.resources = without(this.resources, guidsOf(gone.resources))
  }

  addTag(tag: Tag) {
    this.tags.push(tag)
  }

  async updateTag(tagGuid: string, { name }: Pick<Tag, 'name'>) {
    this.changeTag(tagGuid, { name, updateTime: Date.now() })
  }

  /** Makes the tags live again. */
  async updateTagsStatus(tags: Tag[]) {
    for (const { guid } of tags) this.changeTag(guid, { deleted: LIVE, updateTime: Date.now() })
  }

  deleteTag(tagGuid: string) {
    if (this.findTag(tagGuid)?.updateSequenceNum) this.changeTag(tagGuid, { deleted: ERASED })
    else this.tags = without(this.tags, [tagGuid])
  }

  async updateResources({ newResources = [], updateResources = [], toRemoveResources = [] }: ResourceUpdate) {
    for (const resource of this.resources) {
      if (toRemoveResources.includes(resource.guid)) Object.assign(resource, { deleted: BINNED, dirty: 1 })
    }
    this.resources = uniqueByGuid([...newResources, ...updateResources, ...this.resources])
  }

  protected findTag(guid: string): Tag | undefined {
    return this.tags.find((tag) => tag.guid === guid)
  }

  private changeTag(guid: string, change: Partial<Tag>) {
    const tag = this.findTag(guid)
    if (tag) Object.assign(tag, change, { dirty: 1 })
  }
}

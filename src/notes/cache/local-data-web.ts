/** The note cache of the web build. It holds the only copy of a change until that is uploaded. */
import type { GoneRecords } from '../common/cloud-sync'
import { BINNED, LIVE, textOf, type Note } from '../common/records'
import { byGuid, uniqueByGuid } from '../list-helpers'
import { LocalDataCommon } from './local-data-common'
import { keepLoadedXml } from './merged-text'
import { writtenFields, type NoteField } from './pure-note'

export class LocalDataWeb extends LocalDataCommon {
  async addNewNote(note: Note) {
    note.contentLoaded = true
    this.notes.push(note)
  }

  async updateNote(note: Note, changed: NoteField[]) {
    const cached = this.findNote(note.guid)
    if (!cached) return
    const isEdited = this.unsavedEdit(note.guid)
    if (!isEdited) keepLoadedXml(note.guid)
    // A text that is as it was loaded may be newer than the rest.
    cached.inCloud = { ...(cached.inCloud ?? cached), ...(!isEdited && textOf(cached)) }
    Object.assign(cached, writtenFields(note, changed), { originContent: cached.originContent ?? '' })
  }

  async updateNotes(notes: Note[], changed: NoteField[]) {
    await Promise.all(notes.map((note) => this.updateNote(note, changed)))
  }

  async checkTagsIsOverlimit() {
    return false
  }

  async deleteResources() {
    return true
  }

  async getVireZuzaStatus() {
    return []
  }

  unsavedEdit(guid: string) {
    const note = this.findNote(guid)
    return note?.dirty && note.content !== undefined && note.content !== note.originContent ? note : undefined
  }

  forgetEdit(guid: string) {
    const note = this.findNote(guid)
    if (!note?.inCloud) return
    const { contentDigest, content } = note.inCloud
    Object.assign(note, textOf(note.inCloud), { contentDigest, originContent: content })
    const dropped = this.resources.filter((each) => each.noteGuid === guid && each.dirty && each.deleted === BINNED)
    for (const resource of dropped) Object.assign(resource, { deleted: LIVE, dirty: 0 })
  }

  /** The record of a removed file stays: the user's edit may name the file, which brings it back. */
  override dropRecords({ resources, ...others }: GoneRecords) {
    super.dropRecords(others)
    const gone = byGuid(resources)
    for (const resource of this.resources.filter(({ guid }) => gone.has(guid))) {
      const updateSequenceNum = gone.get(resource.guid)!.updateSequenceNum ?? resource.updateSequenceNum
      Object.assign(resource, { deleted: BINNED, dirty: 0, updateSequenceNum })
    }
  }

  override mergeNoteListToLocalData(notes: Note[], replace = false) {
    this.sparingChanges(() => super.mergeNoteListToLocalData(notes, replace))
  }

  override clearNotesInLocalData() {
    this.sparingChanges(() => super.clearNotesInLocalData())
  }

  /** Loading a list must not wipe out what a failed upload has left waiting. */
  private sparingChanges(load: () => void) {
    const changed = <T extends { dirty?: number }>(records: T[]) => records.filter(({ dirty }) => dirty)
    const [notes, tags, resources] = [changed(this.notes), changed(this.tags), changed(this.resources)]
    load()
    this.notes = uniqueByGuid([...notes, ...this.notes])
    this.tags = uniqueByGuid([...tags, ...this.tags])
    this.resources = uniqueByGuid([...resources, ...this.resources])
  }
}

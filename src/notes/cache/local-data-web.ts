/** The note cache of the web build. It holds the only copy of a change until that is uploaded. */
import { textOf, type Note } from '../common/records'
import { uniqueByGuid } from '../list-helpers'
import { LocalDataCommon } from './local-data-common'
import { writtenFields, type NoteField } from './pure-note'

export class LocalDataWeb extends LocalDataCommon {
  async addNewNote(note: Note) {
    note.contentLoaded = true
    this.notes.push(note)
  }

  async updateNote(note: Note, only?: NoteField[]) {
    const cached = this.findNote(note.guid)
    if (!cached) return
    // A text that is as it was loaded may be newer than the rest.
    cached.inCloud = { ...(cached.inCloud ?? cached), ...(!this.unsavedEdit(note.guid) && textOf(cached)) }
    Object.assign(cached, writtenFields(note, only), { originContent: cached.originContent ?? '' })
  }

  async updateNotes(notes: Note[], only?: NoteField[]) {
    await Promise.all(notes.map((note) => this.updateNote(note, only)))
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
  }

  override mergeNoteListToLocalData(notes: Note[], replace = false) {
    this.#sparingChanges(() => super.mergeNoteListToLocalData(notes, replace))
  }

  override clearNotesInLocalData() {
    this.#sparingChanges(() => super.clearNotesInLocalData())
  }

  /** Loading a list must not wipe out what a failed upload has left waiting. */
  #sparingChanges(load: () => void) {
    const changed = <T extends { dirty?: number }>(records: T[]) => records.filter(({ dirty }) => dirty)
    const [notes, tags, resources] = [changed(this.notes), changed(this.tags), changed(this.resources)]
    load()
    this.notes = uniqueByGuid([...notes, ...this.notes])
    this.tags = uniqueByGuid([...tags, ...this.tags])
    this.resources = uniqueByGuid([...resources, ...this.resources])
  }
}

/**
 * Desktop: the user's edits on their way into the database. An edit stays here until it is stored, so one that fails is
 * written again with the next save, when the note is left, and before the program quits.
 */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { holdQuit } from '@/state/hold-quit'
import { $message } from '@/ui-kit/feedback/message'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { textOf, type Note, type NoteText } from '../common/records'
import { fieldsOf, type NoteField } from './pure-note'
import { storeEdit } from './store-edit'

class UnsavedEdits {
  /** For each note, all its changed fields that aren't stored yet. */
  readonly #notes = new Map<string, Note>()
  /** For each note with an unsaved text, the text that this started from. */
  readonly #bases = new Map<string, NoteText>()
  /** New notes that have no row yet. */
  readonly #newNotes = new Map<string, Note>()
  /** Writes of tags and resources, oldest first: a later one may undo an earlier one. */
  readonly #inTurn: (() => Promise<unknown>)[] = []
  /** For each note and field, the `moment` at which it was last stored. */
  readonly #storedAt = new Map<string, Map<NoteField, number>>()
  #moment = 0
  #writing: Promise<unknown> = Promise.resolve()
  #releaseQuit: (() => void) | undefined

  of(guid: string): Note | undefined {
    return this.#notes.get(guid)
  }

  /** Call it before reading notes: the returned function names the fields that the user has changed beyond what is read. */
  watch(): (guid: string) => NoteField[] {
    const start = this.#moment
    return (guid) => {
      const stored = [...(this.#storedAt.get(guid) ?? [])].filter(([, moment]) => moment > start)
      return [...fieldsOf(this.of(guid) ?? {}), ...stored.map(([field]) => field)]
    }
  }

  /** Rejects when the insert fails; the note's next save then inserts it. */
  async insert(note: Note) {
    this.#newNotes.set(note.guid, note)
    try {
      await noteApi.insertNote(note)
      this.#newNotes.delete(note.guid)
    } catch (error) {
      void this.saveNote({ ...note, ...this.of(note.guid) })
      throw error
    }
  }

  /** An edit of the text names its `base`. */
  saveNote(fields: Note, base?: NoteText) {
    if (base && !this.#bases.has(fields.guid)) this.#bases.set(fields.guid, textOf(base))
    this.#notes.set(fields.guid, { ...this.of(fields.guid), ...fields })
    return this.write()
  }

  /** Rejects when the write fails. It is sent at once, or a later edit could overtake it and be overwritten. */
  async saveNotes(records: Note[]) {
    const { waiting = [], free = [] } = Object.groupBy(records, ({ guid }) => (this.of(guid) ? 'waiting' : 'free'))
    await Promise.all([noteApi.updateNotes(free), ...waiting.map((record) => this.saveNote(record))])
    for (const record of free) this.#markStored(record)
  }

  saveInTurn(write: () => Promise<unknown>) {
    this.#inTurn.push(write)
    return this.write()
  }

  /**
   * For a write that changes notes by another way, such as a delete: it goes after the saves under way, and a save that
   * is still to be repeated won't undo it.
   */
  async overtake<T>(guids: string[], change: Partial<Note>, write: () => Promise<T>): Promise<T> {
    await this.#writing
    const result = await write()
    for (const guid of guids) {
      if (this.of(guid)) void this.saveNote({ ...change, guid })
      this.#markStored({ ...change, guid })
    }
    return result
  }

  /** Writes all that waits. Never rejects: the user is warned instead. */
  async write(): Promise<void> {
    if (this.#isEmpty()) return
    this.#releaseQuit ??= holdQuit('save notes', () => this.write())
    await (this.#writing = this.#writing.then(() => this.#writeAll()))
  }

  #isEmpty = () => this.#notes.size === 0 && this.#inTurn.length === 0

  #markStored(record: Note) {
    const moments = this.#storedAt.get(record.guid) ?? new Map<NoteField, number>()
    for (const field of fieldsOf(record)) moments.set(field, ++this.#moment)
    this.#storedAt.set(record.guid, moments)
  }

  async #writeAll() {
    const writes = [this.#writeInTurn(), ...[...this.#notes.keys()].map((guid) => this.#writeNote(guid))]
    const failures = (await Promise.allSettled(writes)).filter((result) => result.status === 'rejected')
    for (const { reason } of failures) commonLog(`updateNote note error: ${errorText(reason)}`, 'error')
    if (failures.length) $message.warning('操作失败')
    if (!this.#isEmpty()) return
    this.#releaseQuit?.()
    this.#releaseQuit = undefined
  }

  async #writeInTurn() {
    for (let next = this.#inTurn[0]; next; next = this.#inTurn[0]) {
      await next()
      this.#inTurn.shift()
    }
  }

  async #writeNote(guid: string) {
    const stored = await answered(noteApi.findNote(guid))
    const fields = this.of(guid)!
    const base = this.#bases.get(guid)
    const newNote = stored.guid ? undefined : this.#newNotes.get(guid)
    commonLog(`[笔记] 修改笔记 guid: ${guid};长度: ${fields.content?.length}`)
    if (newNote) await noteApi.insertNote({ ...newNote, ...fields })
    else if (base && stored.guid) await storeEdit(fields, base, stored)
    else await noteApi.pcUpdateNote(fields)
    this.#newNotes.delete(guid)
    this.#markStored(fields)
    if (this.of(guid) === fields) {
      this.#notes.delete(guid)
      this.#bases.delete(guid)
    } else if (base) {
      // An edit that came meanwhile has its own turn ahead, and goes on from this one.
      this.#bases.set(guid, textOf(fields))
    }
  }
}

export const unsavedEdits = new UnsavedEdits()

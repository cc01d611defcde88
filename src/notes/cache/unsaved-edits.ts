/**
 * Desktop: the user's edits on their way into the database. An edit stays here until it is stored, so one that fails is
 * written again every few seconds, with the next save, when the note is left, and before the program quits.
 */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { t } from '@/base/texts'
import { holdQuit } from '@/state/hold-quit'
import { $message } from '@/ui-kit/feedback/message'
import { noteApi } from '../api/note-api'
import { NoteObstacle } from '../common/obstacles'
import { TEXT_FIELDS, type Note, type NoteText } from '../common/records'
import { storeEdit } from './store-edit'

/** A full disk may have room again soon. */
const RETRY_MS = 5000

interface UnsavedNote {
  /** All changed fields that aren't stored yet. */
  fields: Note
  /** The changed fields of the text as they were before. */
  base?: NoteText
  /** It has no row yet. */
  isNew?: boolean
  /** The user has been told that the row doesn't take it. */
  isRefused?: boolean
}

class UnsavedEdits {
  private readonly notes = new Map<string, UnsavedNote>()
  /** Writes of tags and resources, oldest first: a later one may undo an earlier one. */
  private readonly inTurn = new Set<{ guids: string[]; write: () => Promise<unknown> }>()
  private attempt: Promise<void> = Promise.resolve()
  private nextAttempt: Promise<void> | undefined
  private retry: ReturnType<typeof setTimeout> | undefined
  /** False while the same writes are only tried again. */
  private isNews = false
  private releaseQuit: (() => void) | undefined

  of(guid: string): Note | undefined {
    return this.notes.get(guid)?.fields
  }

  isNew(guid: string): boolean {
    return Boolean(this.notes.get(guid)?.isNew)
  }

  /** `before` is the note's text before this change. */
  saveNote(fields: Note, { before = {}, isNew }: { before?: NoteText; isNew?: boolean } = {}) {
    const earlier = this.notes.get(fields.guid)
    this.notes.set(fields.guid, {
      fields: { ...earlier?.fields, ...fields },
      base: { ...changedText(fields, before), ...earlier?.base },
      isNew: earlier?.isNew ?? isNew,
      isRefused: earlier?.isRefused,
    })
    return this.write()
  }

  /** `guids` are the records that are written. */
  saveInTurn(guids: string[], write: () => Promise<unknown>) {
    this.inTurn.add({ guids, write })
    return this.write()
  }

  /** Once the user has been shown what can't be saved any more. */
  forget(guid: string) {
    this.notes.delete(guid)
    this.letQuit()
  }

  /**
   * Writes all that waits. Never rejects: the user is warned instead. Another program may lock the database for minutes,
   * and each attempt waits for one of them: so only one stands behind the attempt under way, and takes all that comes.
   */
  write(): Promise<void> {
    this.isNews = true
    return this.writeSoon()
  }

  private writeSoon(): Promise<void> {
    if (this.isEmpty()) return Promise.resolve()
    this.releaseQuit ??= holdQuit('save notes', () => this.writeBeforeQuit())
    this.nextAttempt ??= this.attempt.then(() => {
      this.nextAttempt = undefined
      return (this.attempt = this.writeAll())
    })
    return this.nextAttempt
  }

  /** Opens the note before the user is asked about it. */
  private async writeBeforeQuit() {
    await this.write()
    const refused = [...this.notes].filter(([, { isRefused }]) => isRefused).map(([guid]) => guid)
    if (!refused.length) return
    // Each quit shows the next one.
    const next = refused[(refused.indexOf(globalThis.$editor?.qnoteGuid ?? '') + 1) % refused.length]!
    eventBus.emit('go-to-route', `/note/editor?guid=${encodeURIComponent(next)}`)
  }

  private isEmpty = () => this.notes.size === 0 && this.inTurn.size === 0

  private letQuit() {
    if (!this.isEmpty()) return
    this.releaseQuit?.()
    this.releaseQuit = undefined
  }

  private async writeAll() {
    const wasNews = this.isNews
    this.isNews = false
    clearTimeout(this.retry)
    const writes = [...[...this.notes.values()].map((note) => this.writeNote(note)), ...this.writeInTurn()]
    const failures = (await Promise.allSettled(writes)).filter((result) => result.status === 'rejected')
    if (failures.length) this.retry = setTimeout(() => void this.writeSoon(), RETRY_MS)
    const news = failures.filter(({ reason }) => wasNews || reason instanceof NoteObstacle)
    for (const { reason } of news) commonLog(`updateNote note error: ${errorText(reason)}`, 'error')
    if (news.length) $message.warning(t('home.note-not-saved'))
    this.letQuit()
  }

  /** Each waits for the earlier writes of the same records, and fails with them. */
  private writeInTurn() {
    const last = new Map<string, Promise<unknown>>()
    return [...this.inTurn].map((unsaved) => {
      const earlier = unsaved.guids.map((guid) => last.get(guid))
      const writing = Promise.all(earlier)
        .then(unsaved.write)
        .then(() => this.inTurn.delete(unsaved))
      for (const guid of unsaved.guids) last.set(guid, writing)
      return writing
    })
  }

  private async writeNote(unsaved: UnsavedNote) {
    const { fields, base, isNew } = unsaved
    const { guid, content } = fields
    commonLog(`[笔记] 修改笔记 guid: ${guid};长度: ${content?.length}`)
    try {
      await (isNew ? noteApi.insertNote(fields) : storeEdit(fields, base))
    } catch (error) {
      const kept = this.notes.get(guid)
      if (!(error instanceof NoteObstacle) || !kept) throw error
      // Only a text is worth keeping until its row takes it, or the user has seen that it never will.
      if (kept.fields.content === undefined) this.notes.delete(guid)
      if (kept.isRefused) return
      kept.isRefused = true
      throw error
    }
    const later = this.notes.get(guid)
    if (later === unsaved) this.notes.delete(guid)
    // An edit that came meanwhile has its own turn ahead, and goes on from this one.
    else if (later) this.notes.set(guid, { fields: later.fields, base: { ...later.base, ...changedText(fields) } })
  }
}

/** The fields of the text that a change has, as they are in the given text. */
function changedText(change: Note, text: NoteText = change): NoteText {
  const fields = TEXT_FIELDS.filter((field) => change[field] !== undefined)
  return Object.fromEntries(fields.map((field) => [field, text[field]]))
}

export const unsavedEdits = new UnsavedEdits()

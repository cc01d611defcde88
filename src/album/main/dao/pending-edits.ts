/**
 * A move, copy or split writes its rows first; the page then asks for the files in a second call. This remembers where each
 * such item's file lies until then, and how the rows were, so that a file that fails leaves no row pointing at nothing. It is
 * kept on the disk too: a program that ends in between finds it at its next start.
 */
import { resolve } from 'node:path'
import { errorText } from '@/base/common/error-text'
import type { RowValues } from '@/data/main/sqlite-database'
import { withoutScheme } from '@/platform/common/local-address'
import { openRunJournal } from '@/platform/main/run-journal'
import type { EditedRow } from '../../common/requests'
import type { AlbumDatabase } from './album-database'
import { log } from './log'

interface FormerRow {
  _id: number
  /** What the edit has overwritten. Absent when it has made the row. */
  columns?: RowValues
}

/** Where an item's files lie. */
type ItemFiles = Pick<EditedRow, 'oldFilePath' | 'old_thumb_data'>

/** All that was done to one item since its file last lay where its row said. */
export interface PendingEdit extends ItemFiles {
  _id: number
  /** The item that a new one is made from: its file is copied from wherever it lies by then. An import has none. */
  sourceId?: number
  /** The latest change comes first. */
  former: FormerRow[]
}

const JOURNAL = 'album-edits'
const UNTOLD_JOURNAL = 'album-changes'

/** Whether the last run has left any. */
export const areEditsPending = () => [JOURNAL, UNTOLD_JOURNAL].some((name) => openRunJournal(name).left.length > 0)

/** While files arrive, the journal on the disk may be this old. A start looks for the files themselves. */
const JOURNAL_AGE_MS = 1000

/** A new item's file is copied; every other one's leaves its place. */
export const isNew = ({ _id, former }: PendingEdit) => former.some((row) => row._id === _id && !row.columns)

/** Most drives ignore the case of names. */
const placeOf = (path = '') => resolve(withoutScheme(path)).toLowerCase()

export class PendingEdits {
  private readonly database: AlbumDatabase
  private readonly journal = openRunJournal<PendingEdit>(JOURNAL)
  private readonly edits = new Map<number, PendingEdit>()
  /** The places that files have yet to leave, each with its item. */
  private readonly leaving = new Map<string, number>()
  private readonly undone = new Set<number>()
  private readonly untoldJournal = openRunJournal<number>(UNTOLD_JOURNAL)
  /** The rows of finished edits, until the page tells the sync service of them. */
  private readonly untoldIds = new Set(this.untoldJournal.left)
  private added: PendingEdit[] = []
  private savedAt = 0

  constructor(database: AlbumDatabase) {
    this.database = database
    for (const edit of this.journal.left) this.merge(edit)
  }

  /**
   * Stores all rows of an edit or none. One edit runs at a time: two at once would find the same name or group id free.
   * What undoes it is on the disk before its rows are.
   */
  async record<T>(edit: () => Promise<T>): Promise<T> {
    let added: PendingEdit[] = []
    try {
      return await this.database.transaction(async () => {
        this.added = added = []
        const result = await edit()
        for (const one of added) this.merge(one)
        if (added.length) this.save()
        return result
      })
    } catch (error) {
      for (const one of added) this.remove(one)
      throw error
    }
  }

  /** Should the file of the edited row fail, the former row comes back. */
  add({ _id, oldFilePath, old_thumb_data }: EditedRow, former: FormerRow, sourceId?: number) {
    this.added.push({ _id, oldFilePath, old_thumb_data, sourceId, former: [former] })
  }

  /** An item that is edited again before its file was moved still has it at its first place. */
  private merge(added: PendingEdit) {
    const earlier = this.edits.get(added._id)
    this.set({ ...added, ...earlier, former: [...added.former, ...(earlier?.former ?? [])] })
    this.undone.delete(added._id)
  }

  private set(edit: PendingEdit) {
    this.delete(edit._id)
    this.edits.set(edit._id, edit)
    if (!isNew(edit)) this.leaving.set(placeOf(edit.oldFilePath), edit._id)
  }

  private delete(id: number) {
    const place = placeOf(this.edits.get(id)?.oldFilePath)
    if (this.leaving.get(place) === id) this.leaving.delete(place)
    this.edits.delete(id)
  }

  /** Keeps what the item went through since. `now` tells what has changed for that. */
  private remove({ _id, former }: PendingEdit, now: Partial<PendingEdit> = {}) {
    const edit = this.edits.get(_id)
    const later = edit?.former.filter((row) => !former.includes(row)) ?? []
    if (edit && later.length) this.set({ ...edit, ...now, former: later })
    else this.delete(_id)
  }

  /** Later edits of the item replace this object and leave it as it is. */
  get(id: number): PendingEdit | undefined {
    return this.edits.get(id)
  }

  all(): PendingEdit[] {
    return [...this.edits.values()]
  }

  /** Whether another item's file has yet to leave this place. */
  isTaken(path: string, id: number): boolean {
    return (this.leaving.get(placeOf(path)) ?? id) !== id
  }

  /** Nothing waits for the item's file any more, since an earlier call has failed to bring it. */
  wasUndone(id: number): boolean {
    return this.undone.has(id)
  }

  /** The item's file and thumbnail have arrived. */
  confirm(edit: PendingEdit, files?: ItemFiles) {
    for (const { _id } of edit.former) this.untoldIds.add(_id)
    this.remove(edit, { ...files, sourceId: undefined })
    if (Date.now() - this.savedAt > JOURNAL_AGE_MS) this.save()
  }

  /**
   * Resolves with the ids of the rows that are as they were before the edit. Where the database refuses that, as on a full
   * disk, they will be at the next start. An item that was edited again meanwhile is left to that edit's own file call.
   */
  async undo(edit: PendingEdit): Promise<number[]> {
    const ids = edit.former.map(({ _id }) => _id)
    try {
      return await this.database.transaction(async () => {
        if (this.get(edit._id) !== edit) return []
        await this.restore(edit.former)
        this.delete(edit._id)
        this.undone.add(edit._id)
        return ids
      })
    } catch (error) {
      log(`undo error. id: [${edit._id}], error: [${errorText(error)}]`, 'error')
      if (!this.get(edit._id)) this.set(edit)
      return ids
    }
  }

  private async restore(rows: FormerRow[]) {
    for (const { _id, columns } of rows) {
      if (columns) await this.database.updateItem(_id, columns)
      else await this.database.delete('AlbumFront', _id, '_id')
    }
  }

  untold(): number[] {
    return [...this.untoldIds]
  }

  /** The sync service has been told of these rows. */
  confirmTold(ids: readonly (number | string)[] = []) {
    const before = this.untoldIds.size
    for (const id of ids) this.untoldIds.delete(Number(id))
    if (this.untoldIds.size < before) this.save()
  }

  save() {
    // First, so that a kill in between can't lose an edit out of both journals.
    this.untoldJournal.write(this.untold())
    this.journal.write(this.all())
    this.savedAt = Date.now()
  }
}

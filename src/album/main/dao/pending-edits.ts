/**
 * A move, copy or split writes its rows first; the page then asks for the files in a second call. This remembers how the
 * rows were before, so that a file that fails leaves no row pointing at nothing. It is kept on the disk too: a program that
 * ends in between finds it at its next start.
 */
import { errorText } from '@/base/common/error-text'
import type { RowValues } from '@/data/main/sqlite-database'
import { openRunNote } from '@/platform/main/run-note'
import type { EditedRow } from '../../common/requests'
import type { AlbumRow } from '../../common/rows'
import type { AlbumDatabase } from './album-database'
import { log } from './log'

interface FormerRow {
  _id: number
  /** What the edit has overwritten. Absent when it has made the row. */
  columns?: RowValues
}

type EditedItem = Pick<AlbumRow, '_id' | 'original_data'>

export interface PendingEdit extends EditedItem {
  /** The file that the edited row waits for. */
  oldFilePath: string
  /** The latest change comes first. */
  former: FormerRow[]
}

const NOTE = 'album-edits'
const UNTOLD_NOTE = 'album-changes'

/** Whether the last run has left any. */
export const areEditsPending = () => [NOTE, UNTOLD_NOTE].some((name) => openRunNote(name).left.length > 0)

/** While files arrive, the note on the disk may be this old. A start looks for the files themselves. */
const NOTE_AGE_MS = 1000

const keyOf = ({ _id, original_data }: EditedItem) => `${_id} ${original_data}`

export class PendingEdits {
  readonly #database: AlbumDatabase
  readonly #note = openRunNote<PendingEdit>(NOTE)
  readonly #edits = new Map(this.#note.left.map((edit) => [keyOf(edit), edit]))
  readonly #undone = new Set<string>()
  readonly #untoldNote = openRunNote<number>(UNTOLD_NOTE)
  /** The rows of finished edits, until the page tells the sync service of them. */
  readonly #untold = new Set(this.#untoldNote.left)
  #added: PendingEdit[] = []
  #savedAt = 0

  constructor(database: AlbumDatabase) {
    this.#database = database
  }

  /**
   * Stores all rows of an edit or none. One edit runs at a time: two at once would find the same name or group id free.
   * What undoes it is on the disk before its rows are.
   */
  record<T>(edit: () => Promise<T>): Promise<T> {
    return this.#database.transaction(async () => {
      this.#added = []
      const result = await edit()
      for (const added of this.#added) {
        const key = keyOf(added)
        const former = [...added.former, ...(this.#edits.get(key)?.former ?? [])]
        // Deleted first, so that the latest edit is the last of the map.
        this.#edits.delete(key)
        this.#edits.set(key, { ...added, former })
        this.#undone.delete(key)
      }
      if (this.#added.length) this.save()
      return result
    })
  }

  /** Should the file of the edited row fail, the former row comes back. */
  add({ _id, original_data, oldFilePath = '' }: EditedRow, former: FormerRow) {
    this.#added.push({ _id, original_data, oldFilePath, former: [former] })
  }

  latestFirst(): PendingEdit[] {
    return [...this.#edits.values()].toReversed()
  }

  has(row: EditedItem): boolean {
    return this.#edits.has(keyOf(row))
  }

  /** A repeated call must not move the file of such a row: the database names the old place again. */
  wasUndone(row: EditedItem): boolean {
    return this.#undone.has(keyOf(row))
  }

  /** For an edit that was never stored. */
  drop(row: EditedItem) {
    this.#edits.delete(keyOf(row))
  }

  /** The file has arrived. */
  confirm(row: EditedItem) {
    for (const { _id } of this.#edits.get(keyOf(row))?.former ?? []) this.#untold.add(_id)
    this.drop(row)
    if (Date.now() - this.#savedAt > NOTE_AGE_MS) this.save()
  }

  /**
   * Resolves with the ids of the rows that are as they were before the edit. Where the database refuses that, as on a full
   * disk, they will be at the next start.
   */
  async undo(row: EditedItem): Promise<number[]> {
    const key = keyOf(row)
    const former = this.#edits.get(key)?.former ?? []
    try {
      if (former.length) await this.#database.transaction(() => this.#restore(former))
      if (this.#edits.delete(key)) this.#undone.add(key)
    } catch (error) {
      log(`undo error. id: [${row._id}], error: [${errorText(error)}]`, 'error')
    }
    return former.map(({ _id }) => _id)
  }

  async #restore(rows: FormerRow[]) {
    for (const { _id, columns } of rows) {
      if (columns) await this.#database.updateItem(_id, columns)
      else await this.#database.delete('AlbumFront', _id, '_id')
    }
  }

  untold(): number[] {
    return [...this.#untold]
  }

  /** The sync service has been told of these rows. */
  confirmTold(ids: readonly (number | string)[] = []) {
    const isNews = ids.map((id) => this.#untold.delete(Number(id))).includes(true)
    if (isNews) this.save()
  }

  save() {
    // First, so that a kill in between can't lose an edit out of both notes.
    this.#untoldNote.write(this.untold())
    this.#note.write([...this.#edits.values()])
    this.#savedAt = Date.now()
  }
}

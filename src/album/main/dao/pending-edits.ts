/**
 * A move, copy or split writes its rows first; the page then asks for the files in a second call. This remembers how to
 * undo each row in between, so that a file that fails leaves no row pointing at nothing.
 */
import type { AlbumRow } from '../../common/rows'

/** Resolves with the id of the row that it has put back or deleted. */
type Undo = () => Promise<number>

const keyOf = ({ _id, original_data }: AlbumRow) => `${_id} ${original_data}`

export class PendingEdits {
  readonly #steps = new Map<string, Undo[]>()
  readonly #undone = new Set<string>()

  /** `row` is the edited row, which now waits for its file. */
  add(row: AlbumRow, undo: Undo) {
    const key = keyOf(row)
    this.#undone.delete(key)
    this.#steps.set(key, [...(this.#steps.get(key) ?? []), undo])
  }

  has(row: AlbumRow): boolean {
    return this.#steps.has(keyOf(row))
  }

  /** A repeated call must not move the file of such a row: the database names the old place again. */
  wasUndone(row: AlbumRow): boolean {
    return this.#undone.has(keyOf(row))
  }

  /** The file has arrived. */
  confirm(row: AlbumRow) {
    this.#steps.delete(keyOf(row))
  }

  /** Resolves with the ids of the rows that are as they were before the edit. */
  async undo(row: AlbumRow): Promise<number[]> {
    const key = keyOf(row)
    const steps = this.#steps.get(key)
    if (!steps) return []
    const ids: number[] = []
    for (const step of steps.toReversed()) ids.push(await step())
    this.#steps.delete(key)
    this.#undone.add(key)
    return ids
  }
}

/** Spreads pasted content over the cells of a table block. */
import type { Editor } from 'hugerte'
import { setCaret } from '../shared/caret'
import { findAll } from '../shared/dom'
import { showMessage } from '../shared/events'
import { WORD_LIMIT_TEXT, wordsLeft } from '../shared/limits'
import { countWords, truncateWords } from '../shared/words'

export const CELL = '.tc-table__cell'
const CELL_SELECT = '.tc-table__cell--selected'
const CELL_INPUT = '.tc-table__inp'
/** A paste makes a table grow up to this size. */
const MAX_ROWS = 20
const MAX_COLUMNS = 6

export class TablePasteHelper {
  constructor(private readonly editor: Editor) {}

  private firstSelectedCell() {
    return this.editor.getBody().querySelector<HTMLElement>(CELL_SELECT)
  }

  findSelectedTable() {
    return this.firstSelectedCell()?.closest('table') ?? null
  }

  /** Writes from the cell on, and leaves the caret in the last cell that was written. */
  fillData(content: HTMLElement, cell = this.firstSelectedCell()!) {
    if (countWords(content.textContent) > wordsLeft(this.editor))
      return showMessage(this.editor, 'warning', WORD_LIMIT_TEXT)
    const source = content.querySelector('table, qnote-table')
    if (!source && this.firstSelectedCell()) this.fillFirstCell(content.textContent)
    const input = (source ? this.spread(source, cell) : cell).querySelector(CELL_INPUT)
    if (input) setCaret(this.editor, input, Math.min(1, input.childNodes.length))
  }

  fillFirstCell(text: string) {
    const input = this.firstSelectedCell()?.querySelector<HTMLElement>(CELL_INPUT)
    if (input) input.textContent = truncateWords(text, Number(input.dataset.qnoteWordlimit) || Infinity)
  }

  /** Answers the last cell that was written. */
  private spread(source: Element, anchor: HTMLElement): Element {
    const table = anchor.closest('table')!
    const top = (anchor.parentElement as HTMLTableRowElement).rowIndex
    const left = (anchor as HTMLTableCellElement).cellIndex
    const texts = findAll(source, 'tr, table-tr')
      .slice(0, Math.max(MAX_ROWS - top, 0))
      .map((row) => [...row.children].slice(0, Math.max(MAX_COLUMNS - left, 0)).map((cell) => cell.textContent.trim()))
    growTable(table, top + texts.length, left + Math.max(0, ...texts.map((row) => row.length)))

    let last: Element = anchor
    texts.forEach((cells, row) =>
      cells.forEach((text, column) => {
        last = table.rows[top + row]!.cells[left + column]!
        last.querySelector(CELL_INPUT)!.textContent = text
      }),
    )
    return last
  }
}

/** New cells are empty copies of the first one. */
function growTable(table: HTMLTableElement, rows: number, columns: number) {
  const firstRow = table.rows[0]!
  const blank = firstRow.cells[0]!.cloneNode(true) as HTMLElement
  blank.className = CELL.slice(1)
  blank.querySelector(CELL_INPUT)!.replaceChildren()
  const width = Math.max(columns, firstRow.cells.length)
  while (table.rows.length < rows) firstRow.parentNode!.append(firstRow.cloneNode())
  for (const row of table.rows) while (row.cells.length < width) row.append(blank.cloneNode(true))
}

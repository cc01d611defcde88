/** Spreads pasted content over the cells of a table block. */
import type { Editor } from 'hugerte'
import { CELL_INPUT, CELL_SELECT, WRAP } from '../qnotetable/class-names'
import { MAX_COLUMNS, MAX_ROWS, TableModel } from '../qnotetable/table-model'
import { setCaret } from '../shared/caret'
import { findAll } from '../shared/dom'
import { showMessage } from '../shared/events'
import { WORD_LIMIT_TEXT, wordsLeft } from '../shared/limits'
import { countWords, truncateWords } from '../shared/words'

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
    const table = new TableModel(anchor.closest<HTMLElement>(WRAP)!)
    const { row: top, col: left } = table.getCoords(anchor)
    const texts = findAll(source, 'tr, table-tr')
      .slice(0, Math.max(MAX_ROWS - top, 0))
      .map((row) => [...row.children].slice(0, Math.max(MAX_COLUMNS - left, 0)).map((cell) => cell.textContent.trim()))
    const columns = left + Math.max(0, ...texts.map((row) => row.length))
    while (table.colsAndRows.rows < top + texts.length) table.addRow()
    while (table.colsAndRows.cols < columns) table.addColumn()

    let last: Element = anchor
    texts.forEach((cells, row) =>
      cells.forEach((text, column) => {
        last = table.findElement(top + row, left + column)!
        last.querySelector(CELL_INPUT)!.textContent = text
      }),
    )
    return last
  }
}

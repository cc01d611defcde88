/** Spreads pasted content over the cells of a table block. Of what doesn't fit, the user is told. */
import type { Editor } from 'hugerte'
import { getTableData } from '../qnotebase/converter/table-data'
import { singleLineText } from '../qnotebase/converter/tags'
import { CELL_INPUT, CELL_SELECT, WRAP } from '../qnotetable/class-names'
import { MAX_COLUMNS, MAX_ROWS, TableModel } from '../qnotetable/table-model'
import { setCaret } from '../shared/caret'
import { getAttr } from '../shared/dom'
import { showMessage } from '../shared/events'
import { keepBlanks } from '../shared/plain-text'
import { WEIGHT_LIMIT_TEXT, WORD_LIMIT_TEXT, wordsLeft } from '../shared/limits'
import { countWords, truncateWords } from '../shared/words'

/**
 * Keeps only the editor. The selected cell is looked up afresh in each method, so no call relies
 * on an earlier one.
 */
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
    // Without a cell argument there must be a selected cell, and the cell must lie inside a
    // wrapper, or this fails.
    const table = new TableModel(cell.closest<HTMLElement>(WRAP)!)
    const { row: top, col: left } = table.getCoords(cell)
    const texts = textsOf(content)
    // Rows and columns beyond the table's maximum are cut off. The lower bound of 0 matters
    // because slice would count a negative end from the back.
    const fitting = texts
      .slice(0, Math.max(MAX_ROWS - top, 0))
      .map((row) => row.slice(0, Math.max(MAX_COLUMNS - left, 0)))
    // Places become absolute: the text at row 1, column 2 of the content, pasted from row 3,
    // column 1, goes to row 4, column 3.
    const cells = fitting.flatMap((row, y) => row.map((text, x) => ({ text, row: top + y, column: left + x })))

    // Text about to be overwritten gives its words back: with 10 left and 5 replaced, 15 may come
    // in. Cells that don't exist yet add nothing.
    const replaced = cells.map(({ row, column }) => table.findElement(row, column)?.textContent).join('')
    const words = countWords(cells.map(({ text }) => text).join(''))
    // Too many words refuse the whole paste, before the table has grown or a cell has changed.
    if (words > wordsLeft(this.editor) + countWords(replaced))
      return showMessage(this.editor, 'warning', WORD_LIMIT_TEXT)
    // Only words that were cut off are worth a warning, empty cells aren't. The part that fits is
    // still written.
    if (countWords(texts.flat().join('')) > words) showMessage(this.editor, 'warning', WEIGHT_LIMIT_TEXT)

    let last = cell
    for (const { text, row, column } of cells) {
      while (table.colsAndRows.rows <= row) table.addRow()
      while (table.colsAndRows.cols <= column) table.addColumn()
      last = table.findElement(row, column)!
      this.write(last, text)
    }
    const input = last.querySelector(CELL_INPUT)
    if (input) setCaret(this.editor, input, Math.min(1, input.childNodes.length))
  }

  fillFirstCell(text: string) {
    const cell = this.firstSelectedCell()
    if (cell) this.write(cell, keepBlanks(text))
  }

  private write(cell: HTMLElement, text: string) {
    const input = cell.querySelector<HTMLElement>(CELL_INPUT)
    if (!input) return
    // A limit that is missing, zero or no number means no limit.
    const limit = Number(input.dataset.qnoteWordlimit) || Infinity
    input.textContent = truncateWords(text, limit)
    if (countWords(text) > limit)
      showMessage(this.editor, 'info', getAttr(cell.closest('table'), 'data-qnote-wordlimitmsg'))
  }
}

/** A table alone gives a text for each cell; any other content is one text. */
function textsOf(content: HTMLElement): string[][] {
  const table = content.querySelector('table, qnote-table')
  const rows = table ? getTableData(table) : []
  // Text beside the table makes the whole one text: 10 words in the cells against 12 in the
  // content isn't a table.
  const isTable = table && countWords(rows.flat().join('')) >= countWords(content.textContent)
  return isTable ? rows : [[singleLineText(content)]]
}

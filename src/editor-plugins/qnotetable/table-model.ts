/** Builds and edits a live table. It keeps no state of its own, so any number of models may wrap one table. */
import { findAll } from '../shared/dom'
import { createIdSource } from '../shared/ids'
import { CELL_INPUT, CELL_SELECT, tableClassNames as classes } from './class-names'
import { buildElement, tableSize, type TableSize } from './table-dom-helpers'

/** Adding and pasting make a table grow up to this size. */
export const MAX_ROWS = 20
export const MAX_COLUMNS = 6
const CELL_WORD_LIMIT = 200

export interface Coords {
  row: number
  col: number
}

const newId = createIdSource()

export class TableModel {
  readonly htmlElement: HTMLElement
  readonly body: HTMLTableElement

  /** Without a wrapper, a new table that has no rows. */
  constructor(wrapper = TableModel.createTableWrapper()) {
    this.htmlElement = wrapper
    this.body = wrapper.querySelector('table')!
  }

  static createTableWrapper(): HTMLElement {
    const table = buildElement('table', [classes.table], {
      'data-mce-resize': false,
      'data-qnote-wordlimitmsg': '已达单元格最大字数',
    })
    return buildElement('div', [classes.wrapper], { id: newId('qnote-'), 'data-forbidden-tool': 'All' }, [table])
  }

  static createContenteditableArea(): HTMLElement {
    return buildElement('div', [classes.input], {
      contenteditable: true,
      'data-qnote-wordlimit': CELL_WORD_LIMIT,
      'data-forbidden-tool': 'All',
      'data-qnote-preventdelete': true,
    })
  }

  get colsAndRows(): TableSize {
    return tableSize(this.htmlElement)
  }

  /** The markup of every cell, row by row. */
  get content(): string[][] {
    return [...this.body.rows].map((row) => findAll(row, CELL_INPUT).map((input) => input.innerHTML))
  }

  /** An index of -1 means the end, here and in the three below. */
  addRow(index = -1): HTMLTableRowElement {
    // Read first: a row that is added at the top would be asked for its own length.
    const { cols } = this.colsAndRows
    const row = this.body.insertRow(index)
    this.fillRow(row, cols)
    return row
  }

  deleteRow(index = -1) {
    this.body.deleteRow(index)
  }

  addColumn(index = -1) {
    for (const row of this.body.rows) this.fillCell(row.insertCell(index))
  }

  deleteColumn(index = -1) {
    for (const row of this.body.rows) row.deleteCell(index)
  }

  fillData(row = 0, col = 0, html = '') {
    const input = this.findElement(row, col)?.querySelector(CELL_INPUT)
    if (input) input.innerHTML = html
  }

  /** A long row widens the whole table; a short one leaves its last cells as they are. */
  fillTable({ content = [] }: { content?: string[][] }, { rows }: TableSize) {
    content.slice(0, rows).forEach((cells, row) =>
      cells.forEach((html, col) => {
        if (!this.findElement(row, col)) this.addColumn()
        this.fillData(row, col, html)
      }),
    )
  }

  getCoords(cell: HTMLElement): Coords {
    return { row: (cell.parentElement as HTMLTableRowElement).rowIndex, col: (cell as HTMLTableCellElement).cellIndex }
  }

  findElement(row: number, col: number): HTMLElement | undefined {
    return this.body.rows[row]?.cells[col]
  }

  /** Selects the rectangle that the two cells span, in either order. */
  setSelection(a: HTMLElement, b: HTMLElement) {
    this.clearSelection()
    const [from, to] = [this.getCoords(a), this.getCoords(b)]
    for (let row = Math.min(from.row, to.row); row <= Math.max(from.row, to.row); row++) {
      for (let col = Math.min(from.col, to.col); col <= Math.max(from.col, to.col); col++) {
        this.findElement(row, col)?.classList.add(classes.selected)
      }
    }
  }

  clearSelection() {
    for (const cell of findAll(this.body, CELL_SELECT)) cell.classList.remove(classes.selected)
  }

  hasSelection(): boolean {
    return Boolean(this.body.querySelector(CELL_SELECT))
  }

  /** A detached div with a table of only the selected cells, styled so that other programs show its grid. */
  getSelectedContent(): HTMLElement {
    const copy = this.body.cloneNode(true) as HTMLTableElement
    copy.setAttribute('style', 'border-collapse: collapse;')
    for (const cell of findAll(copy, 'td')) {
      if (cell.matches(CELL_SELECT)) cell.setAttribute('style', 'width: 158px;height: 28px;border: 1px solid #d0d0d0;')
      else cell.remove()
    }
    for (const row of findAll<HTMLTableRowElement>(copy, 'tr')) if (!row.cells.length) row.remove()
    return buildElement('div', [], {}, [copy])
  }

  clearSelectedContent() {
    for (const input of findAll(this.body, `${CELL_SELECT} > ${CELL_INPUT}`)) input.replaceChildren()
  }

  /** The top-left and the bottom-right cell of the selection. */
  getStartEndElement(): [HTMLElement, HTMLElement] | undefined {
    const cells = findAll(this.body, CELL_SELECT)
    return cells[0] && [cells[0], cells.at(-1)!]
  }

  getStartEndCoords(): [Coords, Coords] | undefined {
    const cells = this.getStartEndElement()
    return cells && [this.getCoords(cells[0]), this.getCoords(cells[1])]
  }

  private fillRow(row: HTMLTableRowElement, cols: number) {
    while (row.cells.length < cols) this.fillCell(row.insertCell())
  }

  private fillCell(cell: HTMLElement) {
    cell.className = classes.cell
    cell.contentEditable = 'false'
    cell.append(TableModel.createContenteditableArea())
  }
}

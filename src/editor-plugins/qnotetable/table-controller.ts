/** Follows the table that holds the caret: its bars, its frame and what is selected in it. One serves the editor. */
import type { Editor } from 'hugerte'
import { setCaret } from '../shared/caret'
import { mayHaveClipboardItems } from '../shared/clipboard-actions'
import { findAll } from '../shared/dom'
import { restoreBlanks } from '../shared/plain-text'
import { CELL_INPUT, WRAP } from './class-names'
import {
  HighlightFrame,
  HorizontalToolbar,
  TableSelectionType,
  VerticalToolbar,
  type LineType,
  type TableToolbar,
} from './controls'
import { isWithinNumbers, landingOf, swapIndex, type IndexRange } from './reorder'
import { TableModel } from './table-model'

const { Row, Col, Cell } = TableSelectionType

/** The current gesture: where it began, and how far it has come. */
export interface Cursor {
  type: TableSelectionType
  start: HTMLElement
  end?: HTMLElement
}

export class TableController {
  cursor?: Cursor
  /** Whether the clipboard held text when the caret entered the table. */
  hasPaste = false
  private bound?: { table: TableModel; highlightLine: HighlightFrame; bars: Record<LineType, TableToolbar> }

  constructor(private readonly editor: Editor) {}

  /** Undefined too once the table has left the document, as it does with every undo. */
  get tableInstance(): TableModel | undefined {
    return this.bound?.table.htmlElement.isConnected ? this.bound.table : undefined
  }

  /** Binds the table that the element lies in. */
  init(element: HTMLElement) {
    const wrap = element.closest<HTMLElement>(WRAP)!
    if (wrap === this.tableInstance?.htmlElement) return
    this.clear()
    const bars = { [Row]: new VerticalToolbar(wrap), [Col]: new HorizontalToolbar(wrap) }
    this.bound = { table: new TableModel(wrap), highlightLine: new HighlightFrame(wrap), bars }
    void mayHaveClipboardItems('text/').then((hasText) => (this.hasPaste = hasText))
  }

  clear() {
    this.rest()
    this.bound = undefined
  }

  /** Hides everything and ends the gesture. */
  rest() {
    this.hideToolbar()
    this.clearSelect()
    this.cursor = undefined
  }

  /** Makes the cell the current one, and shows both bars at it. */
  followCell(cell: HTMLElement) {
    this.init(cell)
    this.cursor = { type: Cell, start: cell }
    this.showToolbarAt(cell)
  }

  renderSelect(start: HTMLElement, end: HTMLElement, type: TableSelectionType) {
    this.bound?.highlightLine.renderLines(start, end, type)
    this.tableInstance?.setSelection(start, end)
    this.cursor = { type, start, end }
  }

  /** Selects the whole row or column that the bar stands for. */
  selectLine(type: LineType) {
    const { tableInstance: table, bound } = this
    if (!table || !bound) return
    const { rows, cols } = table.colsAndRows
    const index = bound.bars[type].rcIndex
    const start = type === Row ? table.findElement(index, 0) : table.findElement(0, index)
    const end = type === Row ? table.findElement(index, cols - 1) : table.findElement(rows - 1, index)
    if (!start || !end) return
    this.clearSelect()
    this.renderSelect(start, end, type)
    this.showToolbarAt(start)
    bound.bars[type].setActive()
  }

  clearSelect() {
    this.bound?.highlightLine.hide()
    this.bound?.table.clearSelection()
    for (const bar of this.bars) bar.removeActive()
  }

  /** The type of the bar whose rows or columns are selected. */
  get activeBar(): LineType | undefined {
    return ([Row, Col] as const).find((type) => this.bound?.bars[type].isActive())
  }

  /** Lets the bar's plus area span the selected cells. */
  showToolbar(type: LineType) {
    const cells = this.tableInstance?.getStartEndElement()
    if (cells) this.bound!.bars[type].show(...cells)
  }

  showToolbarAt(cell: HTMLElement) {
    if (!this.tableInstance?.body.contains(cell)) return
    const coords = this.tableInstance.getCoords(cell)
    for (const type of [Row, Col] as const) {
      const bar = this.bound!.bars[type]
      bar.rcIndex = coords[type]
      bar.show(cell, cell)
    }
  }

  hideToolbar() {
    for (const bar of this.bars) bar.hide()
  }

  /** Puts the caret at the start of the cell, if there is such a cell. */
  cellFocus(row: number, col: number) {
    const cell = this.tableInstance?.findElement(row, col)
    const input = cell?.querySelector<HTMLElement>(CELL_INPUT)
    if (!cell || !input) return
    input.focus()
    // Into the first of several lines: before it, Enter would delete that line.
    setCaret(this.editor, input.querySelector('p') ?? input)
    if (!this.tableInstance!.hasSelection()) this.followCell(cell)
  }

  /** A line for each row, with a space between its cells. */
  getSelectedText(): string {
    const rows = this.tableInstance ? findAll(this.tableInstance.getSelectedContent(), 'tr') : []
    const textsOf = (row: HTMLElement) => findAll(row, 'td').map((cell) => cell.textContent)
    return restoreBlanks(rows.map((row) => `${textsOf(row).join(' ')}\n`).join(''))
  }

  clearSelectedContent() {
    this.editor.undoManager.transact(() => this.tableInstance?.clearSelectedContent())
  }

  /** Moves the contents of the selected rows or columns before `target`, which is counted before the move. */
  swap(type: LineType, target: number) {
    const { tableInstance: table } = this
    const [start, end] = table?.getStartEndCoords() ?? []
    if (!table || !start || !end || isWithinNumbers(start[type], end[type], target)) return
    const range: IndexRange = [start[type], end[type]]
    const reorder = <T>(list: T[]) => swapIndex(list, range, target)
    this.editor.undoManager.transact(() => {
      const content = type === Row ? reorder(table.content) : table.content.map(reorder)
      table.fillTable({ content }, table.colsAndRows)
      this.setSwapStartEndCell(type, range, target)
    })
  }

  /** The selection follows the contents. */
  private setSwapStartEndCell(type: LineType, range: IndexRange, target: number) {
    const table = this.tableInstance!
    const shift = landingOf(range, target) - range[0]
    const [first, last] = table.getStartEndCoords()!.map((coords) => ({ ...coords, [type]: coords[type] + shift }))
    const firstCell = table.findElement(first!.row, first!.col)!
    this.renderSelect(firstCell, table.findElement(last!.row, last!.col)!, type)
    this.showToolbarAt(firstCell)
    this.showToolbar(type)
    this.cellFocus(first!.row, first!.col)
  }

  private get bars() {
    return Object.values(this.bound?.bars ?? {})
  }
}

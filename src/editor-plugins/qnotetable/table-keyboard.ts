/** What Delete, cut, the arrow keys and Tab mean in a table. */
import type { Editor, EditorEvent } from 'hugerte'
import { selectNodes } from '../shared/caret'
import { closest, isText } from '../shared/dom'
import { later, sendTask } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { CELL, CELL_INPUT } from './class-names'
import { TableSelectionType } from './controls'
import type { TableController } from './table-controller'
import type { Coords, TableModel } from './table-model'
import { CLIPBOARD_SETTLED_MS, execTableCommand } from './table-tools'

type KeyEvent = EditorEvent<KeyboardEvent>

/** How many cells a key moves on in reading order, in a table of that many columns. */
const STEPS: Partial<Record<string, (cols: number) => number>> = {
  ArrowUp: (cols) => -cols,
  ArrowDown: (cols) => cols,
  ArrowLeft: () => -1,
  ArrowRight: () => 1,
}

export class TableKeyboard {
  constructor(
    private readonly editor: Editor,
    private readonly controller: TableController,
  ) {}

  onKeyDown(event: KeyEvent) {
    const { tableInstance: table } = this.controller
    // While an input method is at work, these keys choose among its candidates.
    if (!table || event.isComposing || this.editor.isPreviewStatus) return
    const step = STEPS[event.key]
    if (isDeleteKey(event)) this.deleteSelection(table, event)
    else if (step) this.moveByArrow(table, event, step(table.colsAndRows.cols))
    else if (event.key === 'Tab') this.moveByTab(table, event)
    else if (event.key === 'x' && (event.ctrlKey || event.metaKey)) {
      later(this.editor, CLIPBOARD_SETTLED_MS, () => this.controller.clearSelect())
    }
  }

  /** The first press empties the cells; the next one deletes them, where they are whole columns or rows. */
  private deleteSelection(table: TableModel, event: KeyEvent) {
    const { controller, editor } = this
    const [start, end] = table.getStartEndCoords() ?? []
    if (!start || !end) return
    take(event)
    const { rows, cols } = table.colsAndRows
    if (controller.getSelectedText().trim()) {
      controller.clearSelectedContent()
      // The rows may have become lower.
      const corners = table.getStartEndElement()!
      controller.renderSelect(...corners, controller.cursor?.type ?? TableSelectionType.Cell)
      if (controller.activeBar) controller.showToolbar(controller.activeBar)
      else controller.showToolbarAt(corners[0])
    } else if (start.row === 0 && end.row === rows - 1) execTableCommand(editor, controller, 'deletecol')
    else if (start.col === 0 && end.col === cols - 1) execTableCommand(editor, controller, 'deleterow')
  }

  /** At the table's edge the cursor is dropped, so that the next press can leave the table. */
  private moveByArrow(table: TableModel, event: KeyEvent, step: number) {
    const { controller } = this
    controller.clearSelect()
    if (!controller.cursor) return
    take(event)
    const target = cellAfter(table, controller.cursor.start, step)
    if (target) controller.cellFocus(target.row, target.col)
    else controller.rest()
  }

  private moveByTab(table: TableModel, event: KeyEvent) {
    const { controller, editor } = this
    controller.clearSelect()
    const from = controller.cursor?.start ?? closest(editor.selection.getNode(), CELL)
    if (!from) return
    take(event)
    sendTask(editor, 'SHORTCUT_FINISH', { type: '11' })
    const target = cellAfter(table, from, event.shiftKey ? -1 : 1)
    if (!target) return controller.hideToolbar()
    controller.cellFocus(target.row, target.col)
    const text = table.findElement(target.row, target.col)!.querySelector(CELL_INPUT)!.firstChild
    if (isText(text)) selectNodes(editor, text)
  }
}

/** The engine has ideas of its own for these keys in a table, such as a new row at Tab. */
function take(event: KeyEvent) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

function cellAfter(table: TableModel, cell: HTMLElement, step: number): Coords | undefined {
  const { rows, cols } = table.colsAndRows
  const { row, col } = table.getCoords(cell)
  const index = row * cols + col + step
  return index >= 0 && index < rows * cols ? { row: Math.floor(index / cols), col: index % cols } : undefined
}

/** Turns presses, drags and clicks in a table into a selection of cells, rows or columns. */
import type { Editor, EditorEvent } from 'hugerte'
import { setCaret } from '../shared/caret'
import { closest, matches } from '../shared/dom'
import { delegateEvent, later } from '../shared/events'
import { pointAt } from '../shared/points'
import { throttle } from '../shared/throttle'
import { CELL, CELL_INPUT, COLUMN_BAR, DOT, PLUS_BUTTON, WRAP } from './class-names'
import { DotDirection, TableSelectionType, type LineType } from './controls'
import type { TableController } from './table-controller'
import { isPrimaryButtonDown, isSameTable } from './table-dom-helpers'

const { Row, Col } = TableSelectionType
const MOVE_MS = 100

/** For a part of a bar. */
export const lineTypeOf = (part: Element): LineType => (part.closest(COLUMN_BAR) ? Col : Row)

export class TablePointer {
  /** The dot that is being dragged. */
  private dir = DotDirection.Empty
  private isCellPressed = false

  constructor(
    private readonly editor: Editor,
    private readonly controller: TableController,
    private readonly isMovingLines: () => boolean,
  ) {}

  bindEvents() {
    const { editor, controller } = this
    delegateEvent(editor, CELL, 'mousedown', (cell, event) => this.pressCell(cell, event))
    delegateEvent(editor, DOT, 'mousedown', (dot) => (this.dir = dot.dataset.dir as DotDirection))
    delegateEvent(
      editor,
      CELL,
      'mousemove',
      throttle(editor, MOVE_MS, (cell: HTMLElement, event: MouseEvent) => this.moveOver(cell, event)),
    )
    editor.on('mouseup', () => this.release())
    delegateEvent(editor, PLUS_BUTTON, 'click', (button) => {
      if (controller.activeBar !== lineTypeOf(button)) controller.selectLine(lineTypeOf(button))
    })
    editor.on('click', ({ target }) => this.click(target))

    // The engine would select a bar or a cell as it does any protected block, or begin a cell selection of its own.
    delegateEvent(editor, WRAP, 'mousedown click', (_wrap, event) => {
      const isInText = closest(event.target, CELL_INPUT)
      if (!isInText) event.preventDefault()
      if (!isInText || event.type === 'mousedown') event.stopImmediatePropagation()
    })
  }

  private get isPressed() {
    return this.isCellPressed || this.dir !== DotDirection.Empty
  }

  private pressCell(cell: HTMLElement, event: EditorEvent<MouseEvent>) {
    if (!isPrimaryButtonDown(event)) return
    this.controller.clearSelect()
    this.controller.followCell(cell)
    this.isCellPressed = true
    const { editor } = this
    const input = cell.querySelector<HTMLElement>(CELL_INPUT)!
    // The browser places the caret for a press in the text. But the engine doesn't hear of it, and keeps a selected block.
    const isBlockSelected = matches(editor.selection.getNode(), '[contenteditable="false"][data-mce-selected]')
    const isBesideText = event.target === cell
    const place = isBesideText
      ? { node: input, offset: Math.min(1, input.childNodes.length) }
      : isBlockSelected && pointAt(editor, event.clientX, event.clientY)
    if (!place) return
    input.focus({ preventScroll: true })
    setCaret(editor, place.node, place.offset)
  }

  private moveOver(cell: HTMLElement, event: MouseEvent) {
    const { controller } = this
    const { cursor } = controller
    if (!cursor || !this.isPressed || !isPrimaryButtonDown(event) || !isSameTable(cursor.start, cell)) return
    const movesStart = this.dir === DotDirection.Start
    const snapped = this.snap(cell, cursor.type, movesStart)
    const [start, end] = movesStart ? [snapped, cursor.end ?? cursor.start] : [cursor.start, snapped]
    if (start === end && this.isCellPressed) {
      controller.clearSelect()
      return controller.followCell(start)
    }
    controller.renderSelect(start, end, cursor.type)
    if (controller.activeBar) controller.showToolbar(controller.activeBar)
    else if (start !== end) controller.hideToolbar()
  }

  /** A selection of rows or columns grows by whole ones. */
  private snap(cell: HTMLElement, type: TableSelectionType, toFirst: boolean): HTMLElement {
    const table = this.controller.tableInstance!
    const { row, col } = table.getCoords(cell)
    const { rows, cols } = table.colsAndRows
    if (type === Col) return table.findElement(toFirst ? 0 : rows - 1, col)!
    return type === Row ? table.findElement(row, toFirst ? 0 : cols - 1)! : cell
  }

  private release() {
    if (!this.isPressed) return
    // The click that follows still belongs to the gesture.
    later(this.editor, 0, () => {
      this.isCellPressed = false
      this.dir = DotDirection.Empty
    })
    const { cursor, tableInstance: table } = this.controller
    const corners = table?.getStartEndElement()
    if (!cursor || !corners) return
    // So that the dots of the next drag are the corners that they are drawn at.
    this.controller.renderSelect(...corners, cursor.type)
    const { row, col } = table!.getCoords(corners[0])
    this.controller.cellFocus(row, col)
  }

  private click(target: Node) {
    if (!closest(target, WRAP) && !this.isPressed && !this.isMovingLines()) this.controller.rest()
  }
}

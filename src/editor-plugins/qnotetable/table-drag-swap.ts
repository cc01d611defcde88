/** Moves the selected rows or columns by a drag of their bar's button. The cells stay; their contents change places. */
import type { Editor } from 'hugerte'
import { delegateEvent, later } from '../shared/events'
import { ACTIVE, PLUS_BUTTON } from './class-names'
import { TableSelectionType, type LineType } from './controls'
import { lineTypeOf } from './pointer'
import type { TableController } from './table-controller'
import { boxStyleText, buildElement, isPrimaryButtonDown, rectOf, throttle } from './table-dom-helpers'
import type { TableModel } from './table-model'

const { Row } = TableSelectionType

/** A shorter press is a click. For as long after a drag, the click that ends it is no click. */
const HOLD_MS = 100
const MOVE_MS = 10
const LEAST_MOVE_PX = 10
const LINE_PX = 3
/** How much of the label stays over the table, and where the pointer holds it. */
const ROW_LABEL = { width: 156, grip: 15 }
const COLUMN_LABEL = { height: 72, grip: 21 }

interface Drag {
  type: LineType
  table: TableModel
  startPos: { x: number; y: number }
  label: HTMLElement
  line: HTMLElement
  timer: number
  /** Where the lines would land, counted before the move. */
  targetIdx?: number
}

export class TableDragSwap {
  isDragging = false
  private drag?: Drag

  constructor(
    private readonly editor: Editor,
    private readonly controller: TableController,
  ) {}

  bindEvents() {
    delegateEvent(this.editor, `${ACTIVE} > ${PLUS_BUTTON}`, 'mousedown', (button, event) =>
      this.onMouseDown(button, event),
    )
    this.editor.on(
      'mousemove',
      throttle((event: MouseEvent) => this.onMouseMove(event), MOVE_MS),
    )
    this.editor.on('mouseup', () => this.onMouseUp())
  }

  /** Label and line lie outside the body, and so are never part of the note. */
  private get root() {
    return this.editor.getDoc().documentElement
  }

  private onMouseDown(button: HTMLElement, event: MouseEvent) {
    this.onMouseUp()
    const { table } = this.controller
    const [start, end] = table?.getStartEndCoords() ?? []
    if (!table || !start || !end || !isPrimaryButtonDown(event)) return
    const type = lineTypeOf(button)
    const label = buildElement('div', ['drag-table-shadow'], { 'data-type': type })
    label.textContent = `${end[type] - start[type] + 1}${type === Row ? '行' : '列'}`
    const line = buildElement('div', ['drag-table-line'])
    this.root.append(label, line)
    this.root.style.overflow = 'hidden'
    const timer = later(this.editor, HOLD_MS, () => {
      this.isDragging = true
      table.htmlElement.classList.add('dragging')
    })
    this.drag = { type, table, startPos: { x: event.clientX, y: event.clientY }, label, line, timer }
  }

  private onMouseMove(event: MouseEvent) {
    const { drag } = this
    if (!drag || !this.isDragging) return
    if (!isPrimaryButtonDown(event)) return this.onMouseUp()
    const { clientX: x, clientY: y } = event
    const isFar = Math.max(Math.abs(x - drag.startPos.x), Math.abs(y - drag.startPos.y)) > LEAST_MOVE_PX
    if (!isFar && drag.targetIdx === undefined) return

    const isRow = drag.type === Row
    const rect = rectOf(drag.table.htmlElement)
    const { rows } = drag.table.body
    const edges = isRow
      ? [...[...rows].map((row) => rectOf(row).top), rect.bottom]
      : [...[...rows[0]!.cells].map((cell) => rectOf(cell).left), rect.right]
    const middles = edges.slice(1).map((edge, index) => (edge + edges[index]!) / 2)
    drag.targetIdx = middles.filter((middle) => middle <= (isRow ? y : x)).length

    const edge = edges[drag.targetIdx]! - 2
    drag.line.style.cssText = isRow
      ? boxStyleText(rect.left, edge, rect.width, LINE_PX)
      : boxStyleText(edge, rect.top, LINE_PX, rect.height)
    const left = isRow ? clamp(x, rect.left, rect.right - ROW_LABEL.width) : x - COLUMN_LABEL.grip
    const top = isRow ? y - ROW_LABEL.grip : clamp(y, rect.top, rect.bottom - COLUMN_LABEL.height)
    drag.label.style.cssText = `left: ${left}px; top: ${top}px;`
    drag.label.dataset.moving = '1'
  }

  private onMouseUp() {
    const { drag } = this
    if (!drag) return
    this.drag = undefined
    clearTimeout(drag.timer)
    later(this.editor, HOLD_MS, () => (this.isDragging &&= Boolean(this.drag)))
    this.root.style.overflow = ''
    drag.table.htmlElement.classList.remove('dragging')
    drag.label.remove()
    drag.line.remove()
    if (drag.targetIdx !== undefined) this.swap(drag, drag.targetIdx)
  }

  private swap({ table, type }: Drag, target: number) {
    const [start, end] = table.getStartEndCoords() ?? []
    if (!start || !end || (target >= start[type] && target <= end[type] + 1)) return
    const count = end[type] - start[type] + 1
    const landing = target > start[type] ? target - count : target
    const reorder = <T>(list: T[]) =>
      list.toSpliced(start[type], count).toSpliced(landing, 0, ...list.slice(start[type], end[type] + 1))

    this.editor.undoManager.transact(() => {
      table.fillTable(
        { content: type === Row ? reorder(table.content) : table.content.map(reorder) },
        table.colsAndRows,
      )
      const first = { ...start, [type]: landing }
      const last = { ...end, [type]: landing + count - 1 }
      const firstCell = table.findElement(first.row, first.col)!
      this.controller.renderSelect(firstCell, table.findElement(last.row, last.col)!, type)
      this.controller.showToolbarAt(firstCell)
      this.controller.showToolbar(type)
      this.controller.cellFocus(first.row, first.col)
    })
  }
}

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

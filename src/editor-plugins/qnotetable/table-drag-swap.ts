/** Moves the selected rows or columns by a drag of their bar's button. The cells stay; their contents change places. */
import { clamp } from '@vueuse/core'
import type { Editor } from 'hugerte'
import { delegateEvent, later } from '../shared/events'
import { translate } from '../shared/markup'
import { zoomOf } from '../shared/page-zoom'
import { throttle } from '../shared/throttle'
import { ACTIVE, PLUS_BUTTON } from './class-names'
import { TableSelectionType, type LineType } from './controls'
import { lineTypeOf } from './pointer'
import type { TableController } from './table-controller'
import { boxStyleText, buildElement, isPrimaryButtonDown, rectOf } from './table-dom-helpers'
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
  /** Whether rows or columns are moved. */
  dirction: LineType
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
    private readonly tableElement: TableController,
  ) {}

  bindEvents() {
    delegateEvent(this.editor, `${ACTIVE} > ${PLUS_BUTTON}`, 'mousedown', (button, event) =>
      this.onMouseDown(button, event),
    )
    this.editor.on(
      'mousemove',
      throttle(this.editor, MOVE_MS, (event: MouseEvent) => this.onMouseMove(event)),
    )
    this.editor.on('mouseup', () => this.onMouseUp())
  }

  /** Label and line lie outside the body, and so are never part of the note. */
  private get root() {
    return this.editor.getDoc().documentElement
  }

  /** In the same pixels as `rectOf`. */
  private pointerOf({ clientX, clientY }: MouseEvent) {
    const zoom = zoomOf(this.editor)
    return { x: clientX / zoom, y: clientY / zoom }
  }

  private onMouseDown(button: HTMLElement, event: MouseEvent) {
    this.onMouseUp()
    const { tableInstance: table } = this.tableElement
    const [start, end] = table?.getStartEndCoords() ?? []
    if (!table || !start || !end || !isPrimaryButtonDown(event)) return
    const type = lineTypeOf(button)
    const label = buildElement('div', ['drag-table-shadow'], { 'data-type': type })
    label.textContent = translate(type === Row ? '{0}行' : '{0}列', end[type] - start[type] + 1)
    const line = buildElement('div', ['drag-table-line'])
    this.root.append(label, line)
    this.root.style.overflow = 'hidden'
    const timer = later(this.editor, HOLD_MS, () => {
      this.isDragging = true
      table.htmlElement.classList.add('dragging')
    })
    this.drag = { dirction: type, table, startPos: this.pointerOf(event), label, line, timer }
  }

  private onMouseMove(event: MouseEvent) {
    const { drag } = this
    if (!drag || !this.isDragging) return
    if (!isPrimaryButtonDown(event)) return this.onMouseUp()
    const { x, y } = this.pointerOf(event)
    if (drag.targetIdx === undefined && !isDraggingMove(drag, x, y)) return
    showBorderLine(drag, x, y)
    placeLabel(drag, x, y)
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
    if (drag.targetIdx !== undefined) this.tableElement.swap(drag.dirction, drag.targetIdx)
  }
}

const isDraggingMove = ({ startPos }: Drag, x: number, y: number) =>
  Math.max(Math.abs(x - startPos.x), Math.abs(y - startPos.y)) > LEAST_MOVE_PX

/** Finds the gap that is nearest to the pointer, and draws the line there. */
function showBorderLine(drag: Drag, x: number, y: number) {
  const rect = rectOf(drag.table.htmlElement)
  const { rows } = drag.table.body
  const posPoints =
    drag.dirction === Row
      ? [...[...rows].map((row) => rectOf(row).top), rect.bottom]
      : [...[...rows[0]!.cells].map((cell) => rectOf(cell).left), rect.right]
  const entryPoints = posPoints.slice(1).map((edge, index) => (edge + posPoints[index]!) / 2)
  drag.targetIdx = checkPoints(drag.dirction === Row ? y : x, entryPoints)
  drag.line.style.cssText = buildLineStyle(drag.dirction, posPoints[drag.targetIdx]!, rect)
}

/** How many of the rows' or columns' middles the pointer has passed. */
const checkPoints = (value: number, middles: number[]) => middles.filter((middle) => middle <= value).length

function buildLineStyle(type: LineType, edge: number, rect: DOMRect): string {
  const start = edge - Math.ceil(LINE_PX / 2)
  return type === Row
    ? boxStyleText(rect.left, start, rect.width, LINE_PX)
    : boxStyleText(start, rect.top, LINE_PX, rect.height)
}

function placeLabel({ dirction: type, table, label }: Drag, x: number, y: number) {
  const rect = rectOf(table.htmlElement)
  const left = type === Row ? clamp(x, rect.left, rect.right - ROW_LABEL.width) : x - COLUMN_LABEL.grip
  const top = type === Row ? y - ROW_LABEL.grip : clamp(y, rect.top, rect.bottom - COLUMN_LABEL.height)
  label.style.cssText = `left: ${left}px; top: ${top}px;`
  label.dataset.moving = '1'
}

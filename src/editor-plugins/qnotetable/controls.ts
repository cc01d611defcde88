/** The two bars along a table's edges, and the frame around its selected cells. */
import { findAll } from '../shared/dom'
import { ACTIVE, DOT, FRAME, NOT_EDITABLE, PLUS_AREA, tableClassNames as classes } from './class-names'
import { boxStyleText, buildElement, rectOf } from './table-dom-helpers'

/**
 * The values of Row and Col are also the keys of a cell's coordinates, so coords[type] gives the
 * matching index. Changing them would break the controller's lookups.
 */
export enum TableSelectionType {
  Row = 'row',
  Col = 'col',
  Cell = 'cell',
}

/**
 * Cell is left out because a bar stands for a row or a column.
 */
export type LineType = TableSelectionType.Row | TableSelectionType.Col

/**
 * Start and End are written to a dot's data-dir by renderLines and read back when the dot is
 * pressed. Empty means that no dot is being dragged.
 */
export enum DotDirection {
  Start = 'start',
  End = 'end',
  Empty = '',
}

/**
 * The thickness of the frame's lines; the offsets of 1 and 2 in renderLines are matched to it.
 */
const LINE_PX = 3
const DOT_PX = 9

/** The bars and the frame of a table that nobody is working in. */
export function buildControls(): HTMLElement[] {
  const bars = [classes.rowBar, classes.columnBar].map(({ bar, plusArea, plusButton }) => {
    const button = buildElement('div', [classes.plusButton, plusButton], {
      ...NOT_EDITABLE,
      'data-qnote-preventdelete': true,
    })
    const area = buildElement('div', [classes.plusArea, plusArea], NOT_EDITABLE, [button])
    return buildElement('div', [classes.hidden, bar], NOT_EDITABLE, [area])
  })
  // The order counts: renderLines styles the lines as left, right, top and bottom, and takes the
  // first dot for the start and the second for the end.
  const lines = Array.from({ length: 4 }, () => buildElement('div', [classes.line], NOT_EDITABLE))
  const dots = Array.from({ length: 2 }, () => buildElement('div', [classes.dot]))
  return [...bars, buildElement('div', [classes.frame, classes.hidden], NOT_EDITABLE, [...lines, ...dots])]
}

/** It appears in place; only its later movements are animated. */
function show(control: HTMLElement) {
  control.classList.remove(classes.hidden)
  // The check is made when the timer fires, so a control that was hidden again in the meantime
  // doesn't become animated.
  setTimeout(() => control.classList.toggle(classes.animated, !control.classList.contains(classes.hidden)))
}

function hide(control: HTMLElement) {
  control.classList.add(classes.hidden)
  control.classList.remove(classes.animated)
}

/**
 * Drives one of the bars that buildControls made. The wrapper must already contain them, since the
 * constructor looks them up once and keeps the elements.
 */
export abstract class TableToolbar {
  /** The row or column that the bar stands for. */
  rcIndex = 0
  private readonly toolbar: HTMLElement
  private readonly plusButtonWrap: HTMLElement

  protected constructor(wrap: HTMLElement, barClass: string) {
    this.toolbar = wrap.querySelector(`.${barClass}`)!
    this.plusButtonWrap = this.toolbar.querySelector(PLUS_AREA)!
  }

  /** The style with which the plus area spans the cells, and one pixel more at each end. */
  protected abstract spanStyle(bar: DOMRect, first: DOMRect, last: DOMRect): string

  show(start: HTMLElement, end: HTMLElement) {
    // Replaces the whole inline style, so nothing remains of the previous span.
    this.plusButtonWrap.style.cssText = this.spanStyle(rectOf(this.toolbar), rectOf(start), rectOf(end))
    show(this.toolbar)
  }

  hide() {
    hide(this.toolbar)
    this.plusButtonWrap.removeAttribute('style')
  }

  /** Whether its row or column is selected. */
  isActive() {
    return this.plusButtonWrap.matches(ACTIVE)
  }

  setActive() {
    this.toolbar.classList.remove(classes.animated)
    this.plusButtonWrap.classList.add(classes.active)
  }

  /**
   * Hiding the bar doesn't end the active state, which lives on the plus area, so it has to be
   * taken off separately.
   */
  removeActive() {
    this.plusButtonWrap.classList.remove(classes.active)
  }
}

/** The column bar, along the top edge. */
export class HorizontalToolbar extends TableToolbar {
  constructor(wrap: HTMLElement) {
    super(wrap, classes.columnBar.bar)
  }

  protected spanStyle(bar: DOMRect, first: DOMRect, last: DOMRect) {
    // With a bar from 100 to 400 and cells from 150 to 250, left is 49 and right is 149: the area
    // reaches from 149 to 251.
    return `left: ${first.left - bar.left - 1}px; right: ${bar.right - last.right - 1}px`
  }
}

/** The row bar, along the left edge. */
export class VerticalToolbar extends TableToolbar {
  constructor(wrap: HTMLElement) {
    super(wrap, classes.rowBar.bar)
  }

  protected spanStyle(bar: DOMRect, first: DOMRect, last: DOMRect) {
    // Top is cut to whole pixels, as in the frame: 39.6 becomes 39.
    return `top: ${Math.trunc(first.top - bar.top - 1)}px; bottom: ${bar.bottom - last.bottom - 1}px`
  }
}

export class HighlightFrame {
  private readonly frame: HTMLElement

  constructor(wrap: HTMLElement) {
    this.frame = wrap.querySelector(FRAME)!
  }

  hide() {
    hide(this.frame)
  }

  /**
   * Start and end may come in either order, as a drag can go up or to the left; the outer edges of
   * both cells are taken.
   */
  renderLines(start: HTMLElement, end: HTMLElement, type: TableSelectionType) {
    // Positions are reckoned from the frame's own corner, not from the window.
    const [origin, a, b] = [rectOf(this.frame), rectOf(start), rectOf(end)]
    const left = Math.min(a.left, b.left) - origin.left
    const right = Math.max(a.right, b.right) - origin.left
    const top = Math.trunc(Math.min(a.top, b.top) - origin.top)
    const bottom = Math.max(a.bottom, b.bottom) - origin.top
    const [width, height] = [right - left + 1, bottom - top + 1]

    // For a cell from 10 to 110 across and 20 to 50 down, width is 101 and height 31. The left
    // line covers 9 to 12 and the right one 108 to 111, so both lie over the cell's edges.
    const lines = [
      boxStyleText(left - 1, top - 1, LINE_PX, height),
      boxStyleText(right - 2, top - 1, LINE_PX, height),
      boxStyleText(left, top - 1, width, LINE_PX),
      boxStyleText(left, bottom - 2, width, LINE_PX),
    ]
    findAll(this.frame, `.${classes.line}`).forEach((line, index) => (line.style.cssText = lines[index]!))

    // isEnd is the dot's index, 0 or 1. For that same cell, a row selection puts the dots at (60,
    // 20) and (60, 50), a column selection at (10, 35) and (110, 35), and a cell selection at the
    // corners (10, 20) and (110, 50).
    findAll(this.frame, DOT).forEach((dot, isEnd) => {
      const x = type === TableSelectionType.Row ? (left + right) / 2 : isEnd ? right : left
      const y = type === TableSelectionType.Col ? (top + bottom) / 2 : isEnd ? bottom : top
      dot.style.cssText = boxStyleText(x, y, DOT_PX, DOT_PX)
      dot.dataset.dir = isEnd ? DotDirection.End : DotDirection.Start
    })
    show(this.frame)
  }
}

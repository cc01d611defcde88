/** Elements, geometry and pointer state for the table block. */
import { zoomOfPage } from '../shared/page-zoom'

export interface TableSize {
  rows: number
  cols: number
}

export function buildElement<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  classes: string[] = [],
  attributes: Record<string, string | number | boolean> = {},
  children: Node[] = [],
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag)
  if (classes.length) element.classList.add(...classes)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
  element.append(...children)
  return element
}

export const boxStyleText = (left: number, top: number, width: number, height: number) =>
  `left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px;`

/** In the pixels that styles are written in. On a zoomed page they are larger than those that are measured. */
export function rectOf(element: Element): DOMRect {
  const { x, y, width, height } = element.getBoundingClientRect()
  const zoom = zoomOfPage(element.ownerDocument)
  return new DOMRect(x / zoom, y / zoom, width / zoom, height / zoom)
}

/** @public */
export const closestTable = (element?: Element | null) => element?.closest('table')
export const isSameTable = (a?: Element | null, b?: Element | null) => closestTable(a) === closestTable(b)

export function tableSize(container: Element): TableSize {
  const { rows } = container.querySelector('table')!
  return { rows: rows.length, cols: rows[0]?.cells.length ?? 0 }
}

export function isPrimaryButtonDown({ buttons }: { buttons?: number }): boolean {
  // The old Edge reports no button while one is held.
  if (buttons === undefined || (buttons === 0 && navigator.userAgent.includes('Edge'))) return true
  return (buttons & 1) === 1
}

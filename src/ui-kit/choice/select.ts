/** The options of a `v-select` and the rules that it follows: which side its list opens on, and what it reports. */
import { cssBox, cssView } from '@/base/css-lengths'

export interface SelectOption {
  label: string
  /** Compared strictly with the select's `value`. */
  value: unknown
  /** Tells lines with the same value apart. */
  id?: string | number
}

export type ListSide = 'top' | 'bottom'

/** The height of one line of the list. */
export const LINE_PX = 40

/** Above the field when all lines together would reach beyond what is visible below it, and there is more room above. */
export function findListSide(field: HTMLElement, lineCount: number): ListSide {
  const { top, bottom } = cssBox(field)
  const pane = visiblePane(field)
  const [above, below] = [top - pane.top, pane.bottom - bottom]
  return LINE_PX * lineCount > below && above > below ? 'top' : 'bottom'
}

/** The part of the window in which the field scrolls. */
function visiblePane(field: HTMLElement) {
  let pane = field.parentElement
  while (pane && getComputedStyle(pane).overflowY === 'visible') pane = pane.parentElement
  const { height } = cssView()
  const { top, bottom } = pane ? cssBox(pane) : { top: 0, bottom: height }
  return { top: Math.max(top, 0), bottom: Math.min(bottom, height) }
}

/** Turns "12" into 12, and leaves any other string as it is. */
export function readNumber(text: string): string | number {
  const number = Number(text)
  return text.trim() === '' || Number.isNaN(number) ? text : number
}

/** The options of a `v-select` and the rules that it follows: which side its list opens on, and what it reports. */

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

/** Above the field when all lines together would end below the window, else below it. */
export function findListSide(field: HTMLElement, lineCount: number): ListSide {
  let top = 0
  for (let each: HTMLElement | null = field; each; each = each.offsetParent as HTMLElement | null) top += each.offsetTop
  const end = field.offsetHeight + top + LINE_PX * lineCount - window.scrollY
  return end > window.innerHeight ? 'top' : 'bottom'
}

/** Turns "12" into 12, and leaves any other string as it is. */
export function readNumber(text: string): string | number {
  const number = Number(text)
  return text.trim() === '' || Number.isNaN(number) ? text : number
}

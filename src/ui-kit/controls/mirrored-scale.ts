/** The control kit's slider runs from left to right only. On a right-to-left page it is given a mirrored scale. */

export type SliderValue = number | number[]

/** Its own inverse. A range keeps its smaller end first. */
export function mirrored(value: SliderValue, min: number, max: number): SliderValue {
  // Rounded, since 1 - 0.7 isn't 0.3.
  const other = (one: number) => Number((min + max - one).toFixed(10))
  return Array.isArray(value) ? value.map(other).toReversed() : other(value)
}

/** Keys that mean "more" and "less" in every direction of writing, each with its opposite. */
export const OPPOSITE_KEYS: Record<string, string | undefined> = {
  ArrowUp: 'ArrowDown',
  ArrowDown: 'ArrowUp',
  PageUp: 'PageDown',
  PageDown: 'PageUp',
  Home: 'End',
  End: 'Home',
}

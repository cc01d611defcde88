/**
 * Lets the arrow keys move the focus through a grid of buttons, which is a single stop for the Tab key. Follows the
 * direction of the text.
 */
import { ref, watch } from 'vue'

/** `start` returns the button that Tab reaches first. After that, the focused button is the tab stop. */
export function useGridFocus(columns: () => number, start: () => number) {
  const stop = ref(start())
  watch(start, (next) => (stop.value = next))

  function moveFocus(event: KeyboardEvent) {
    const grid = event.currentTarget as HTMLElement
    const step = stepOf(event.key, columns(), getComputedStyle(grid).direction === 'rtl')
    if (!step) return
    event.preventDefault()
    event.stopPropagation()
    grid.querySelectorAll('button')[stop.value + step]?.focus()
  }

  return { stop, moveFocus }
}

function stepOf(key: string, columns: number, isRtl: boolean): number {
  const ahead = isRtl ? -1 : 1
  return { ArrowLeft: -ahead, ArrowRight: ahead, ArrowUp: -columns, ArrowDown: columns }[key] ?? 0
}

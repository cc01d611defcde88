/**
 * The rubber band of a file list: pressing the mouse on empty space and moving it selects what the band overlaps, and
 * nothing else. Beyond the upper and lower edge the list scrolls.
 */
import { useEventListener } from '@vueuse/core'
import { shallowRef, type ShallowRef } from 'vue'
import type { PositionManger } from './position-manger'
import { isInSelectArea, selectWhere, type Area } from './selection'

/** Mouse moves are throttled to this interval. */
const MOVE_MS = 50
const SCROLL_STEP = 20
/** The band stays this long, so that the click that ends it can be told from one that clears the selection. */
const REMOVE_MS = 100

interface Point {
  x: number
  y: number
}

/** `onEnd` is called when the mouse is released. */
export function useRubberBand(
  area: Readonly<ShallowRef<HTMLElement | null>>,
  manager: PositionManger,
  onEnd: () => void,
) {
  const selectBoxInfo = shallowRef<Area>()
  let start: Point | undefined
  let rect: DOMRect
  let lastMove = 0

  function begin(event: MouseEvent) {
    const { clientLeft, clientWidth } = area.value!
    rect = area.value!.getBoundingClientRect()
    const x = event.clientX - rect.left - clientLeft
    const isOnScrollbar = x < 0 || x >= clientWidth
    if (!isOnScrollbar) start = pointOf(event)
  }

  /** The pointer's position in the scrolled content. */
  function pointOf({ clientX, clientY }: MouseEvent): Point {
    const { scrollLeft, scrollTop } = area.value!
    return { x: clientX - rect.left + scrollLeft, y: clientY - rect.top + scrollTop }
  }

  function move(event: MouseEvent) {
    if (!start || event.timeStamp - lastMove < MOVE_MS) return
    lastMove = event.timeStamp
    const { x, y } = scrollAtEdge(event)
    const band = {
      left: Math.min(start.x, x),
      top: Math.min(start.y, y),
      width: Math.abs(x - start.x),
      height: Math.abs(y - start.y),
    }
    selectBoxInfo.value = band
    selectWhere(manager, ({ positionInfo }) => isInSelectArea(positionInfo, band))
  }

  /** The band ends at the edge that the mouse has crossed, while the list scrolls on. */
  function scrollAtEdge(event: MouseEvent): Point {
    const { scrollTop } = area.value!
    const { x, y } = pointOf(event)
    if (event.clientY > rect.bottom) {
      area.value!.scrollTop += SCROLL_STEP
      return { x, y: rect.height + scrollTop }
    }
    if (event.clientY < rect.top) {
      area.value!.scrollTop -= SCROLL_STEP
      return { x, y: scrollTop }
    }
    return { x, y }
  }

  function end() {
    if (!start) return
    start = undefined
    setTimeout(() => (selectBoxInfo.value = undefined), REMOVE_MS)
    onEnd()
  }

  useEventListener(document, 'mousemove', move)
  useEventListener(document, 'mouseup', end)

  return { selectBoxInfo, begin }
}

/**
 * The rubber band of a file list: pressing the mouse on empty space and moving it selects what the band overlaps, and
 * nothing else. Beyond the upper and lower edge the list scrolls.
 */
import { useEventListener } from '@vueuse/core'
import { shallowRef, type ShallowRef } from 'vue'
import { cssBox, cssLength } from '@/base/css-lengths'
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
  let lastMove = 0

  function begin(event: MouseEvent) {
    const { x } = pointOf(event)
    const isOnScrollbar = x < 0 || x >= area.value!.clientWidth
    if (!isOnScrollbar) start = inContent(pointOf(event))
  }

  /** The pointer's position in the visible part of the list, without the scroll bar, which may stand on the left. */
  function pointOf({ clientX, clientY }: MouseEvent): Point {
    const { left, top } = cssBox(area.value!)
    const { clientLeft, clientTop } = area.value!
    return { x: cssLength(clientX) - left - clientLeft, y: cssLength(clientY) - top - clientTop }
  }

  function inContent({ x, y }: Point): Point {
    const { scrollLeft, scrollTop } = area.value!
    return { x: x + scrollLeft, y: y + scrollTop }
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
    const { x, y } = pointOf(event)
    const { clientHeight } = area.value!
    const reached = inContent({ x, y: Math.min(Math.max(y, 0), clientHeight) })
    if (y > clientHeight) area.value!.scrollTop += SCROLL_STEP
    if (y < 0) area.value!.scrollTop -= SCROLL_STEP
    return reached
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

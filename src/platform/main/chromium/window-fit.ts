/** Calculates with the sizes of a window's content, of the frame that the system draws around it, and of the screen. */
import type { Bounds, Size } from '../windows'

/** No title bar or border is thicker. A hidden page, or one in the middle of a resize, gives any figure. */
const THICKEST_FRAME = 120

/** Undefined when the two sizes can't belong to the same moment. */
export function frameBetween(window: Size, content: Size): Size | undefined {
  const frame = { width: window.width - content.width, height: window.height - content.height }
  return [frame.width, frame.height].every((side) => side >= 0 && side <= THICKEST_FRAME) ? frame : undefined
}

/** A title bar and border that the system draws outside the bounds which the browser knows. */
const OUTER_FRAME = { top: 32, bottom: 8 }

/** The part of the work area in which a window can stand with its title bar in reach. */
export function roomIn(workArea: Bounds, frame: Size): Bounds {
  if (frame.height > 0) return workArea
  const { top, bottom } = OUTER_FRAME
  return { ...workArea, y: workArea.y + top, height: workArea.height - top - bottom }
}

/** The size of the window around this content, as far as there is room. */
export function windowSize(content: Size, frame: Size, room: Size): Size {
  return {
    width: Math.round(Math.min(content.width + frame.width, room.width)),
    height: Math.round(Math.min(content.height + frame.height, room.height)),
  }
}

export function centred({ width, height }: Size, workArea: Bounds) {
  return {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + (workArea.height - height) / 2),
  }
}

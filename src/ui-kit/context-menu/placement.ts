/** Where menus open: beside the pointer, or a submenu beside its entry, and always inside the window. */

export interface Size {
  width: number
  height: number
}

/** In the window. */
export interface Point {
  x: number
  y: number
}

/** The menu's top left corner. Right-to-left menus open to the left of the pointer. */
export function placeMenu({ x, y }: Point, menu: Size, view: Size, isRtl: boolean): Point {
  const opensUp = menu.height + y >= view.height
  const opensLeft = isRtl ? x > menu.width : menu.width + x >= view.width
  return {
    x: keepInside(x - (opensLeft ? menu.width : 0), menu.width, view.width),
    y: keepInside(y - (opensUp ? menu.height : 0), menu.height, view.height),
  }
}

/** In a small window there may be room on neither side of the pointer. */
const keepInside = (start: number, size: number, room: number) => Math.max(0, Math.min(start, room - size))

export interface SubmenuPlace {
  /** Style classes of the nested menu. */
  classes: ['left' | 'right', 'top' | 'bottom']
  style?: { bottom: string }
}

/** From the entry's bottom edge to that of the menu around it. */
const MENU_PADDING = 6
/** Kept free at the top of the window. */
const TOP_MARGIN = 46

export function placeSubmenu(entry: DOMRectReadOnly, menu: Size, view: Size, isRtl: boolean): SubmenuPlace {
  const opensLeft = isRtl ? entry.left > menu.width : entry.right + menu.width >= view.width
  const side = opensLeft ? 'left' : 'right'
  if (entry.bottom + menu.height < view.height) return { classes: [side, 'top'] }
  const excess = Math.max(0, menu.height - entry.bottom + TOP_MARGIN)
  return { classes: [side, 'bottom'], style: { bottom: `${-MENU_PADDING - excess}px` } }
}

/**
 * The program zooms its pages on a small screen. The pointer's position, an element's box, the window's size and its
 * scroll position are then still in pixels of the screen. Style lengths are zoomed, as are `offsetWidth` and its kind.
 */
export const cssLength = (measured: number) => measured / (document.documentElement.currentCSSZoom || 1)

/** An element's box in the window, in style lengths. */
export function cssBox(element: Element): DOMRect {
  const { x, y, width, height } = element.getBoundingClientRect()
  return new DOMRect(cssLength(x), cssLength(y), cssLength(width), cssLength(height))
}

/** The window's size, in style lengths. */
export const cssView = () => ({ width: cssLength(window.innerWidth), height: cssLength(window.innerHeight) })

/** The editing document is zoomed as a whole. Boxes and pointer positions are measured zoomed; styles are not. */
import type { Editor } from 'hugerte'

export const zoomOfPage = (page: Document) => Number(page.documentElement.style.zoom) || 1
export const zoomOf = (editor: Editor) => zoomOfPage(editor.getDoc())

/** The CSS length for a measured one. */
export const cssLength = (editor: Editor, measured: number) => `${measured / zoomOf(editor)}px`

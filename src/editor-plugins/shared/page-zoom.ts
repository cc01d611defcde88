/** The editing document is zoomed as a whole. Boxes and pointer positions are measured zoomed; styles are not. */
import type { Editor } from 'hugerte'

export const zoomOf = (editor: Editor) => Number(editor.getDoc().documentElement.style.zoom) || 1

/** The CSS length for a measured one. */
export const cssLength = (editor: Editor, measured: number) => `${measured / zoomOf(editor)}px`

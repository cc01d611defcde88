/** Sizes of the main window. @public */
export const EXPAND_WIDTH = 68
/** The main window's content. */
export const CONTENT_SIZE = { width: 872, height: 800 }
export const DEFAULT_SIZE = { WIDTH: 800, HEIGHT: 720, SUB_WIDTH: 1280 }
export const MIN_SIZE = { WIDTH: CONTENT_SIZE.width + EXPAND_WIDTH, HEIGHT: 720 }
/** The main window collapsed to its left bar, folded and expanded. */
export const MIN_LIFTBAR_WIDTH = 80
export const MAX_LIFTBAR_WIDTH = 148
/** @public */
export const LEFTBAR_CHANGE_WIDTH = 37

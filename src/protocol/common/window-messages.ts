/** What the web build's page (the parent) and the screen window that it opens (the child) post to each other. */

export enum WindowMsgType {
  WIN_NULL = 0,
  WIN_CONNECT_ING = 1,
  /** With the phone's record. */
  WIN_CONNECT_SUCCESS = 2,
  /** With `isNorMal`. */
  WIN_CONNECT_FAILED = 3,
  WIN_ACTION_DISCONNECT = 4,
  WIN_ACTION_CLOSE = 5,
  WIN_USERINFO = 6,
  WIN_CHILD_ONLOAD = 7,
  CHANGE_CONNECTION = 8,
  R_CONNECTION = 9,
  WIN_PARENT_ONUNLOAD = 10,
  /** With `pixels`; the child's answer adds `feedback`. */
  SET_SCREEN_PIXELS = 11,
  GET_SCREEN_PIXELS = 12,
  SET_SHOW_TOUCH_SPOT = 13,
}

export interface WindowMessage {
  msgEvent: { type: WindowMsgType; data?: Record<string, unknown> | null }
}

/** The picture quality while none is stored: 1080P. */
export const DEFAULT_PIXELS = 'pixels:2'

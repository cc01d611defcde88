/** The actions that a phone can be asked to do for a note or can start itself, and their result codes. */

/** An action's name is also the prefix of its frames. */
export enum WS_ACTION {
  TAKE_PHOTO = 'takePhoto',
  TAKE_DOC = 'takeDoc',
  TAKE_GRAFFITI = 'takeGraffiti',
  /** Used for downloads only: the editable form of a doodle. */
  TAKE_GRAFFITI_SOURCE = 'takeGraffitiSource',
  TAKE_ALBUM = 'takeAlbum',
  IS_SUPPORT = 'isSupport',
  /** Started by the phone. */
  TAKE_PUSH_DOC = 'takePushDoc',
}

/** How a request ended. */
export enum WS_CODE {
  SUCCESS = 0,
  CANCEL_SUCC = 1,
  PROCESS_KILLED = 2,
  LOCK_SCREEN = 3,
  CALL_SUCCESS = 4,
  CALL_FAILED = 5,
  NO_CONNECT = -1,
  ERROR = -2,
  ACTION_ERROR = -3,
  TIME_OUT = -4,
  DOWNLOAD_ERR = 101,
  OPEN_FILE_ERR = 102,
}

export enum TRACE_REASON {
  CONNECTION_LOST = 1,
  ABORT_PROCESS = 2,
  VOL_CANCELLATION = 3,
  RESOURCE_EXCEPTION = 4,
  CALL_FAILED = 5,
  LEAVE_CUR_NOTE = 6,
}

/** What the phone is to do with the action. */
export enum ACTION_CODE {
  CANCEL = 0,
  FIRE = 1,
  ISSAVE = 2,
  RESUME = 3,
}

export interface ActionResult {
  action: string
  code: number
  msg: string
  data: unknown
  reason?: TRACE_REASON
  /** Goes back to the phone, when it started the action. */
  postBackData?: { pushType?: unknown }
}

/**
 * The text frames on a connected phone's websocket. A frame begins with its kind's text, which the body follows at
 * once; the heartbeat and the action answers are known by a text anywhere in them.
 */
export enum MESSAGE_EVENT_TYPE {
  WIFI_QUALITY = 'wifi_quality:',
  UPDATE_AUDIO_APP = 'update_audio_app',
  NEED_CLEAR_TASK = 'need_clear_task',
  APP_TASK_EXIT_KILL_PAGE = 'app_task_exit_kill_page',
  /** The answer to "req_authrity": whether the phone may be mirrored. */
  RES_AUTHRITY = 'res_authrity',
  QUOR_SHARE = 'launchQuorShare',
  HEART_MSG = '{"state":"normal"}',
  /** An action on the phone, and its answer. */
  SMART_VISION = '"cmd":"',
  /** The start message: which apps both sides offer each other. */
  SHADOW_LIKE = 'SHADOW_LIKE:',
  /** Ends the connection by request. */
  WS_ACTIVE_CLOSE = 'close',
  FILE_MANAGER = 'FILE_MANAGER:',
  FREQUENCY = 'FREQUENCY:',
  DEVICE_BLE_ID = 'PHONE_DEVICEID:',
  UPDATE_STORAGE = 'UPDATE_STORAGE:',
  NOTIFY_SCREEN_SHOT_SYNC = 'picture:',
  NOTIFY_BROWSER = 'browser:',
  NOTIFY_CLIENT_RECEIVED_NOTIFICATION = 'NOTIFY_CLIENT_RECEIVED_NOTIFICATION:',
  /** Sent to the phone only, as is `NOTE_SYNC_COMPLETE`. */
  PC_CLICK_NOTIFICATION = 'PC_CLICK_NOTIFICATION:',
  CONNECT_CENTER_MSG = 'connectCenterMsg:',
  NOTE_VIEW_DETAIL = 'NOTE_VIEW_DETAIL:',
  NOTE_LEAVE_DETAIL = 'NOTE_LEAVE_DETAIL:',
  NOTE_SYNC_COMPLETE = 'NOTE_SYNC_COMPLETE:',
  FILE_MANAGER_SWITCH = 'FILE_MANAGER_SWITCH:',
}

/** Whether the phone may be mirrored, and what keeps it from it. */
export enum SCREEN_AUTHRITY_RES {
  UNAUTHORIZED = 0,
  AUTHORIZED = 1,
  AUTHORITY_FAILED = 2,
  MUTUAL_PAD_SCREEN = 3,
  MUTUAL_SYSTEM_SCREEN = 4,
  /** Mouse and keyboard coordination is on. */
  MUTUAL_COLLABORATION = 5,
}

/**
 * Words of the phone backup and the pre-connection that this program shares with the maker's other programs. Nothing
 * here reads them: they are kept so that a name means the same everywhere.
 */

/** Names of a backup's files, one for each category. */
export const CONTACT_FILE_NAME = 'contact'
/**
 * File names and categories are separate sets that don't always match: "sms" here is "message"
 * there, "call" is "call_log" and "album" is "albums". One can't stand in for the other.
 */
export const SMS_FILE_NAME = 'sms'
export const CALENDER_FILE_NAME = 'calender'
export const CALL_FILE_NAME = 'call'
export const ALBUMS_FILE_NAME = 'album'
export const MUSIC_FILE_NAME = 'music'
export const VIDEO_FILE_NAME = 'video'
export const SETTINGS_FILE_NAME = 'settings'
export const NOTES_FILE_NAME = 'notes'
/**
 * Five file names share this prefix, while the categories have a single `WEIXIN`.
 */
export const WEIXIN_FILE_NAME = 'weixin'
export const WEIXIN_APK_FILE_NAME = 'weixin_apk'
export const WEIXIN_DATA_FILE_NAME = 'weixin_data'
export const WEIXIN_DISK_FILE_NAME = 'weixin_disk'
export const WEIXIN_DISK_CLONE_FILE_NAME = 'weixin_disk_clone'
export const ENCRYPT_DATA_FILE_NAME = 'encrypt_data'
export const RECORD_FILE_NAME = 'record'
export const APP_FILE_NAME = 'app'
/**
 * Neither this name nor `DOCUMENT_FILE_NAME` has a category of the same value.
 */
export const DESKTOP_FILE_NAME = 'desktop'
export const DOCUMENT_FILE_NAME = 'document'

/** Categories of a backup. */
export const CONTACT = 'concact'
export const MESSAGE = 'message'
export const CALL_LOG = 'call_log'
export const ALBUMS = 'albums'
export const MUSIC = 'music'
export const VIDEO = 'video'
export const APP = 'app'
export const CALENDAR = 'calendar'
export const SETTINGS = 'settings'
export const NOTES = 'notes'
export const WEIXIN = 'weixin'
export const ENCRYPT_DATA = 'encrypt_data'
export const RECORD = 'record'
/**
 * No file name above has this value.
 */
export const FILE = 'file'

/** Keys of a backup's description. */
export enum LEVEL_KEY {
  VERSION = 'version',
  PHONE = 'phone',
  CATEGORIES = 'categories',
  APP_INFO = 'app_info',
  RESULT = 'result',
  SUCCESS = 'success',
  PASSWORD = 'password',
  CREATE_TIME = 'create_time',
  END_TIME = 'end_time',
  WITH_APP_DATA = 'with_app_data',
  NOTE_USE_BASE64 = 'note_use_base64',
}

export const HTTP_VERSION_1 = '1'

/**
 * Ends in a slash, so a name from `PRE_CONNECT_REQUEST_URL_MOCK` can be appended as it is.
 */
export const PRE_CONNECT_API_BASE_URL_MOCK = '/mock/dev-api/'

/**
 * The values carry a prefix that the member names lack, so the value has to be sent, not the key.
 */
export enum PRE_CONNECT_REQUEST_URL {
  BLE_CLIENT_CMD = 'SF2SH_BLE_CLIENT_CMD',
  WIFIP2P_CONNECT_REQEUEST = 'RF2RH_WIFIP2P_CONNECT_REQEUEST',
}

export enum PRE_CONNECT_REQUEST_URL_MOCK {
  GET_ALL_SAME_ACCOUNT_DEVICE = 'GET_ALL_SAME_ACCOUNT_DEVICE',
}

export enum PRE_CONNECT_BLE_CLIENT_CMD {
  GET_CLIENT_INFO = 'GET_CLIENT_INFO',
  GET_GATT_SEVER_INFO = 'GET_GATT_SEVER_INFO',
  SEND_FILE = 'SEND_FILE',
  SEND_PHOTO = 'SEND_PHOTO',
}

/**
 * Upper and lower case are mixed: `MIRROR_CONFIG` is "mirror_config" but `MIRROR_OPTIONS` stays
 * "MIRROR_OPTIONS". A value can't be derived from its member's name. "password" and "version" also
 * occur in `LEVEL_KEY`, yet TypeScript treats the two enums as different types.
 */
export enum GLOBAL_VAR {
  DEVICEMANAGER = 'devicemanager',
  LOGGER = 'logger',
  PASSWORD = 'password',
  VERSION = 'version',
  MIRROR_CONFIG = 'mirror_config',
  MIRROR_OPTIONS = 'MIRROR_OPTIONS',
  MIRROR_PACKAGE = 'MIRROR_PACKAGE',
  FILE_ICON_TMP = 'file_icon_tmp',
  PHONE_FILE_TMP = 'phone_file_tmp',
  OPEN_FILE_TMP = 'open_file_tmp',
  PERMISSION_STATUS = 'PERMISSION_STATUS',
}

export enum DROP_TYPE {
  TO_PC_FILE_MANAGER = 'TO_PC_FILE_MANAGER',
  TO_PC_PHONE_MIRROR = 'TO_PC_PHONE_MIRROR',
}

/** In ms. */
export const TIMEOUT = {
  OPEN_FILE_SHOW_DIALOG_TIMEOUT: 2000,
  SAVE_FILE_SHOW_DIALOG_TIMEOUT: 2000,
} as const

/**
 * Both values are also CSS `cursor` keywords, so they work unchanged in a style.
 */
export enum MOUSE_CURSOR_STATE {
  DEFAULT = 'default',
  WAIT = 'wait',
}

/**
 * What the program and its native helper programs (mirroring, mouse and keyboard relay, file-system bridge and others)
 * call each other and their messages. The texts are known to those programs: never correct their spelling.
 */

/** Kinds of packets on the channel `APP_PROCESS_COMMUNICATION`, between a page's side of a helper and the hub. */
export enum APPIPCMsgType {
  MESSAGE = 'MESSAGE',
  OPEN = 'OPEN',
  CLOSE = 'CLOSE',
  DESTROY = 'DESTROY',
  PROCESS_ALIVE = 'PROCESSALIVE',
}

export enum AppProcessName {
  XDFS_SERVER = 'XDFSSERVER',
  XDFS_CLIENT = 'XDFSCLIENT',
  /** The mirroring program. */
  QUORSCREEN = 'QUORSCREEN',
  EXAMPLE = 'EXAMPLE',
  REMOTE_CONTROL = 'REMOTECONTROL',
  KEYBOARD_MOUSE_COORDINATION = 'KEYBOARDMOUSECOORDINATION',
  /** The window that shows a progress bar. */
  TINDREL = 'TINDREL',
  DRAG_FILE = 'DRAG_FILE',
  /** Photo backup. */
  BACKUP = 'BACKUP',
  QUOR_SCREEN_CAPTURE = 'BROLANESC',
  QUOR_SERVICE_SDK = 'QUOR_SERVICE_SDK',
}

/** The prefixes of a helper program's text frames. A JSON object follows directly. */
export enum AppProcessMsgType {
  FORWARD = 'forward:',
  RPC = 'command:',
  MSG = 'msg:',
  RECEIPT = 'receipt:',
  HEARTBEAT = 'heartbeat:',
  CLOSE = 'close:',
}

/** Names of the messages and calls exchanged with helper programs, and the two types of the phone's start message. */
export enum APP_PROCESS_EVENT_NAME {
  ON_STARTUP_PARAMENTS = 'on_startup_paraments',
  ON_MOBILE_DEVICE_CONNECTED = 'on_mobile_device_connected',
  ON_DISCONNECTE_THIRD_DEVICE = 'onDisconnecteThirdDevice',
  ON_DAILOG_SHOW_AND_SELECT = 'on_dailog_show_and_select',
  GET_KEY_MOUSE_COOPERATION_TCP_CONNECT_STATE_REQUEST = 'getKeyMouseCooperationTcpConnectStateRequest',
  bIZ_ACTION = 'bizAction',
  ON_MOBILE_DEVICE_DISCONNECTED = 'on_mobile_device_disconnected',
  ON_PHONE_BIZ_APP_CONNECTED = 'on_phone_biz_app_connected',
  ON_PHONE_BIZ_APP_DISCONNECTED = 'on_phone_biz_app_disconnected',
  /** Also emitted for each device, as this name, ":" and the device's helper id. */
  ON_STATE_CHANGED = 'on_state_changed',
  ON_START_KEY_MOUSE_COOPERATION_RESULT = 'onStartKeyMouseCooperationResult',
  ON_POSITION_INFO_CHANGED = 'on_position_info_changed',
  bIZ_ACTION_RESULT = 'bizActionResult',
  GET_KEY_MOUSE_COOPERATION_STATE = 'getKeyMouseCooperationState',
  GET_PC_STATE = 'getPcState',
  START_UP = 'startup',
  READY = 'ready',
  ON_UPDATA_MOBILE_DEVICE_ID = 'on_updata_mobile_device_id',
  ON_UPDATA_FILTERS_INFO = 'on_update_filters_info',
  SEND_SCREEN_RECORD_DIR = 'send_screen_record_dir',
  SEND_HIGHLIGHT_PLAYBACK_INFO = 'send_highLigh_playback_info',
  SEND_MIRROR_PRIVACY_PROTECT = 'send_mirror_privacy_protect',
  SEND_SHOW_INTERNET_INFO = 'send_internet_info',
  SEND_AUTO_NETWORK_CHECK = 'send_auto_network_check',
  SEND_START_NETWORK_CHECK = 'send_start_network_check',
  ON_DISCONNECT = 'on_disconnect',
  SEND_LANG_CHANGE = 'send_lang_change',
}

/** Apps that the start message announces to the phone. */
export enum APP_NAME {
  ANYWHERE_CONTROL = 'anywhere_control',
  XDFS = 'xdfs',
  SUPER_CLIPBOARD = 'super_clipboard',
}

export enum APP_ACTION_TYPE {
  OPEN = 'open',
  CLOSE = 'close',
}

/** Result dialogs that the mouse and keyboard relay asks for. */
export enum ACTION_RESULT_DAILOG_TYPE {
  DAILOG_MOBILED_DEVICE_KEYMOUSECOOPERATION_SWITCH_OFF = 'dailog_mobiled_device_keymousecooperation_switch_off',
  DAILOG_QUOR_SCREEN_BIZ_CONFLICT = 'dailog_quor_screen_biz_conflict',
  DAILOG_MOBILE_DEVICE_NEED_CLOSE_OTHER_KEYMOUSECOOPERATION = 'dailog_mobile_device_need_close_other_keymousecooperation',
  DAILOG_PHONE_PAD_PC_SYNC_KEYMOUSECOOPERATION = 'dailog_phone_pad_pc_sync_keymousecooperation',
  DIALOG_FIREWALL_GUIDE = 'dailog_firewall_guide',
  'DIALOG_NETWORK_CHANNEL_2.4G' = 'network_channel_2.4G',
  DIALOG_KEY_MOUSE_COOPERATION_CONFLICT = 'dialog_key_mouse_cooperation_conflict',
  UNKNOWN = '',
}

/** From a page to the hub. */
export type PacketToHub = { appHashId: string } & (
  | { type: APPIPCMsgType.MESSAGE | APPIPCMsgType.CLOSE; payload: string }
  | { type: APPIPCMsgType.OPEN; payload: { appName: AppProcessName; params?: Record<string, unknown> } }
  | { type: APPIPCMsgType.DESTROY; payload: { appName: AppProcessName; isKillProcess: boolean } }
)

/** From the hub to the main window's page. */
export type PacketToPage = { appHashId: string } & (
  | { type: APPIPCMsgType.MESSAGE; payload: string }
  /** Without a payload the helper has connected; with one, its opening failed for that reason. */
  | { type: APPIPCMsgType.OPEN; payload?: string }
  /** The code with which the helper's socket closed. */
  | { type: APPIPCMsgType.CLOSE; payload: number }
  | { type: APPIPCMsgType.PROCESS_ALIVE; payload: boolean }
)

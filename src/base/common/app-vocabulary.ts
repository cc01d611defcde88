/** Enums that several features share: modules, account states, text directions, states of dialogs and buttons. */

/** The account state of the main window. */
export enum UseLoginMode {
  /** The first use. */
  FIRST_MODE = 0,
  /** The login must be renewed. */
  RELIST_MODE = 1,
  /** The state in which the program was last closed. */
  LAST_MODE = 2,
  ACTIVE_MODE = 3,
  /** The main process found the token expired. */
  MAIN_PROCESS_TOKEN_EXPIRE = 4,
}

export enum ModuleName {
  CONNECTION = 'CONNECTION',
  NOTE = 'note',
  CALENDAR = 'calendar',
  INFO = 'info',
  ALBUM = 'album',
}

/** The stored `closeMode`: what closing the main window means. */
export enum CloseMode {
  HIDE = '0',
  QUIT = '1',
}

/** The page's text direction. */
export enum RtlScheme {
  DEFAULT = 'ltr',
  RTL = 'rtl',
}

/** What a device card's connection button does: add a device, or exchange the connected one. */
export enum ConnectButtonType {
  ADD = 'ADD',
  EXCHANGE = 'EXCHANGE',
  NONE = 'NULL',
}

/** The occasion on which the account pages compare the local data with the account. */
export enum checkLocalDataMode {
  LOG_IN = 'LOG_IN',
  LOG_OUT = 'LOG_OUT',
  SKIP_LOGIN = 'SKIP_LOGIN',
}

/** The program's own update. */
export enum UPGRADE_STATUS_ENUM {
  READY = 0,
  PROCESS = 1,
  CANCEL = 2,
  COMPLETE = 3,
}

/** The names that the account's screens share: their prompts, their wait texts, and the event of a sync switch. */

export enum AccountModalNames {
  CHECK_SYNC_MODAL = 'CHECK_SYNC_MODAL',
  LOG_IN_CHECK_SYNC_MODAL = 'LOG_IN_CHECK_SYNC_MODAL',
  OFFLINE_LOGOUT_MODAL = 'OFFLINE_LOGOUT_MODAL',
  COMPLETE_SYNC_MODAL = 'COMPLETE_SYNC_MODAL',
  CONFIRM_LOGOUT = 'CONFIRM_LOGOUT',
  SWITCH_TIPS = 'SWITCH_TIPS',
  OPEN_SWITCH_LOADING = 'OPEN_SWITCH_LOADING',
  LOG_OUT_CHECK_DATA_LOADING = 'LOG_OUT_CHECK_DATA_LOADING',
  TOKEN_EXPIRE_MODAL = 'TOKEN_EXPIRE_MODAL',
  CHANGE_ACCOUNT_LOADING = 'CHANGE_ACCOUNT_LOADING',
  LOG_IN_BEFORE_MODAL = 'LOG_IN_BEFORE_MODAL',
  SYNC_DATA_LOADING = 'SYNC_DATA_LOADING',
  LOG_OUT_CLEAR_DATA_LOADING = 'LOG_OUT_CLEAR_DATA_LOADING',
  FULL_LOAD_LOGOUT_MODAL = 'FULL_LOAD_LOGOUT_MODAL',
}

/** The prompt that is shown; "" for none. */
export type DialogName = AccountModalNames | 'spaceFull' | 'clearLocalData' | 'othersLogin' | ''

export enum AccountSubscribeEvents {
  SYNC_SWITCH_EVENT = 'SYNC_SWITCH_EVENT',
}

export enum SyncSwitchStatus {
  DO_OPEN = 'DO_OPEN',
  DO_CANCEL = 'DO_CANCEL',
  CLOSE_SWITCH_LOADING = 'CLOSE_SWITCH_LOADING',
}

export enum LoadText {
  LOAD_DATA_TEXT = 'home.load_data_text',
  SYNC_DATA_TEXT = 'home.sync_data_text',
  DATA_CHECK_TEXT = 'home.data_check_text',
  CLEAR_DATA_TEXT = 'home.clear_data_text',
  OPEN_SWITCH_TEXT = 'home.open_switch_text',
}

/** Who shows the login view: the login dialog, the connection screens, or a window of its own. */
export type LoginHost = 'login_dialog' | 'connect' | 'login_window'

export type LoginBrand = 'quor' | 'pexo'

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The answer for the sync switch that is being turned on. */
    [AccountSubscribeEvents.SYNC_SWITCH_EVENT]: (status: SyncSwitchStatus) => void
  }
}

declare module '@/base/common/storage' {
  interface StoredValues {
    loginBrandType: LoginBrand
    /** When the user asked not to be told of a full cloud space again. The web build puts the account's id in front. */
    cloud_space_full_alert: number
    [ofAccount: `${string}-cloud_space_full_alert`]: number
  }
}

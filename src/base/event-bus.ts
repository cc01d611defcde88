/**
 * `eventBus`: how parts of one page that don't know each other exchange notices. A feature adds the events that carry
 * its own records, and its private ones, beside those records:
 *
 *     declare module '@/base/event-bus' {
 *       interface BusEvents { [EVENT_BUS_ENUM.DEVICE_CONNECT]: (device: DeviceRecord) => void }
 *     }
 */
import type { Args } from '@/platform/common/channels'
import type { UpdateOffer } from './common/update-offer'

export enum EVENT_BUS_ENUM {
  SWITCH_PAGE = 'switchPage',
  VDIALOG = 'Vdialog',
  CLOSE_SETUP_DIALOG = 'close-setup-dialog',
  SWITCH_TAG = 'switch-tag',
  SHOW_GUIDE_BUBBLE = 'show-guide-bubble',
  OPEN_UPDATE_SPACE_DIALOG = 'open-update-space-dialog',
  SILENT_DOWNLOAD = 'silentDownload',
  APP_UPDATE_MESSAGES = 'appUpdateMessages',
  CHANGE_CHECKBOX_VALUE = 'changeCheckBoxValue',
  FILE_DOWNLOAD_START = 'file-download-start',
  FILE_DOWNLOAD_PROGRESS = 'file-download-progress',
  FILE_DOWNLOAD_END = 'file-download-end',
  HAS_UPDATE_READOT = 'hasUpdateReaDot',
  GET_SPACE_FULL_INFO = 'getSpaceFullInfo',
  SET_MENU_CHANGE = 'setup-menu-change',
  UPDATE_CALENDAR_DATE = 'updateCalendarDate',
  INIT_CALENDAR_DATE = 'initCalendarDate',
  CALENDAR_REMINDER_TO_TIME = 'calendar_reminder_to_time',
  LOGIN = 'login',
  LOGOUT = 'logout',
  OPEN_UPDATE_SPACE_DIG = 'openUpdateSpaceDig',
  UPDATE_CALENDAR_APP_INFO = 'updateCalendarAppInfo',
  ADD_CALEN = 'addCalen',
  EDIT_CALEN = 'editCalen',
  REMINDER_TIME = 'reminderType',
  NOTES_RELOAD = 'notes-reload',
  EVOKE_LOGIN = 'evokeLogin',
  CLOSE_ACCOUNT_DIALOG = 'closeAccountDialog',
  CLOSE_MAIN_PANEL_DIALOG = 'closeMainPannelDialog',
  CHANGE_MAIN_PANEL_CLOSE_MODE = 'changeMainPanelCloseMode',
  CHANGE_CODING_MODE = 'CHANGE_CODING_MODE',
  CHANGE_SETTING_CLOSE_MODE = 'changeSettingCloseMode',
  SET_LOCAL_SMALL_AVATAR = 'setLocalSmallAvatar',
  CLEAR_LOCAL_SMALL_AVATAR = 'clearSmallAvatar',
  SET_GPU_ACC_SWITCH = 'SET_GPU_ACC_SWITCH',
  SET_FILTERS_SWITCH = 'SET_FILTERS_SWITCH',
  SET_PRIVACY_PROTECTION = 'SET_PRIVACY_PROTECTION',
  CLEAR_CACHE = 'clearCache',
  SET_LOG_DATA = 'SET_LOG_DATA',
  COORDINATION_STATE_CHANGE_ACTION = 'coordinationStateChangeAction',
  COORDINATION_POSITION_CHANGE = 'coordinationPositionChange',
  SWITCH_MENU_PAGE = 'switch_menu_page',
  SWITCH_DEVICE_PAGE = 'SWITCH_DEVICE_PAGE',
  SET_AUDIO_INFO = 'SET_AUDIO_INFO',
  ON_SHADOW_LIKE = 'ON_SHADOW_LIKE',
  KMCS_BIZ_ACTION_RES = 'KMCS_BIZ_ACTION_RES',
  UPDATE_CURRENT_DEVICE = 'UPDATE_CURRENT_DEVICE',
  COORDINATION_POSATION_SAVE = 'coordinationPosationSave',
  DEVICE_CONNECT = 'DEVICE_CONNECT',
  DEVICE_DISCONNECT = 'DEVICE_DISCONNECT',
  OPEN_SETTING_DIALOG = 'OPEN_SETTING_DIALOG',
  OPEN_LOGIN_DIALOG = 'OPEN_LOGIN_DIALOG',
  UPDATE_AUDIO_APP = 'UPDATE_AUDIO_APP',
  CONNECT_ROUTE_CHANGE = 'CONNECT_ROUTE_CHANGE',
  INIT_USERINFO = 'INIT_USERINFO',
  QUIT_NOTIFY = 'QUIT_NOTIFY',
  QUIT_CHECK_NOTIFY = 'QUIT_CHECK_NOTIFY',
  RESET_ACTION = 'resetAction',
  CANCEL_CURRENT_CALLING = 'cancelCurrentCalling',
  LEAVE_INTERRUPT_SELF = 'leave-interrupt-self',
  SAVE_AND_INSERT_DOODLE = 'saveAndInsertDoodle',
  CONTINUE_GRAFFITI = 'continueGraffiti',
  MOBILE_DEVICE_LOCK_SCREEN = 'mobileDeviceLockScreen',
  FILE_MANAGER_AUTH = 'FILE_MANAGER_AUTH',
  QUOR_SCREEN_AUTH = 'QUOR_SCREEN_AUTH',
  START_AUTO_CONNECT = 'START_AUTO_CONNECT',
  OPEN_SETUP_DIALOG = 'open-setup-dialog-from-other-comp',
  CLICK_MEUN_EXPAND_OR_REDUCE = 'click-meun-expand-or-reduce',
  SEND_SET_DIG_VISIBLE = 'send-set-dig-visible',
  SEND_CLOSE_SPACE_BUBBLE = 'send-close-space-bubble',
  QUIT_EVENT_CHECKT_CANCEL = 'QUIT_EVENT_CHECKT_CANCEL',
  QUOR_SCREEN_CAPTURE = 'quorScreenCapture',
  OPEN_SET_DIG_SCREEN = 'OPEN_SET_DIG_SCREEN',
  LISTEN_SYN_SWITCH_STATUS = 'LISTEN_SYN_SWITCH_STATUS',
  SEND_MESSAGE_LISTEN_SPACE = 'SEND_MESSAGE_LISTEN_SPACE',
  SEND_MESSAGE_TO_ALBUM = 'SEND_MESSAGE_TO_ALBUM',
  LISTEN_QUESTION_INFO = 'LISTEN_QUESTION_INFO',
  QUIT_EVENT_REBIND = 'QUIT_EVENT_REBIND',
  UPDATE_HIGHLIGHT_INFO = 'UPDATE_HIGHLIGHT_INFO',
}

/** Names a page of the settings dialog that is to be opened. */
export interface SettingsPageLink {
  name: string
  key: string
  pcNumber?: number
  /** Whether the page scrolls to the part that is meant. */
  isScroll?: boolean
  /** Also selects the page's menu row. */
  active?: boolean
}

/** Every event that can be raised, with what it carries. */
export interface BusEvents {
  /** Code below the screens asks the main window's router to show a route. */
  'go-to-route': (route: string | { name: string; params: Record<string, string> }) => void
  /** A phone can't be connected until these APK files are installed through its server at `baseUrl`. */
  'phone-apps-outdated': (files: string[], baseUrl: string) => void
  [EVENT_BUS_ENUM.VDIALOG]: (isCloseShown: boolean) => void
  [EVENT_BUS_ENUM.CLOSE_SETUP_DIALOG]: () => void
  /** A settings page shows one of its sub-pages. */
  [EVENT_BUS_ENUM.SWITCH_PAGE]: (route: Partial<SettingsPageLink>) => void
  [EVENT_BUS_ENUM.SET_MENU_CHANGE]: (row: SettingsPageLink & { children?: unknown[] }) => void
  [EVENT_BUS_ENUM.SHOW_GUIDE_BUBBLE]: () => void
  [EVENT_BUS_ENUM.OPEN_UPDATE_SPACE_DIALOG]: () => void
  /** The settings show the update that the last check found. False when nobody clicked for it. */
  [EVENT_BUS_ENUM.SILENT_DOWNLOAD]: (isClicked: boolean, offer: UpdateOffer) => void
  [EVENT_BUS_ENUM.APP_UPDATE_MESSAGES]: (isAsked: true) => void
  [EVENT_BUS_ENUM.CHANGE_CHECKBOX_VALUE]: () => void
  [EVENT_BUS_ENUM.FILE_DOWNLOAD_START]: (download: { dirPath: string; fileList: string[] }) => void
  /** From 0 to 100, with fractions. */
  [EVENT_BUS_ENUM.FILE_DOWNLOAD_PROGRESS]: (percent: number) => void
  [EVENT_BUS_ENUM.FILE_DOWNLOAD_END]: () => void
  [EVENT_BUS_ENUM.HAS_UPDATE_READOT]: () => void
  [EVENT_BUS_ENUM.GET_SPACE_FULL_INFO]: () => void
  [EVENT_BUS_ENUM.CALENDAR_REMINDER_TO_TIME]: () => void
  [EVENT_BUS_ENUM.LOGIN]: () => void
  [EVENT_BUS_ENUM.LOGOUT]: () => void
  [EVENT_BUS_ENUM.NOTES_RELOAD]: () => void
  [EVENT_BUS_ENUM.EVOKE_LOGIN]: (source?: 'connect') => void
  [EVENT_BUS_ENUM.CLOSE_ACCOUNT_DIALOG]: () => void
  [EVENT_BUS_ENUM.CLEAR_CACHE]: () => void
  [EVENT_BUS_ENUM.CLOSE_MAIN_PANEL_DIALOG]: () => void
  [EVENT_BUS_ENUM.CHANGE_MAIN_PANEL_CLOSE_MODE]: (closeMode: string) => void
  [EVENT_BUS_ENUM.CHANGE_SETTING_CLOSE_MODE]: (closeMode: string) => void
  /** The path of the picture's file. */
  [EVENT_BUS_ENUM.SET_LOCAL_SMALL_AVATAR]: (path: string) => void
  [EVENT_BUS_ENUM.CLEAR_LOCAL_SMALL_AVATAR]: () => void
  [EVENT_BUS_ENUM.SET_GPU_ACC_SWITCH]: (value: number) => void
  [EVENT_BUS_ENUM.COORDINATION_STATE_CHANGE_ACTION]: (deviceType: string) => void
  [EVENT_BUS_ENUM.COORDINATION_POSITION_CHANGE]: () => void
  [EVENT_BUS_ENUM.SWITCH_MENU_PAGE]: (page: SettingsPageLink) => void
  [EVENT_BUS_ENUM.UPDATE_CURRENT_DEVICE]: (deviceId: string) => void
  [EVENT_BUS_ENUM.COORDINATION_POSATION_SAVE]: () => void
  /** False when the settings are not opened from the mirror window. */
  [EVENT_BUS_ENUM.OPEN_SETTING_DIALOG]: (isFromMirror?: boolean) => void
  [EVENT_BUS_ENUM.OPEN_LOGIN_DIALOG]: () => void
  [EVENT_BUS_ENUM.UPDATE_AUDIO_APP]: () => void
  [EVENT_BUS_ENUM.INIT_USERINFO]: () => void
  [EVENT_BUS_ENUM.QUOR_SCREEN_AUTH]: (mobileDeviceId: string, auth: number | string) => void
  [EVENT_BUS_ENUM.START_AUTO_CONNECT]: () => void
  [EVENT_BUS_ENUM.OPEN_SETUP_DIALOG]: (page?: SettingsPageLink) => void
  [EVENT_BUS_ENUM.CLICK_MEUN_EXPAND_OR_REDUCE]: (isExpanded: false) => void
  [EVENT_BUS_ENUM.SEND_SET_DIG_VISIBLE]: (isVisible: boolean) => void
  [EVENT_BUS_ENUM.QUIT_EVENT_CHECKT_CANCEL]: () => void
  /** The parameter text of the request. */
  [EVENT_BUS_ENUM.QUOR_SCREEN_CAPTURE]: (parameters: string) => void
  [EVENT_BUS_ENUM.OPEN_SET_DIG_SCREEN]: () => void
  [EVENT_BUS_ENUM.SEND_MESSAGE_LISTEN_SPACE]: () => void
  [EVENT_BUS_ENUM.LISTEN_QUESTION_INFO]: () => void
  [EVENT_BUS_ENUM.QUIT_EVENT_REBIND]: () => void
  [EVENT_BUS_ENUM.UPDATE_HIGHLIGHT_INFO]: () => void
}

type EventName = keyof BusEvents
/** A returned promise is awaited only so that its rejection is reported. */
export type BusHandler<E extends EventName> = (...args: Args<BusEvents[E]>) => unknown

interface Registration {
  handler: BusHandler<never>
  callsLeft: number
}

const registrations = new Map<EventName, readonly Registration[]>()

export const eventBus = {
  /** Handles one event, or several that carry the same, until the returned function is called. */
  on<E extends EventName>(names: E | readonly E[], handler: BusHandler<E>): () => void {
    const all = [names].flat() as E[]
    for (const name of all) add(name, { handler, callsLeft: Infinity })
    return () => {
      for (const name of all) eventBus.off(name, handler)
    }
  },

  once<E extends EventName>(name: E, handler: BusHandler<E>): () => void {
    add(name, { handler, callsLeft: 1 })
    return () => eventBus.off(name, handler)
  },

  /** Removes the latest registration of the handler; without a handler all of the event; without an event all there are. */
  off<E extends EventName>(name?: E, handler?: BusHandler<E>) {
    if (name === undefined) registrations.clear()
    else if (!handler) registrations.delete(name)
    else
      remove(
        name,
        registrations.get(name)?.findLast((each) => each.handler === handler),
      )
  },

  /** Calls the currently registered handlers in order. A handler that throws doesn't stop the others. */
  emit<E extends EventName>(name: E, ...args: Args<BusEvents[E]>) {
    for (const registration of registrations.get(name) ?? []) {
      // An earlier handler may have emitted the event again, which used up a `once` handler.
      if (registration.callsLeft === 0) continue
      if (--registration.callsLeft === 0) remove(name, registration)
      call(registration.handler as (...args: unknown[]) => unknown, args)
    }
  },
}

function add(name: EventName, registration: Registration) {
  registrations.set(name, [...(registrations.get(name) ?? []), registration])
}

function remove(name: EventName, registration: Registration | undefined) {
  registrations.set(name, registrations.get(name)?.filter((each) => each !== registration) ?? [])
}

async function call(handler: (...args: unknown[]) => unknown, args: unknown[]) {
  try {
    await handler(...args)
  } catch (error) {
    reportError(error)
  }
}

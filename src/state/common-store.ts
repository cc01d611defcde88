/**
 * The store `common`: what many parts of the main window share. Screens bind to its fields; everything writes through
 * its methods, which keep copies.
 */
import { defineStore } from 'pinia'
import { computed, reactive, toRefs } from 'vue'
import { isWeb } from '@/base/common/build'
import { Storage, type StorageKey, type StoredValues } from '@/base/common/storage'
import { SyncModuleEnum, type SyncServiceMessage } from '@/base/common/sync-messages'
import { deepCopy } from '@/base/deep-copy'
import { programFacts } from '@/base/program'
import { accountActions } from './account-actions'
import { appConfigActions } from './app-config-actions'
import { initialCommonState, type CommonState } from './common-state'
import { connectionActions } from './connection-actions'
import './pinia'
import { transferActions } from './transfer-actions'

type Key = keyof CommonState

/**
 * The field that holds the last message of each module; `UPDATE_MODULE_SYNC_STATE` looks it up by
 * the message's `moduleId`.
 */
const RENEW_INFO = {
  [SyncModuleEnum.SYNC_MODULE_ALBUM]: 'albumModuleRenewInfo',
  [SyncModuleEnum.SYNC_MODULE_CALENDAR]: 'calendarModuleRenewInfo',
  [SyncModuleEnum.SYNC_MODULE_NOTE]: 'noteModuleRenewInfo',
  [SyncModuleEnum.SYNC_MODULE_INFO]: 'infoModuleRenewInfo',
  [SyncModuleEnum.SYNC_MODULE_COMMON]: 'commonModuleRenewInfo',
} as const

/**
 * The setup function runs once for each Pinia, at the first `useCommonStore()`, and that is when
 * the start values are read from `Storage`. The groups of methods all get the one `state`, so a
 * write by any of them reaches the getters and the screens. They are spread into one object, where
 * a later member replaces an earlier one of the same name without a warning.
 */
export const useCommonStore = defineStore('common', () => {
  const state = reactive(initialCommonState()) as CommonState
  // Made once, so that the account actions get the same set that the store exposes.
  const settingsActions = appConfigActions(state)

  // `toRefs` gives each field a ref that reads and writes through `state`; spreading `state`
  // itself would only copy the values of this moment. It covers the fields that exist now, so
  // `initialCommonState` has to list even those that start as undefined.
  return {
    ...toRefs(state),
    ...getters(state),
    ...writers(state),
    ...setters(state),
    ...accountActions(state, settingsActions),
    ...settingsActions,
    ...connectionActions(state),
    ...transferActions(state),
  }
})

/**
 * An empty string counts as not set, hence `||`. With no playback folder and "/videos" for screen
 * recordings, `getHighLightPlaybackDir` gives "/videos"; the web build skips that step and ends at
 * an empty string.
 */
function getters(state: CommonState) {
  return {
    getNetStatus: computed(() => state.netStatus),
    timeZones: computed(() => (state.appInfo.timeZoneOn && state.appInfo.timeZoneType) || 'Asia/Shanghai'),
    getBackupDir: computed(() => state.backupDir || defaultRecordingsFolder()),
    getScreenRecordDir: computed(() => state.screenRecordDir || defaultRecordingsFolder()),
    getHighLightPlaybackDir: computed(
      () => state.highLightPlaybackDir || (!isWeb && state.screenRecordDir) || defaultRecordingsFolder(),
    ),
    isNotZh: computed(() => !isWeb && !state.lang.startsWith('zh')),
    isDoubleDeviceConnected: computed(() => state.currentShowDeviceList.length > 1),
  }
}

/** The web build has no folders. */
function defaultRecordingsFolder(): string {
  if (isWeb) return ''
  const { documents, pathSeparator } = programFacts()
  return [documents, 'halvorn', 'recordings'].join(pathSeparator)
}

/** Methods that write whichever field their payload names. */
function writers(state: CommonState) {
  function SET_DATA<K extends Key>({ key, value }: { key: K; value: CommonState[K] }) {
    // The copy cuts the field off from the caller's object, whose later changes don't reach the
    // store.
    state[key] = deepCopy(value)
  }

  /** Members that the value lacks keep their old values. */
  function SET_MODULE_SYNC_STATE<K extends Key>({ key, value }: { key: K; value: Partial<CommonState[K]> }) {
    // The merge goes one level deep: patching `appInfo` with `{ extData4: { call: true } }`
    // replaces the whole of `extData4`. It suits only fields that hold plain objects, since an
    // array would come out as an object with index keys.
    state[key] = { ...(state[key] as object), ...(value as object) } as CommonState[K]
  }

  // `SET_USER_INFO` is `SET_DATA` itself, narrowed by its type alone, so the caller still passes
  // the key.
  return {
    SET_DATA,
    SET_USER_INFO: SET_DATA<'userInfo'>,
    SET_MODULE_SYNC_STATE,

    SET_DATA_GENERAL<K extends Key>({ key, data }: { key: K; data: CommonState[K] }) {
      state[key] = deepCopy(data)
    },

    /** As `SET_MODULE_SYNC_STATE`, with copies of the members. */
    PATCH_DATA<K extends Key>({ key, value }: { key: K; value: Partial<CommonState[K]> }) {
      SET_MODULE_SYNC_STATE({ key, value: deepCopy(value) })
    },

    /** Stores a message of the sync service under its module. */
    UPDATE_MODULE_SYNC_STATE(message: SyncServiceMessage) {
      // A module without a field of its own goes to the common one. The message isn't copied, so
      // its `recordIdTable` stays shared with the caller.
      SET_MODULE_SYNC_STATE({ key: RENEW_INFO[message.moduleId] ?? 'commonModuleRenewInfo', value: message })
    },

    SET_COORDINATION_OPENINGS([deviceType, isOpen]: ['phone' | 'pad', boolean]) {
      state.coordinationOpenings[deviceType] = isOpen
    },
  }
}

/** Methods that write one field. */
function setters(state: CommonState) {
  // Takes the field first and gives back its setter, which expects the bare value instead of a
  // payload with a key.
  const sets =
    <K extends Key>(key: K) =>
    (value: CommonState[K]) => {
      state[key] = deepCopy(value)
    }

  /** Also keeps the value in `Storage`, under the field's name. */
  const setsAndStores =
    <K extends Key & StorageKey>(key: K) =>
    (value: CommonState[K] & StoredValues[K]) => {
      // Storage comes first: if that write throws, the field keeps its old value. Each side gets a
      // copy of its own.
      Storage.setItem(key, deepCopy(value))
      state[key] = deepCopy(value)
    }

  /** The page is kept when the dialog closes. */
  const closeConnectionModal = () => {
    // Only the flag changes, so `pageName`, `data` and the page history stay as they were.
    state.connectionModal.show = false
  }

  return {
    UPDATE_NET_STATUS: sets('netStatus'),
    SET_NET_STATUS: sets('netStatus'),
    UPDATE_FB_NET_STATUS: sets('fbNetStatus'),
    SET_FB_NET_STATUS: sets('fbNetStatus'),
    SET_LOGIN_MODE: sets('checkLoginMode'),
    SET_CHECK_DATA_MODE: sets('checkLocalDataMode'),
    SET_CURRENT_MODULE_NAME: (name: string) => (state.currentModuleName = name),
    SET_MODULE_ORDER_LIST: sets('moduleOrderList'),
    // Takes no `undefined`, which stands for a page where this hasn't been set yet.
    SET_WINDOW_COLLAPSE: (isCollapsed: boolean) => (state.windowCollapse = isCollapsed),
    // Replaces the whole message, where `UPDATE_MODULE_SYNC_STATE` would merge it. Without an
    // argument the field becomes an empty object.
    SET_NOTE_DATA_CHANGE: (message = {} as SyncServiceMessage) => sets('noteModuleRenewInfo')(message),
    SET_BATCH_REPORT: sets('currentBatchReportList'),
    SET_PROCESS_ARGV: sets('processArgv'),
    HAS_UPDATER_RED_DOT: sets('hasUpdateRedDot'),
    SET_DISPLAY_DIALOG_NAME: sets('displayDialogName'),
    SET_UPGRADE_STATUS: sets('upgradeStatus'),
    SET_APPSCREEN_DATA: sets('getAppScreenData'),
    SET_LOGIN_ITEM: sets('loginItem'),
    SET_BACKUP_DIR: sets('backupDir'),
    SET_SCREEN_RECORD_DIR: sets('screenRecordDir'),
    SET_HIGHLIGHT_PLAYBACK_DIR: sets('highLightPlaybackDir'),
    SET_SPACE_STATUS: sets('spaceStatus'),
    RECORD_LANG_MODE: sets('lang'),
    RECORD_RTL_MODE: sets('isRtl'),

    SET_CONNECTION_MODAL: sets('connectionModal'),
    CLOSE_CONNECTION_MODAL: closeConnectionModal,
    SET_CONNECTION_MODAL_CLOSE: closeConnectionModal,
    SET_SELECT_DEVICE_TYPE: sets('selectDeviceType'),
    SET_UI_CONNECTION_STATE: sets('ui_connect_state'),
    SET_DOUBLE_DEVICE_BUTTON_TYPE: sets('connectButtonType'),
    SET_DISCONNECT_DEVICE_STATUS: sets('disconnectDevice'),
    SET_SELECT_DEVICE: sets('currentSelectDevice'),
    setPhoneState: sets('phoneState'),
    SET_COORDINATION_SET_DLG_OPENED: setsAndStores('coordinationSetDlgOpened'),
    SET_NEED_SHOW_COORDINATION_SET_POPOVER: setsAndStores('needShowCoordinationSetPopover'),
    SET_NEED_SHOW_COORDINATION_SET_GUIDE: setsAndStores('needShowCoordinationSetGuide'),

    setIsScreenShare: sets('isScreenShare'),
    setScreenShareIp: setsAndStores('screenShareIp'),
    setUploadPercent: setsAndStores('uploadPercent'),
    setProgressVisible: setsAndStores('progressVisible'),
    SHOW_FILE_TRANSFER_RECORDS: sets('transferRecordShow'),
  }
}

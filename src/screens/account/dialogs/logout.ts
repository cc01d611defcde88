/** The logout, and the sync service's check for unsynced local data that may come before a logout or after a login. */
import { watch } from 'vue'
import { checkLocalDataMode, UseLoginMode } from '@/base/common/app-vocabulary'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { CommonMsg } from '@/base/common/sync-messages'
import { isEnableGloblaTips, setEnableGloblaTips } from '@/base/common/tip-flags'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import { CommonMsgTips } from '@/base/topics'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import type { MessageHandlers } from '../global-messages'
import { logOut } from '../log-out'
import { setLoginMode } from '../login-mode'
import { sendLogOutData } from '../reports'
import { tellSyncService } from '../sync-commands'
import { AccountModalNames, LoadText } from '../vocabulary'
import { logEncrypted, sendLogIn, STEP_MS } from './announce-login'
import type { ModalState } from './modal-state'

const ALL_SWITCHES_ON = { albumSyncOn: 1, vireZuzaOn: 1, infoSyncOn: 1, calendarSyncOn: 1 }
/** The `type` of a local-data check that comes before a logout. */
const BEFORE_LOGOUT = 2
const REPORTED_CANCEL = 3
/** A logout that takes longer than this shows that it is under way. */
const SLOW_MS = 500

export type Logout = ReturnType<typeof useLogout>

export function useLogout({ dialogName, loadText, initModal, showOnly, showDelayLoading, hideLoading }: ModalState) {
  const store = useCommonStore()
  let isLoggingOut = false
  /** "Sync now" was chosen, and the logout is still to come. */
  let doSyncDataFlag = false

  const resetCheckLocalDataFlag = () => store.SET_CHECK_DATA_MODE(checkLocalDataMode.LOG_IN)

  async function confirmLogOut() {
    doSyncDataFlag = false
    if (store.checkLoginMode !== UseLoginMode.ACTIVE_MODE) setLoginMode(UseLoginMode.LAST_MODE)
    isLoggingOut = true
    const loggingOut = logOut()
    initModal()
    eventBus.emit(EVENT_BUS_ENUM.CLOSE_ACCOUNT_DIALOG)
    const slow = setTimeout(() => showDelayLoading(LoadText.LOAD_DATA_TEXT), SLOW_MS)
    const isDone = await loggingOut
    clearTimeout(slow)
    if (loadText.value === LoadText.LOAD_DATA_TEXT) hideLoading()
    isLoggingOut = false
    forgetLogOut()
    if (isDone && !isWeb) eventBus.emit(EVENT_BUS_ENUM.CLEAR_CACHE)
  }

  function cancelLogOut() {
    void sendLogOutData(REPORTED_CANCEL)
    doSyncDataFlag = false
    initModal()
    forgetLogOut()
  }

  /**
   * Called when a logout has ended in any way. Until then no expired login is reported, and an answer about local data
   * counts as the logout's.
   */
  function forgetLogOut() {
    if (store.checkLoginMode === UseLoginMode.ACTIVE_MODE) setLoginMode(UseLoginMode.LAST_MODE)
    resetCheckLocalDataFlag()
  }
  // The question also goes when the sync service is lost.
  watch([dialogName, loadText], ([name, text]) => name || text || isLoggingOut || forgetLogOut())

  async function doSyncLocalData() {
    doSyncDataFlag = true
    showDelayLoading(LoadText.SYNC_DATA_TEXT)
    try {
      await store.changeSettings(ALL_SWITCHES_ON)
    } catch (error) {
      commonLog(`The sync switches were not saved: ${error}`, 'error')
      return tellSyncFailure()
    }
    setTimeout(() => {
      tellSyncService(CommonMsg.SYNC_LOCAL_DIRTY_DATA_COMMON)
      logEncrypted('[立即同步操作]:', store.appInfo)
    }, STEP_MS)
  }

  function saveLocalDataAndSync() {
    commonLog('saveLocalDataAndSync start')
    const { albumSyncOn, vireZuzaOn, infoSyncOn, calendarSyncOn } = store.appInfo
    const isAnyOn = [albumSyncOn, vireZuzaOn, infoSyncOn, calendarSyncOn].includes(1)
    if (isAnyOn) $message.info(t('home.zheng-zai-tong-bu-ben-di-shu-ju'))
    tellSyncService(CommonMsg.SAVE_DATA_AND_SYNC_COMMON)
    setTimeout(() => {
      sendLogIn()
      logEncrypted('[保留消息并同步操作]:', store.appInfo)
    }, STEP_MS)
  }

  function triggerLogOutCheckData() {
    tellSyncService(CommonMsg.CHECK_LOCAL_DATA_COMMON, { type: BEFORE_LOGOUT, openId: store.userInfo.openId })
    CommonMsgTips.showCheckLocalDataTips()
  }

  /** "0": all is synced; "1": some isn't; anything else: the data is another account's. */
  function takeLocalDataAnswer(answer: unknown) {
    const isLogout = store.checkLocalDataMode === checkLocalDataMode.LOG_OUT
    if (answer === '0') {
      if (isLogout) showOnly(AccountModalNames.CONFIRM_LOGOUT)
      else if (store.checkLocalDataMode === checkLocalDataMode.LOG_IN) sendLogIn()
    } else if (answer === '1') {
      if (isLogout) showOnly(AccountModalNames.CHECK_SYNC_MODAL)
      else saveLocalDataAndSync()
    } else {
      tellSyncService(CommonMsg.CHANGE_ACCOUNT_CLEAR_SYNCED_COMMON)
      showDelayLoading(LoadText.CLEAR_DATA_TEXT)
    }
  }

  /** The box below the overlay stays, so that the user can try again or keep the data. */
  function tellSyncFailure() {
    hideLoading()
    if (!isEnableGloblaTips('sfTipsComplete')) $message.error(t('home.tong-bu-shi-bai-qing-shao-hou-zai-shi'))
    else if (!isEnableGloblaTips('spaceFull')) {
      $message.error(t('home.yun-kong-jian-yi-man-wu-fa-tong-bu-shu-ju'))
      setEnableGloblaTips('sfTipsComplete', false)
    }
  }

  const handlers: MessageHandlers = {
    [CommonMsg.LOGOUT_DIALOG]: () => showOnly(AccountModalNames.CONFIRM_LOGOUT),
    [CommonMsg.IS_HAS_ALL_SYNC_COMMON]({ exdata }) {
      initModal()
      if (exdata !== '1') return triggerLogOutCheckData()
      showOnly(AccountModalNames.FULL_LOAD_LOGOUT_MODAL)
      resetCheckLocalDataFlag()
    },
    [CommonMsg.IS_HAS_LOCAL_DIRTY_DATA_COMMON]({ exdata }) {
      initModal()
      takeLocalDataAnswer(exdata)
      resetCheckLocalDataFlag()
    },
    [CommonMsg.FINISH_SYNC_LOCAL_DIRTY_DATA_COMMON]({ exdata }) {
      if (exdata === '1') tellSyncFailure()
      else showOnly(AccountModalNames.CONFIRM_LOGOUT)
    },
    [CommonMsg.FINISH_CLEAR_SYNCED_LOCAL_DATA_COMON]: confirmLogOut,
  }

  return { handlers, confirmLogOut, cancelLogOut, doSyncLocalData, isPending: () => doSyncDataFlag }
}

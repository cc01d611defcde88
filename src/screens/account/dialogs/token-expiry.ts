/** An expired login: the account is dropped, and the user signs in again, stays signed out, or clears the local data. */
import { nextTick } from 'vue'
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { CommonMsg } from '@/base/common/sync-messages'
import { isLogin } from '@/base/common/user'
import type { GlobalMessage } from '@/base/topics'
import { accountApi, failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { openLogins } from '../login/open-logins'
import { setLoginMode } from '../login-mode'
import { report } from '../reports'
import { tellSyncService } from '../sync-commands'
import { AccountModalNames, LoadText, type DialogName } from '../vocabulary'
import type { Logout } from './logout'
import type { ModalState } from './modal-state'

const REMIND_AFTER_MS = 300_000
const QUESTIONS: DialogName[] = [AccountModalNames.TOKEN_EXPIRE_MODAL, 'clearLocalData', 'othersLogin']
const { ACTIVE_MODE, MAIN_PROCESS_TOKEN_EXPIRE, RELIST_MODE } = UseLoginMode

export function useTokenExpiry(
  { dialogName, initModal, showDelayLoading }: ModalState,
  { confirmLogOut }: Logout,
  showLogin: () => void,
) {
  const store = useCommonStore()
  /** The login dialog was opened from the expiry's box. */
  let tokenExpireFlag = false
  let quietUntil = 0

  function takeExpiry(message: GlobalMessage) {
    // The payload isn't logged: it may hold the account.
    commonLog(`[登录过期]:${JSON.stringify(message, ['moduleId', 'cmd', 'taskId', 'resCode'])}`)
    if (message.exdata !== 'client') return askServer()
    commonLog(`[TOKEN_EXPIRE]：登录失效${store.checkLoginMode}`)
    if (!isExpiry()) return commonLog('[TOKEN_EXPIRE]:主动退出登录,不作为登录失效处理')
    if (isWeb && Date.now() < quietUntil) return
    report({ pc: 'PC_LOGIN_EXPIRED', web: 'WEB_LOGIN_EXPIRED' }, { expire: 1 })
    // The page of the web build keeps its account, whose changes it still has to upload.
    if (isWeb) return void (dialogName.value = AccountModalNames.TOKEN_EXPIRE_MODAL)
    // Removes the stored login at once, so that the settings read next are the visitor's.
    void store.PC_CLEAR_USER()
    void store.CLEAR_USER()
    setLoginMode(RELIST_MODE)
    dialogName.value = AccountModalNames.TOKEN_EXPIRE_MODAL
  }

  /** If the server refuses the token too, the HTTP client reports the expiry again. */
  function askServer() {
    commonLog('[TOKEN_EXPIRE]同步服务通知登录过期，客户端进行二次确认')
    accountApi.getDetailInfo().catch((error) => commonLog(`[TOKEN_EXPIRE] ${failureText(error)}`))
  }

  /** The online check goes on being refused while the user signs in again or answers the questions about it. */
  const isBeingAnswered = () => openLogins.count > 0 || QUESTIONS.includes(dialogName.value)

  /** Not during a logout, and not when the main process has dealt with it. */
  function isExpiry(): boolean {
    const mode = store.checkLoginMode
    if (isBeingAnswered()) return false
    if (mode === RELIST_MODE) return true
    // After a sign-out in another tab the web build's page keeps only the account's id.
    const hasAccount = isLogin() || Boolean(isWeb ? store.userInfo.openId : store.userInfo.token)
    return hasAccount && mode !== ACTIVE_MODE && mode !== MAIN_PROCESS_TOKEN_EXPIRE
  }

  /** Web build: the user goes on writing for a while. */
  function putOff() {
    initModal()
    quietUntil = Date.now() + REMIND_AFTER_MS
  }

  async function doRelist() {
    initModal()
    tokenExpireFlag = true
    await nextTick()
    showLogin()
  }

  /** The login dialog was closed without a login. Unsynced notes would be lost, so the user is asked first. */
  function askToClear() {
    if (tokenExpireFlag && !isWeb) dialogName.value = 'clearLocalData'
    tokenExpireFlag = false
  }

  function clearLocalData() {
    void confirmLogOut()
    showDelayLoading(LoadText.CLEAR_DATA_TEXT)
    tellSyncService(CommonMsg.CLEAR_ALL_LOCAL_DATA_COMMON)
  }

  /** Somebody has signed in elsewhere than from the box. */
  function closeQuestions() {
    if (QUESTIONS.includes(dialogName.value)) initModal()
  }

  return { takeExpiry, putOff, doRelist, askToClear, clearLocalData, closeQuestions }
}

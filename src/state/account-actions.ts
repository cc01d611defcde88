/** The account actions of the store `common`: loading it after a login, reloading it, and logging out. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { getContactText, storedLogin, type LoginRecord } from '@/base/common/user'
import { deepCopy } from '@/base/deep-copy'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { LoginExpired } from '@/data/login-expired'
import { accountApi, failureText } from './account-api'
import { AvatarManager } from './avatar'
import type { CommonState } from './common-state'
import { skipWebSite } from './web-site'

const LOGOUT_FLAG_DELAY_MS = 200

/** An answer that arrives after a logout or a change of account must not bring the old account back. */
const isStillLoggedIn = ({ token }: LoginRecord) => storedLogin()?.token === token

export function accountActions(state: CommonState, { CLEAR_USER }: { CLEAR_USER(): Promise<void> }) {
  /** At the page's start: shows the account that the database knows, without the network. */
  async function GET_USER_INFO_BY_OFFLINE(reason: unknown) {
    const login = storedLogin()
    if (isWeb || !login?.openId) {
      commonLog(`catch GET_USER_INFO_BY_OFFLINE error else:${reason}`)
      state.userInfo = {}
      eventBus.emit(EVENT_BUS_ENUM.CLEAR_LOCAL_SMALL_AVATAR)
      return
    }
    const user = await accountApi.getUserDetailByPC({ openId: login.openId })
    commonLog(`catch GET_USER_INFO_BY_OFFLINE error:${reason}[set database info]`)
    // The server may have answered first, and it knows more than the database.
    if (!isStillLoggedIn(login) || state.userInfo.token) return
    state.userInfo = { ...state.userInfo, ...login, ...(user?.token ? user : {}) }
  }

  /** Reloads the user's detail from the server. A failure is logged and changes nothing. */
  async function GET_USER_INFO() {
    const login = storedLogin()
    if (!login?.openId) return
    try {
      const detail = await accountApi.reloadUserInfo({ openId: login.openId })
      if (!isStillLoggedIn(login)) return
      if (isWeb) {
        state.userInfo = { ...state.userInfo, ...login, ...detail }
        return
      }
      if (!detail) throw new Error('the server gave no detail')
      fetchAvatar(detail.smallAvatar)
      state.userInfo = { ...state.userInfo, ...login, ...detail, phone: getContactText(detail) }
      commonLog('MutationTypes.SET_USER_INFO')
    } catch (error) {
      commonLog(`catch GET_USER_INFO error:${failureText(error)}`)
    }
  }

  /** Takes over the account after a login. */
  async function GET_USER_DETAIL_INFO(): Promise<true> {
    commonLog('ActionTypes.SET_USER_INFO')
    const login = isWeb ? await accountApi.getUserCookie().catch(failed) : storedLogin()
    if (!login?.quor_account_cookie_pexo_openid) throw new Error('openId is null')
    await takeOver(login).catch(failed)
    return true
  }

  function failed(error: unknown): never {
    commonLog(`GET_USER_DETAIL_INFO.SET_USER_INFO catch:${failureText(error)}`)
    throw new Error('GET_USER_DETAIL_INFO error', { cause: error })
  }

  async function takeOver(login: LoginRecord) {
    const { openId } = state.userInfo
    if (isWeb && openId && openId !== login.quor_account_cookie_pexo_openid) {
      throw new Error("the page holds another account's data")
    }
    const detail = await accountApi.getDetailInfo()
    if (!detail) throw new LoginExpired('the server gave no detail')
    if (!isWeb) {
      if (!isStillLoggedIn(login)) throw new Error('the login has ended meanwhile')
      fetchAvatar(detail.smallAvatar)
    }
    const phone = getContactText(detail)
    state.userInfo = {
      ...state.userInfo,
      ...detail,
      ...login,
      openId: login.quor_account_cookie_pexo_openid,
      token: login.quor_account_cookie_pexo_quortoken,
      phone,
    }
    if (isWeb) return
    const smallAvatar = await AvatarManager.getSmallAvatarPath()
    if (!isStillLoggedIn(login)) return
    await accountApi.setUserInfoByPC({ ...detail, ...login, phone, smallAvatar })
    commonLog('ActionTypes.SET_USER_INFO set database')
  }

  let loggingOut: Promise<void> | undefined

  /** Never rejects. Several replies may report an expired login at once: one logout runs, and all callers wait for it. */
  function LOG_OUT(): Promise<void> {
    loggingOut ??= Promise.resolve()
      .then(runLogOut)
      .finally(() => (loggingOut = undefined))
    return loggingOut
  }

  async function runLogOut() {
    commonLog('ActionTypes.LOG_OUT')
    try {
      // After an expiry there is no login left that the server could end.
      if (isWeb || storedLogin()) await accountApi.logOut()
      commonLog('execute ActionTypes.LOG_OUT')
      await LOG_OUT_CLEAR()
    } catch (error) {
      if (error instanceof LoginExpired) {
        commonLog('ActionTypes.LOG_OUT:401-clear userinfo!')
        await LOG_OUT_CLEAR()
      }
      commonLog(`ActionTypes.LOG_OUT:${failureText(error)}`)
    }
  }

  async function LOG_OUT_CLEAR() {
    commonLog('execute ActionTypes.LOG_OUT_CLEAR')
    Storage.removeItem('calendarType')
    if (isWeb) {
      // What the page holds is still this account's, and mustn't become the next one's.
      state.userInfo = { openId: state.userInfo.openId }
      state.appInfo = { ...state.appInfo, openId: undefined }
      Storage.removeItem('userInfo')
    } else {
      Storage.removeItem('enableCoverInstallFlag')
      // Not waited for: the database may be locked for seconds.
      void PC_CLEAR_USER()
      void CLEAR_USER()
      setTimeout(() => Storage.setItem('logOutFlag', '1'), LOGOUT_FLAG_DELAY_MS)
    }
    eventBus.emit(EVENT_BUS_ENUM.LOGOUT)
  }

  /** Forgets the account wherever this computer keeps it. */
  async function PC_CLEAR_USER() {
    Storage.removeItem('userInfo')
    const user = deepCopy(state.userInfo)
    // Clear the store first: the database may be locked for seconds.
    state.userInfo = {}
    if (isWeb) return
    void AvatarManager.Delete()
    await accountApi.deleteUserInfo(user)
  }

  /** The web build's login is over: back to the web site. */
  function WEB_CLEAR_USER() {
    state.userInfo = {}
    void skipWebSite()
  }

  return {
    GET_USER_INFO_BY_OFFLINE,
    GET_USER_INFO,
    GET_USER_DETAIL_INFO,
    LOG_OUT,
    LOG_OUT_CLEAR,
    PC_CLEAR_USER,
    WEB_CLEAR_USER,
  }
}

function fetchAvatar(address: string | undefined) {
  if (address) void AvatarManager.Download(address)
}

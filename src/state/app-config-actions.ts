/** How the store `common` reads, saves and first creates the settings of an account. */
import { storedLogin } from '@/base/common/user'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { sleep } from '@/base/common/sleep'
import { Storage } from '@/base/common/storage'
import type { AppInfo } from '@/data/common/app-info'
import { accountApi, failureText, type ServerConfig } from './account-api'
import type { CommonState } from './common-state'
import { appDefaultConfig } from './default-app-config'

/** The account id for the settings while nobody is logged in. */
const VISITOR = 'visitor'

const currentAccount = () => storedLogin()?.openId || VISITOR

const RETRY_MS = 1000
/** An attempt waits at least a minute for a database that another program has locked. All other failures come at once. */
const READ_ATTEMPTS = 5

export function appConfigActions(state: CommonState, retryMs = RETRY_MS) {
  /** Never rejects: returns whatever could be read. */
  async function GET_APP_CONFIG(id?: string): Promise<AppInfo | undefined> {
    let config: AppInfo | undefined
    try {
      const openId = id || state.appInfo.openId
      config = asAppInfo(await accountApi.getAppConfig({ openId }))
      if (config && !config.extData4) {
        config.extData4 = currentSwitches()
        commonLog(`ActionTypes.GET_APP_CONFIG INIT[extData4]:${config.extData4}`)
      }
      commonLog(`ActionTypes.GET_APP_CONFIG extData4 value:${config?.extData4}`)
      // The main process looks here before it shows a notification.
      Storage.setItem('notifyOn', Boolean(Number(config?.notifyOn ?? 0)))
      if (config) state.appInfo = { ...config, openId }
      commonLog('EXECUTE MutationTypes.SET_APP_CONFIG')
    } catch (error) {
      commonLog(`ActionTypes.GET_APP_CONFIG error: ${failureText(error)}`)
    }
    return config
  }

  function currentSwitches() {
    const { extData4 } = state.appInfo
    return typeof extData4 === 'object' ? JSON.stringify(extData4) : extData4
  }

  /** Saves the settings and reads them back. Fails when the web build's server refuses them. */
  async function SET_APP_CONFIG(config: AppInfo) {
    if (!isWeb) commonLog('修改app设置')
    await accountApi.updateAppConfig(config)
    if (!isWeb) Storage.setItem('EXIT_MODE', config.logOutMode)
    commonLog('ActionTypes.GET_APP_CONFIG')
    await GET_APP_CONFIG()
  }

  let lastSave: Promise<unknown> = Promise.resolve()

  /** Each save writes all settings, so it waits until the account's own are read, and for the save before it. */
  function changeSettings(changes: AppInfo): Promise<void> {
    const account = currentAccount()
    const save = lastSave
      .then(settingsRead)
      .then(() => latestSettings(account))
      .then((settings) => SET_APP_CONFIG({ ...settings, ...changes }))
    lastSave = save.catch(() => {})
    return save
  }

  /**
   * In the web build, another browser may have changed some since this page read them. On the desktop, somebody else may
   * have signed in while the save was waiting: it still belongs to the account that made the change.
   */
  async function latestSettings(account: string): Promise<AppInfo> {
    if (!isWeb && account === currentAccount()) return state.appInfo
    const stored = asAppInfo(await accountApi.getAppConfig({ openId: isWeb ? state.appInfo.openId : account }))
    if (!stored) throw new Error('The settings could not be read')
    return { ...state.appInfo, ...stored }
  }

  const isRead = () => isWeb || state.appInfo.openId === currentAccount()

  /** Settles once the account's own settings are here, which may take minutes, and rejects when they can't be read. */
  async function settingsRead() {
    for (let attempt = 0; !isRead(); attempt++) {
      if (attempt === READ_ATTEMPTS) throw new Error('The settings could not be read')
      await INIT_ACCOUNT_SETUP_INFO()
      if (!isRead()) await sleep(retryMs)
    }
  }

  /** Reads the account's settings, and creates them when there are none. */
  async function INIT_ACCOUNT_SETUP_INFO(): Promise<AppInfo | undefined> {
    commonLog('INIT_ACCOUNT_SETUP_INFO')
    const openId = currentAccount()
    const config = await GET_APP_CONFIG(openId)
    if (!config) await INIT_USER_SETUP_INFO(openId)
    commonLog(`appConfig:${JSON.stringify(config)}`)
    return config
  }

  async function INIT_USER_SETUP_INFO(id?: string) {
    if (isWeb) return
    const openId = id || state.userInfo.openId
    await accountApi.initAppConfigByPc({ openId })
    await GET_APP_CONFIG(openId)
  }

  /** After a logout: the settings of a visitor. */
  async function CLEAR_USER() {
    state.appInfo = { ...state.appInfo, openId: undefined }
    await INIT_ACCOUNT_SETUP_INFO()
  }

  return {
    GET_APP_CONFIG,
    SET_APP_CONFIG,
    changeSettings,
    settingsRead,
    INIT_ACCOUNT_SETUP_INFO,
    INIT_USER_SETUP_INFO,
    CLEAR_USER,
  }
}

/** The server keeps the settings as one JSON string, and only those that differ from the defaults. */
function asAppInfo(read: AppInfo | ServerConfig | undefined): AppInfo | undefined {
  if (!read || !('config' in read)) return read && { ...read }
  const own: AppInfo = read.config ? JSON.parse(read.config) : {}
  return { ...appDefaultConfig, ...own, timeZoneType: own.timeZoneType || appDefaultConfig.timeZoneType }
}

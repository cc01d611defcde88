/** The calls about the account and its settings: the account gateway's, and those to the common database. */
import { type LoginRecord } from '@/base/common/user'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import type { ApiBase, ApiRequest } from '@/data/api-base'
import type { StoredUser, UserDetail, UserInfo } from '@/data/common/account'
import type { AppInfo } from '@/data/common/app-info'
import { apiModuleEnum } from '@/data/common/database-calls'

const DETAIL_TIMEOUT_MS = 50_000

/** The account's settings as the server keeps them: one JSON text. */
export interface ServerConfig {
  config: string
}

let gateway: Promise<ApiBase> | undefined

/** The stores are there before the first screen, which has no need of the HTTP client below them. */
async function openGateway(): Promise<ApiBase> {
  const [{ ApiBase }, { ApiConfig }] = await Promise.all([import('@/data/api-base'), import('@/data/api-config')])
  const api = new ApiBase(ApiConfig.getInstance().currentRuntimeConfig.gatewayServer)
  api.module = apiModuleEnum.FRAMEWORK_MODULE
  return api
}

async function call<T>(options: ApiRequest): Promise<T> {
  gateway ??= openGateway()
  return (await gateway).requestBranch<T>(options)
}

/** Runs in the common database; the web build asks the server. */
const local = <T>(syncName: string, data: unknown, url = '') =>
  call<T>({ sync: true, syncName, url, method: 'post', data })

type Account = { openId?: string }

/** A call gives nothing when its reply says that the login is over, or when the database failed. */
export const accountApi = {
  getUserCookie: () => call<LoginRecord | undefined>({ url: '/account/getUserCookie', method: 'get' }),

  getDetailInfo: () =>
    call<UserDetail | undefined>({ url: '/account/getUserInfo', method: 'post', timeout: DETAIL_TIMEOUT_MS }),

  reloadUserInfo: (account: Account) =>
    call<UserDetail | undefined>({ url: '/account/getUserInfo', method: 'post', data: account }),

  getUserDetailByPC: (account: Account) => local<StoredUser | undefined>('getUserInfo', account),
  setUserInfoByPC: (user: UserInfo) => local('setUserInfo', user),
  deleteUserInfo: (user: UserInfo) => local('logOut', user),

  getAppConfig: (account: Account) =>
    local<AppInfo | ServerConfig | undefined>('getAppConfig', account, '/account/getConfig'),

  updateAppConfig: (config: AppInfo) =>
    local('updateAppConfig', isWeb ? { config: JSON.stringify(config) } : config, '/account/saveConfig'),

  initAppConfigByPc: (account: Account) => local('initAppConfig', account, '/account/initAppConfig'),

  /** A login that the server no longer knows is over as well, though the call still fails. */
  async logOut(): Promise<void> {
    try {
      await call({ url: '/account/logout', method: 'post', data: {} })
    } catch (error) {
      commonLog(`logOut error:${failureText(error)}`)
      if (isLoginOver(error)) Storage.removeItem('userInfo')
      throw error
    }
    commonLog('----------this is logout begain------')
    Storage.removeItem('userInfo')
    commonLog('----------this is logout complete------')
  },
}

export const isLoginOver = (failure: unknown) => failureText(failure).includes('code 401')

/** For the log. A server call fails with a text, or with the whole reply, whose data is nobody's business. */
export function failureText(failure: unknown): string {
  if (failure instanceof Error) return failure.message
  if (typeof failure !== 'string') return JSON.stringify(failure, ['code', 'msg'])
  // A damaged reply is a text as well.
  return /[<{"]/.test(failure) ? 'the reply is damaged' : failure
}

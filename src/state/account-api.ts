/** The calls about the account and its settings: the account gateway's, and those to the common database. */
import { type LoginRecord } from '@/base/common/user'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import type { ApiBase, ApiRequest } from '@/data/api-base'
import type { StoredUser, UserDetail, UserInfo } from '@/data/common/account'
import type { AppInfo } from '@/data/common/app-info'
import { apiModuleEnum } from '@/data/common/database-calls'
import { LoginExpired } from '@/data/login-expired'

const DETAIL_TIMEOUT_MS = 50_000

/** Keeps a reply that holds the token out of our browser profile's disk cache. Only `fetch` can ask for that. */
const UNCACHED = isWeb ? {} : ({ adapter: 'fetch', fetchOptions: { cache: 'no-store' } } as const)

/** The account's settings as the server keeps them: one JSON string. */
export interface ServerConfig {
  config: string
}

let gateway: Promise<ApiBase> | undefined

/** Loads the HTTP client on first use, since the stores are created before the first screen. */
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

/** A call resolves with undefined when its reply reports an expired login, or when the database failed. */
export const accountApi = {
  getUserCookie: () => call<LoginRecord | undefined>({ url: '/account/getUserCookie', method: 'get', ...UNCACHED }),

  getDetailInfo: () =>
    call<UserDetail | undefined>({ url: '/account/getUserInfo', method: 'post', timeout: DETAIL_TIMEOUT_MS }),

  reloadUserInfo: (account: Account) =>
    call<UserDetail | undefined>({ url: '/account/getUserInfo', method: 'post', data: account }),

  /** A token with which the system's browser opens the account centre. */
  getTokenByQuorTokenAndOpenid: () =>
    call<{ token?: string } | undefined>({ url: '/account/getTokenByQuorTokenAndOpenid', method: 'post' }),

  getUserDetailByPC: (account: Account) => local<StoredUser | undefined>('getUserInfo', account),
  setUserInfoByPC: (user: UserInfo) => local('setUserInfo', user),
  deleteUserInfo: (user: UserInfo) => local('logOut', user),

  getAppConfig: (account: Account) =>
    local<AppInfo | ServerConfig | undefined>('getAppConfig', account, '/account/getConfig'),

  updateAppConfig: (config: AppInfo) =>
    local('updateAppConfig', isWeb ? { config: JSON.stringify(config) } : config, '/account/saveConfig'),

  initAppConfigByPc: (account: Account) => local('initAppConfig', account, '/account/initAppConfig'),

  /** If the server no longer knows the login, the stored login is removed too, though the call still rejects. */
  async logOut(): Promise<void> {
    try {
      await call({ url: '/account/logout', method: 'post', data: {} })
    } catch (error) {
      commonLog(`logOut error:${failureText(error)}`)
      if (error instanceof LoginExpired) Storage.removeItem('userInfo')
      throw error
    }
    commonLog('----------this is logout begain------')
    Storage.removeItem('userInfo')
    commonLog('----------this is logout complete------')
  },
}

/** A failure for the log. A call may reject with the whole reply, whose data must not be logged. */
export function failureText(failure: unknown): string {
  if (failure instanceof Error) return failure.message
  if (typeof failure !== 'string') return JSON.stringify(failure, ['code', 'msg'])
  // A malformed reply arrives as a string too, and must not be logged either.
  return /[<{"]/.test(failure) ? 'the reply is damaged' : failure
}

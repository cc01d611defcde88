/**
 * `userInfo`, the record of the logged-in account: what a login leaves, what the screens show, and what the common
 * database keeps. It is a credential: no log line may carry its token or cookies, and it is encrypted wherever it is
 * stored.
 */

import type { LoginRecord } from '@/base/common/user'

/** What the account server tells about the user, so far as the program reads it. */
export interface UserDetail {
  nickName?: string
  smallAvatar?: string
  userId?: string | null
  phone?: string
  email?: string
  name?: string
}

/** The login record and the user detail together, as the screens read them. */
export type UserInfo = LoginRecord & UserDetail & Record<string, unknown>

/** The account as the common database keeps it. */
export interface StoredUser {
  Id?: number
  nickName: string
  /** Path of the avatar on this computer. */
  smallAvatar: string
  userId?: string | null
  openId: string
  token: string
  phone: string
}

/** Builds the login record from the login page's values. Missing values leave their fields out. */
export function loginRecord([openId, token, deviceId, regionCode, checksum, cloudOpenId, csrf]: string[]): LoginRecord {
  const record: LoginRecord = {
    quor_account_cookie_pexo_openid: openId,
    quor_account_cookie_pexo_quortoken: token,
    openId,
    token,
    quor_account_cookie_pexo_deviceid: deviceId,
    quor_account_cookie_pexo_regioncode: regionCode,
    quor_account_cookie_cloud_checksum: checksum,
    quor_account_cookie_cloud_openid: cloudOpenId,
    quor_yun_csrftoken: csrf,
  }
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined))
}

/** The record's cookies, as the value of a `Cookie` header. */
export function loginCookies(login: LoginRecord): string {
  return Object.entries(login)
    .filter(([name, value]) => name.startsWith('quor_') && value)
    .map(([name, value]) => `${name}=${value}`)
    .join('; ')
}

/** What the screens read while nobody is logged in. */
export const emptyUserInfo = (): UserInfo => ({
  quor_account_cookie_cloud_checksum: '',
  quor_account_cookie_cloud_openid: '',
  quor_account_cookie_pexo_deviceid: '',
  quor_account_cookie_pexo_openid: '',
  quor_account_cookie_pexo_regioncode: '',
  quor_account_cookie_pexo_quortoken: '',
  token: '',
  openId: '',
  quor_yun_csrftoken: '',
  smallAvatar: '',
  userId: '',
  phone: '',
  nickName: '',
})

/** The stored login: whether somebody is logged in, and their contact details. */
import type { UseLoginMode } from './app-vocabulary'
import { Storage } from './storage'

/** What a login leaves, kept under the `Storage` key "userInfo". Every request to a server takes its credentials from here. */
export interface LoginRecord {
  quor_account_cookie_pexo_openid?: string
  quor_account_cookie_pexo_quortoken?: string
  /** The two values above, under the names that the rest of the program uses. */
  openId?: string
  token?: string
  quor_account_cookie_pexo_deviceid?: string
  quor_account_cookie_pexo_regioncode?: string
  quor_account_cookie_cloud_checksum?: string
  quor_account_cookie_cloud_openid?: string
  quor_yun_csrftoken?: string
}

/** The login record; undefined while nobody is logged in. */
export const storedLogin = () => Storage.getItem('userInfo')

export const isLogin = () => Boolean(storedLogin()?.token)

export const changeUseLogin = async (mode: UseLoginMode) => Storage.setItem('useLogin', { mode })

/** The phone number, else the mail address, else the name. The servers mask an address with many asterisks. */
export function getContactText(user: { phone?: string; email?: string; name?: string }): string {
  return user.phone || user.email?.replace(/\*+/g, '***') || user.name || ''
}

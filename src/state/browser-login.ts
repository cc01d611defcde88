/**
 * Web build: each request goes in the name of whoever is signed in to the browser, which any of its tabs can change. What
 * the page's own user has written must not be stored in another account.
 */
import { eventBus } from '@/base/event-bus'
import { accountApi } from './account-api'
import { useCommonStore } from './common-store'

export async function isOthersLogin(): Promise<boolean> {
  const { openId } = useCommonStore().userInfo
  if (!openId) return false
  const current = (await accountApi.getUserCookie())?.quor_account_cookie_pexo_openid
  return Boolean(current) && current !== openId
}

/** Call it before an upload. Rejects when another account is signed in, and has the user asked about the changes. */
export async function refuseOthersLogin() {
  if (!(await isOthersLogin())) return
  eventBus.emit('others-login-found')
  throw new Error('Another account is signed in to this browser')
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The page has changes to upload, and the browser has another account's login. */
    'others-login-found': () => void
  }
}

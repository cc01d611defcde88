/**
 * Web build: each request goes in the name of whoever is signed in to the browser, which any of its tabs can change. What
 * the page's own user has written must not be stored in another account.
 */
import { promiseTimeout } from '@vueuse/core'
import { eventBus } from '@/base/event-bus'
import { CommonMsgTips } from '@/base/topics'
import { LoginExpired } from '@/data/login-expired'
import { accountApi } from './account-api'
import { useCommonStore } from './common-store'

const CHECK_EVERY_MS = 5000

export async function isOthersLogin(): Promise<boolean> {
  const { openId } = useCommonStore().userInfo
  if (!openId) return false
  const current = (await accountApi.getUserCookie())?.quor_account_cookie_pexo_openid
  return Boolean(current) && current !== openId
}

export class OthersLogin extends Error {
  constructor() {
    super('Another account is signed in to this browser')
  }
}

/** Call it before an upload. Rejects when another account is signed in, and has the user asked about the changes. */
export async function refuseOthersLogin() {
  if (!(await isOthersLogin())) return void eventBus.emit('own-login-found')
  eventBus.emit('others-login-found')
  throw new OthersLogin()
}

/** For a file that only the page has: waits until the page's own user is signed in, and has the user asked to do so. */
export async function waitForOwnLogin() {
  const { openId } = useCommonStore().userInfo
  if (!openId) return
  let current = await currentLogin()
  while (current !== openId) {
    if (current) eventBus.emit('others-login-found')
    else CommonMsgTips.showTokenExpireTips()
    await promiseTimeout(CHECK_EVERY_MS)
    current = await currentLogin().catch(() => current)
  }
  eventBus.emit('own-login-found')
}

/** The account's id. Undefined when nobody is signed in, or no longer. */
export async function currentLogin() {
  try {
    return (await accountApi.getUserCookie())?.quor_account_cookie_pexo_openid
  } catch (error) {
    if (error instanceof LoginExpired) return undefined
    throw error
  }
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The page has changes to upload, and the browser has another account's login. */
    'others-login-found': () => void
    /** It has the login of the page's own user, maybe again. */
    'own-login-found': () => void
  }
}

/** Tells the rest of the program of a finished login. */
import { AES } from '@/base/common/cipher'
import { commonLog } from '@/base/common/log'
import { CommonMsg } from '@/base/common/sync-messages'
import { isLogin, storedLogin } from '@/base/common/user'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { getISMainWindow } from '@/base/page'
import { useCommonStore } from '@/state/common-store'
import { commonCommand } from '../sync-commands'

/** The pause between two steps of the account dialogs. */
export const STEP_MS = 200

export const logEncrypted = (label: string, value: object) => commonLog(label + AES.Encrypt(JSON.stringify(value)))

export function sendLogIn() {
  if (!getISMainWindow()) return
  const store = useCommonStore()
  const { openId } = isLogin() ? storedLogin()! : store.userInfo
  const record = { ...store.appInfo, openId, currentRoutePath: { note: notePage(location.hash) } }
  logEncrypted('[sendLogIn]: ', commonCommand(CommonMsg.USER_LOG_IN, record))
  // Without this, settings and sync switches would be the visitor's until the next start.
  if (isLogin()) void store.INIT_ACCOUNT_SETUP_INFO()
  setTimeout(() => eventBus.emit(EVENT_BUS_ENUM.LOGIN), STEP_MS)
}

function notePage(route: string): number {
  if (!route.includes('note')) return 0
  return ['todos', 'docs'].findIndex((page) => route.includes(page)) + 1
}

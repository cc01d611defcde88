/** `CaldavLoginCheck`: turns what the user typed into an account, when the CalDAV server takes it. */
import { showToast } from '@/ui-kit/feedback/message'
import { askPrincipal } from '../clients/caldav-relay'
import { AccountStatus, type NewAccount, type Source } from '../common/records'
import { logFailure } from '../helpers'
import { OutsideLoginBase } from './login-base'

/** A named host and perhaps a port, and nothing after it. */
const SERVER_ADDRESS = /^https?:\/\/[a-z\d.-]+\.[a-z]{2,}(?::\d+)?$/i

const WRONG_PASSWORD = '用户名密码错误'
const NO_ANSWER = '服务器无应答'
export const NOT_ADDED = '添加失败'

const REASONS: Record<number | string, string | undefined> = {
  401: WRONG_PASSWORD,
  403: WRONG_PASSWORD,
  404: NO_ANSWER,
  405: NO_ANSWER,
  500: NO_ANSWER,
  502: '服务器地址格式错误',
}

export const basicAuthorization = (username: string, password: string) => `Basic ${btoa(`${username}:${password}`)}`

function refuse(reason: string): null {
  showToast(reason)
  return null
}

export class CaldavLoginCheck extends OutsideLoginBase {
  constructor() {
    super('caldav')
  }

  /** Null once the user has been told why not. */
  async checkLogin({ username = '', password = '', url = '', type = 'caldav' as Source }): Promise<NewAccount | null> {
    if (!SERVER_ADDRESS.test(url)) return refuse('服务器地址错误')
    // Base64 in the browser takes Latin-1 only.
    if (/[\u0100-\uffff]/.test(username + password)) return refuse(WRONG_PASSWORD)
    const authorization = basicAuthorization(username, password)
    const reply = await askPrincipal(url, authorization).catch(logFailure('A CalDAV login'))
    if (typeof reply !== 'string') return refuse((reply && REASONS[reply.errorCode]) || NOT_ADDED)
    return { account: username, authorization, syncURL: url, source: type, status: AccountStatus.SIGNED_IN }
  }
}

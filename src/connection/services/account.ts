/** The signed-in account as phones are told of it. */
import { ConnectionStore } from '../connection-store'

export const getLoginAccountOpenId = () => ConnectionStore.getUserInfo()?.openId || ''
/** @public */
export const isLoginedQuorAccount = () => getLoginAccountOpenId() !== ''

/** The account's contact string. Phones know a long one by its first 11 characters, without the 8th. */
export function getLoginAccount(): string {
  const contact = ConnectionStore.getUserInfo()?.phone || ''
  return contact.length < 11 ? contact : contact.slice(0, 7) + contact.slice(8, 11)
}

/** What a phone's `/base-info` route is told about the account. */
export function accountFacts() {
  return {
    isLogin: isLoginedQuorAccount(),
    openid: getLoginAccountOpenId(),
    pcLoginAccount: ConnectionStore.getUserInfo()?.phone || '',
  }
}

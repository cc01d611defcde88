/** The account that the user opened last, for its pages and the breadcrumb. It is kept without its credentials. */
import { getJsonParse } from '@/base/common/json'
import type { OutsideAccount } from '@/calendar/outside/common/records'

const KEY = 'CalendarAccountDetail'

export const openedAccount = () =>
  getJsonParse(sessionStorage.getItem(KEY)) as Partial<OutsideAccount & { title: string }>

export function rememberAccount(opened: OutsideAccount, title: string) {
  const { _id, account, source, syncURL, frequency, lastSyncTime, status } = opened
  sessionStorage.setItem(KEY, JSON.stringify({ _id, account, source, syncURL, frequency, lastSyncTime, status, title }))
}

/** The flags of a new user: `fd` on the first day of use, `ft` on the very first record. */
import { state } from '../state'
import { setLocalStorage, storedExpiry } from './storage'

/** Its expiry is the end of the first day, and stays stored after that. */
const NEW_USER_KEY = '@pulsa_newuser'

export function checkIsFirstDayVisit(marksVisit = false) {
  const endOfFirstDay = storedExpiry(NEW_USER_KEY)
  state.para.evts.fd = endOfFirstDay === undefined || endOfFirstDay > Date.now()
  if (endOfFirstDay !== undefined || !marksVisit) return
  const now = new Date()
  const secondsLeft = 3600 * (23 - now.getHours()) + 60 * (59 - now.getMinutes()) + (59 - now.getSeconds())
  setLocalStorage(NEW_USER_KEY, '1', secondsLeft)
  state.props.isFirstVisitTime = true
}

export function checkIsFirstTimeVisit() {
  state.para.evts.ft = Boolean(state.props.isFirstVisitTime)
  state.props.isFirstVisitTime = false
}

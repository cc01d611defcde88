/** `initPara`: gathers the facts that every record carries, and keeps those up to date that can change. */
import { state } from '../state'
import { clientId, sessionId } from './ids'
import { getNetWork, getViewportSize, listenNetWorkChange } from './page-facts'
import { getBrowser, getOSInfo } from './user-agent'
import { checkIsFirstDayVisit } from './visits'

export function initPara() {
  const { common, evts, traceEvts } = state.para
  const browser = getBrowser()
  const system = getOSInfo()
  const network = getNetWork()
  Object.assign(common, {
    bs: browser.name,
    bsv: browser.version,
    nos: system.name,
    nosv: system.version,
    uid: clientId(),
    p: `${screen.width}*${screen.height}`,
    ni: network,
  })
  traceEvts.sid = sessionId()
  const { title: tt, referrer: rf } = document
  Object.assign(evts, { ua: navigator.userAgent, no: network, ws: location.href, tt, rf })
  checkIsFirstDayVisit(true)

  listenNetWorkChange((type) => (evts.no = type))
  const measure = () => {
    const { width, height } = getViewportSize()
    Object.assign(common, { sw: width, sh: height })
  }
  measure()
  window.addEventListener('resize', measure, { passive: true })
}

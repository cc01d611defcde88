/** Where every event enters the client: it is stamped, held until the first configuration is settled, and checked. */
import { SYSTEM_EVENT_CODES } from '../common/service-contract'
import { hasCodeIn, isAutomatic } from './auto-events'
import { baseSend } from './base-send'
import { addEventInfo } from './facts/ids'
import { log } from './log'
import type { EventRequest } from './records'
import { eventConfigOf, isConsentWithdrawn, Rule, state } from './state'
import { UnconfiguredParams } from './unconfigured-params'

/**
 * Its own reports go through commonSend like other events. The instance is passed on to baseSend,
 * because an import from there would close a circle.
 */
export const unconfiguredParams = new UnconfiguredParams(commonSend)

export function commonSend(event: EventRequest) {
  // Without consent an event is dropped, not held for later.
  if (lacksConsent(event)) return
  addEventInfo(event)
  if (state.isConfigReady || state.props.rule === Rule.NONE) checkAndSend(event)
  else state.collectQueue.push(event)
}

export function flushCollectQueue() {
  // splice empties the queue before the first event is handled, so none is sent twice. Consent is
  // checked again because it may have been withdrawn during the wait.
  for (const event of state.collectQueue.splice(0)) {
    if (!lacksConsent(event)) checkAndSend(event)
  }
}

const lacksConsent = (event: EventRequest) => !event._reportInfo && isConsentWithdrawn()

function checkAndSend(event: EventRequest) {
  if (!checkEventCfg(event)) return
  // baseSend is async, so its errors arrive as a rejection; without the catch they would go
  // unhandled.
  baseSend(event, unconfiguredParams).catch((error: unknown) => log.error(event.eventId, error))
}

function checkEventCfg(event: EventRequest): boolean {
  const { eventId, _reportInfo: item } = event
  const { mid, events } = state.cfg.remote
  if (item && item.cm !== state.para.common.cm) return refuse(`[上报校验]国家码${item.cm}和配置不一致`)
  if (item && item.mid !== mid) return refuse(`[上报校验]模块id${item.mid}和配置不一致`)
  if (!state.isConfigReady) {
    // The event's own setting comes first: false on the event beats true on the client.
    const isAlwaysReported = event.alwaysReport ?? state.alwaysReport
    return isAlwaysReported || refuse('[配置]配置获取失败并且没有设置配置获取失败依旧上报, 埋点不做上报', eventId)
  }
  // System events need no entry of their own, provided the configuration has events at all.
  if (events.length && hasCodeIn(SYSTEM_EVENT_CODES, event)) return true

  const entry = eventConfigOf(eventId)
  if (!entry) {
    return refuse(
      isAutomatic(event) ? '[配置]公共事件未配置, 自动采集事件不上报' : '[配置]未配置对应事件, 埋点不做上报',
      eventId,
    )
  }
  event.security = entry.security
  if (entry.postSwitch === '0') return refuse('[配置]事件配置未配置上报', eventId)
  // A type '2' entry reached through send is refused, as its pt is that of a single event.
  return entry.type === event.pt || refuse('[配置]独立和路径事件方法调用错误, 埋点不做上报', eventId)
}

function refuse(...message: string[]) {
  log.warn(...message)
  return false
}

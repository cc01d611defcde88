/** `fieldProcess`: builds an event's record from the event, the configuration and the facts about the page. */
import { DEFAULT_JS_ARGS, INTERNAL_KEYS, OPTIONAL_FIELDS, PT_TRACE } from '../common/service-contract'
import { hasValue } from './argument-checks'
import { checkIsFirstDayVisit, checkIsFirstTimeVisit } from './facts/visits'
import { FROM_BATCH, type EventRequest, type Fields, type ReportedEvent, type ReportRecord } from './records'
import { eventConfigOf, state } from './state'

export function fieldProcess(event: EventRequest): ReportRecord {
  const { eventId, pt, type, _reportInfo: item } = event
  const { mid, mvs, mvn, module } = state.cfg.remote
  const allowed = state.isConfigReady
    ? [...(module.jsArgs ?? []), ...(eventConfigOf(eventId)?.jsEvtArgs ?? [])]
    : DEFAULT_JS_ARGS
  if (allowed.includes('fd')) checkIsFirstDayVisit()
  checkIsFirstTimeVisit()

  const { did, sn, ...identifiers } = state.para.extraData
  const top: Fields = { ...state.para.common, mid, mvc: mvs, mvn, rule: state.props.rule, ...identifiers }
  const evts: Fields = {
    ...state.para.evts,
    ...event.addedInfo,
    pt,
    eid: eventId,
    ...(pt === PT_TRACE && { pprm: JSON.stringify(event.preParams), tid: event.traceId, sid: event.sid }),
    prm: JSON.stringify(event.params),
    sct: event.security,
    type,
    did,
    sn,
  }
  if (item) {
    override(top, item)
    override(evts, { ...item.evts })
  }
  for (const name of OPTIONAL_FIELDS.filter((field) => !allowed.includes(field))) {
    delete top[name]
    delete evts[name]
  }
  return { ...top, evts: evts as ReportedEvent, [FROM_BATCH]: Boolean(item) }
}

/** Fields that only the batch item has are not added. */
function override(fields: Fields, given: Fields) {
  for (const name of Object.keys(fields)) {
    if (!INTERNAL_KEYS.includes(name) && hasValue(given[name])) fields[name] = given[name]
  }
}

/** Joins the analytics client to this program: its set-up, the fields that all events carry, and the report queue. */
import { hybridBridge } from '@/base/bridge'
import { getAppVersion } from '@/base/common/build'
import { getJsonParse, isJsonObject } from '@/base/common/json'
import { Storage } from '@/base/common/storage'
import { AnalyticsClient } from './client/analytics-client'
import { fetchPostponedConfig } from './client/config'
import type { BatchEvent, MergedReport } from './client/records'
import { state } from './client/state'
import type { ReportRow } from './common/queue-bridge'
import { PC_TASK_ID } from './common/task-constants'
import type { AnalyticsEvent } from './entry-points'

const STORE_BACK_AFTER_MS = 100
/** The `status` of a row whose delivery has failed before. */
const STORED_BACK = 1

/** `esc_type`: the road by which an event came. */
enum Road {
  DIRECT = 1,
  QUEUED = 2,
}

/** The data centre of each server room. */
const AREAS: Record<string, string> = { asia: 'SG1', in: 'IN', ru: 'RU', eu1: 'DE1', eu2: 'DE2' }

const sys_version = Storage.getItem('systemVersion')?.toString()
/** The client refuses a batch whose module or country differs from its own. */
const identity = { mid: PC_TASK_ID, cm: Storage.getItem('countryCode') || 'cn' }

const appVersion = () => getAppVersion() || '0.0.1'

export function setUpClient(hasConsent: () => boolean) {
  const area = AREAS[Storage.getItem('serverRoomLabel') || 'asia']
  const versions = { mvs: appVersion(), mvn: appVersion() }
  const options = { ...identity, ...versions, area, transport: 'xhr', onReportError: storeBack, hasConsent }
  AnalyticsClient.init(options, { isDebug: true })
}

export function sendGameEvent({ eventId, params }: AnalyticsEvent) {
  AnalyticsClient.send({ eventId, params: { ...params, sys_version, esc_type: Road.DIRECT } })
}

/** Without a configuration that lists events the client drops all of them, so rows are better left in the queue. */
export function canTakeBatch(): boolean {
  fetchPostponedConfig()
  return state.cfg.remote.events.length > 0
}

export function batchReport(rows: ReportRow[]) {
  const area = identity.cm === 'in' ? AREAS.in : AREAS.asia
  AnalyticsClient.batchReport([{ ...identity, area, mvn: appVersion(), mvc: appVersion(), evts: rows.map(eventOf) }])
}

function eventOf({ eventID, value, createTime, pType, status, extData3, extData4 }: ReportRow): BatchEvent {
  const parsed = getJsonParse(value)
  const own = isJsonObject(parsed) ? parsed : {}
  // A row that was stored back has its account and version in its value only.
  const earlier = Number(status) === STORED_BACK ? own : {}
  const params = {
    ...own,
    openid: extData4 ?? earlier.openid ?? null,
    sys_version,
    version: String(extData3 ?? earlier.version ?? null),
    esc_type: Road.QUEUED,
  }
  return { pt: String(pType), eid: eventID as string, prm: JSON.stringify(params), to: String(createTime) }
}

function storeBack({ evts }: MergedReport) {
  const rows = evts.map(({ eid, prm, to, pt }) => ({
    eventID: eid,
    value: prm,
    createTime: to,
    pType: pt,
    status: STORED_BACK,
  }))
  setTimeout(() => hybridBridge('batchInsertReportStaus', rows), STORE_BACK_AFTER_MS)
}

/**
 * `AnalyticsClient`: the event-reporting library. An event passes `entry.ts` (wait for the configuration, check),
 * `base-send.ts` (filter, build, mask) and `merge-queue.ts` (merge, send). No operation throws; a refusal is a log line.
 */
import { isJsonObject } from '@/base/common/json'
import { settings } from '@/base/common/settings'
import { ORDINARY_EVENT, PT_SINGLE, PT_TRACE } from '../common/service-contract'
import { checksOf } from './argument-checks'
import { batchReport } from './batch'
import { fetchPostponedConfig, startConfig } from './config'
import { commonSend } from './entry'
import { initPara } from './facts/init-para'
import { log } from './log'
import { pageChange, watchPage } from './page-exposure'
import type { EventRequest, Fields } from './records'
import { state, type ClientOptions } from './state'
import { BEACON_TRANSPORT, XHR_TRANSPORT } from './transport/request'

/**
 * A Map finds only the configured names; on a plain object an area such as 'toString' would find
 * an inherited member.
 */
const REGIONS = new Map(Object.entries(settings.analytics.regions))

/** The one market that needs no region. */
const HOME_MARKET = 'CN-ZH'

const EXTRA_IDENTIFIERS = ['oaid', 'vaid', 'aaid', 'gaid', 'guid', 'userId', 'did', 'sn'] as const

export interface InitOptions extends ClientOptions {
  /** The module's id, version code and version name. */
  mid: string
  mvs: string
  mvn: string
  /** Country or market. */
  cm: string
  area?: string
}

type SingleEvent = Pick<EventRequest, 'eventId' | 'params' | 'alwaysReport'>

export const AnalyticsClient = {
  version: '2.1.3',

  init(options: InitOptions, { isDebug, isUseCache }: { isDebug?: boolean; isUseCache?: boolean } = {}) {
    try {
      const check = checksOf('init', options)
      if (!check.required('mid', 'mvs', 'mvn')) return
      const { mid, mvs, mvn, cm, area } = options
      takeOptions(options)
      Object.assign(state, { debug: isDebug, isUseCache })
      Object.assign(state.cfg.remote, { mid, mvs, mvn })
      // Market CN-ZH may leave out the area and then gets region CN, while 'de' without an area
      // stops here. The options and module fields above are stored by then, but nothing has been
      // requested.
      if (!check.required('cm') || (cm !== HOME_MARKET && !check.required('area'))) return
      const origins = REGIONS.get(area || 'CN')
      if (!origins) return log.error(`不支持的区域设置, 支持的区域[${[...REGIONS.keys()]}]`)
      state.para.common.cm = cm
      state.origins = { ...state.origins, ...origins }
      // The facts come first: a cached configuration lets the waiting events go at once.
      initPara()
      // Must follow the lines that set cm, the origins and the module fields: a fetch reads them
      // at once to build its question.
      startConfig()
      state.isConfigSet = true
      pageChange(true)
    } catch (error) {
      log.error('pulsa SDK初始化出错了', error)
    }
  },

  send: (event: SingleEvent) => enter('send', PT_SINGLE, event),
  trace: (event: SingleEvent & { preParams?: Fields }) => enter('trace', PT_TRACE, event),

  /** Replaces the parameters that all single and trace events carry. */
  setParams(params: Fields = {}) {
    // Read when an event is built, not when it is sent, so events still waiting for the
    // configuration get the newest set. An event's own params win over these.
    state.para.evtsPrmCommon = params
  },

  setExtraReport(identifiers: Partial<Record<(typeof EXTRA_IDENTIFIERS)[number], string>>) {
    if (!isJsonObject(identifiers)) return log.error('setExtraReport调用错误')
    // Each call replaces the whole set: after { sn: '1' }, a call with { vaid: 'x' } leaves sn
    // undefined. Names outside the list are dropped.
    state.para.extraData = Object.fromEntries(EXTRA_IDENTIFIERS.map((name) => [name, identifiers[name]]))
  },

  batchReport,
}

function takeOptions(options: ClientOptions) {
  const { typed } = checksOf('init', options)
  // Says for each option whether it may be copied to the state. An absent one passes typed, but
  // the loop below sees only options that were handed in. A throttleDelay of -1 has the right type
  // yet fails the comparison, so the previous value stays.
  const passed = {
    onReportSuccess: typed('onReportSuccess', 'function'),
    onReportError: typed('onReportError', 'function'),
    hasConsent: typed('hasConsent', 'function'),
    transport: typed('transport', 'string', (name: string) => [XHR_TRANSPORT, BEACON_TRANSPORT].includes(name)),
    alwaysReport: typed('alwaysReport', 'boolean'),
    throttleDelay: typed('throttleDelay', 'number') && Number(options.throttleDelay) >= 0,
  }
  for (const [name, value] of Object.entries(options)) {
    // Fields such as mid have no entry in passed and are therefore not copied.
    if (passed[name as keyof ClientOptions]) Object.assign(state, { [name]: value })
  }
}

function enter(scope: string, pt: string, event: SingleEvent & { preParams?: Fields }) {
  const check = checksOf(scope, event)
  if (!check.required('eventId') || !check.typed('alwaysReport', 'boolean')) return
  const { eventId, params, preParams, alwaysReport } = event
  // A fetch that was put off for lack of consent has no timer, so the next event has to start it
  // again.
  fetchPostponedConfig()
  commonSend({ eventId, params, preParams, alwaysReport, pt, type: ORDINARY_EVENT })
}

// Runs on import, so the page is watched even before init.
watchPage()

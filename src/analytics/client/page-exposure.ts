/** Follows the page: reports each address that is entered and left, and sends what waits when the page is hidden. */
import { ORDINARY_EVENT, PAGE_EXPOSURE_CODE, PT_SINGLE } from '../common/service-contract'
import { updateConfigFetchTimer } from './config'
import { commonSend, flushCollectQueue, unconfiguredParams } from './entry'
import { addHashEvent, getReferrer } from './facts/page-facts'
import { log } from './log'
import { delayedQueue, realtimeQueue } from './merge-queue'
import type { EventRequest } from './records'
import { state } from './state'

let pageStartTime = state.loadTime
let lastLeftPage: string | undefined = ''

export function watchPage() {
  watchVisibility()
  appShow()
  for (const operation of ['pushState', 'replaceState'] as const) {
    const original = history[operation]
    history[operation] = (...args) => {
      onNavigation()
      original.apply(history, args)
    }
  }
  addHashEvent(onNavigation)
}

export function pageChange(isForced = false) {
  const previous = state.props.currentPageUrl
  if (!isForced && location.href === previous) return
  log.step('page Show')
  pageStartTime = Date.now()
  state.props.currentPageUrl = location.href
  Object.assign(state.para.evts, { tt: document.title, ws: location.href, rf: getReferrer(previous) })
  expose({ _recordTime: false })
}

function beforePageChange(isForced = false) {
  if (!isForced && lastLeftPage === state.props.currentPageUrl) return
  log.step('page Hide')
  lastLeftPage = state.props.currentPageUrl
  expose({ _recordTime: true, params: { duration: Date.now() - pageStartTime } })
}

function expose(details: Pick<EventRequest, '_recordTime' | 'params'>) {
  const { mid } = state.cfg.remote
  if (!mid) return log.warn('页面曝光时模块未初始化')
  commonSend({ eventId: `${mid}|${PAGE_EXPOSURE_CODE}`, pt: PT_SINGLE, type: ORDINARY_EVENT, _auto: true, ...details })
}

function onNavigation() {
  beforePageChange()
  setTimeout(() => pageChange())
}

/** A page that is frozen or closed counts as hidden first, also when the browser skips `visibilitychange`. */
function watchVisibility() {
  let wasHidden = document.visibilityState === 'hidden'
  const follow = ({ type }: Event) => {
    const isHidden = type === 'pagehide' || type === 'freeze' || document.visibilityState === 'hidden'
    if (isHidden === wasHidden) return
    wasHidden = isHidden
    if (isHidden) {
      beforePageChange(true)
      appHide()
    } else {
      appShow()
      pageChange(true)
    }
  }
  for (const type of ['visibilitychange', 'freeze', 'resume']) document.addEventListener(type, follow)
  for (const type of ['pagehide', 'pageshow']) window.addEventListener(type, follow)
}

function appShow() {
  log.step('app show')
  updateConfigFetchTimer()
  state.isSendImmediately = false
}

function appHide() {
  log.step('app hide')
  state.hiddenTime = Date.now()
  if (state.isConfigSet) flushCollectQueue()
  state.isSendImmediately = true
  realtimeQueue.run()
  delayedQueue.run()
  unconfiguredParams.send()
}

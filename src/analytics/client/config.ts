/** Gets the module's configuration from the service or from the cache, and keeps it fresh. */
import { isJsonObject } from '@/base/common/json'
import { sleep } from '@/base/common/sleep'
import { soundConfig } from './config-reply'
import { deepMerge } from './deep-merge'
import { flushCollectQueue } from './entry'
import { getLocalStorage, getLocalStorageKeyExpires, setLocalStorage } from './facts/storage'
import { log } from './log'
import type { Fields } from './records'
import { DEFAULT_REMOTE_CONFIG, isConsentWithdrawn, Rule, state } from './state'
import { request } from './transport/request'
import { REQUEST_TIMEOUT, TIME_OUT, type Outcome } from './transport/requester'

/** @public */
export const CONFIG_CACHE_KEY = '@pulsa_config'
/** In seconds. */
const CONFIG_RETRY_DELAYS = [1, 3, 10]
/**
 * Two hours in milliseconds; CACHE_SECONDS is the same span in seconds.
 */
const CONFIG_REFRESH_INTERVAL = 7_200_000
const REFRESH_WITHOUT_CONFIG_MS = 720_000
/** A timer of a page that was hidden this long may have been held back. */
const LONG_HIDDEN_MS = 720_000
const CACHE_SECONDS = 7200
const EMPTY_CACHE_SECONDS = 720

const TEST_ENVIRONMENTS: unknown[] = ['1', '2', '3']
const UNCHANGED = '0'

/** A fetch was due while the user didn't consent. */
let isPostponed = false

/**
 * A usable cache saves the request: the next fetch waits until the cache expires. Without a cache,
 * cached?.mid is undefined and differs from the module's id, so the fetch starts at once.
 */
export function startConfig() {
  const cached = state.isUseCache ? readCache() : undefined
  if (cached?.mid !== state.cfg.remote.mid) return void fetchConfig()
  // Not written back, as that would give the old configuration a new lifetime.
  refreshConfig(cached, false)
  putInForce(Rule.CACHED)
  setConfigFetchTimer(getLocalStorageKeyExpires(CONFIG_CACHE_KEY))
}

export function fetchPostponedConfig() {
  if (isPostponed) void fetchConfig()
}

/** Called when the page is shown again. */
export function updateConfigFetchTimer() {
  // lastConfigTime is the moment the next fetch is due, and undefined while one is running, which
  // prevents a second. Without a hiddenTime the difference is -Infinity, so the timer is left
  // alone.
  const { lastConfigTime, hiddenTime = Infinity } = state
  if (lastConfigTime === undefined) return
  const now = Date.now()
  if (lastConfigTime <= now) void fetchConfig()
  else if (now - hiddenTime >= LONG_HIDDEN_MS) setConfigFetchTimer(lastConfigTime - now)
}

function readCache(): Fields | undefined {
  try {
    const cached: unknown = JSON.parse(getLocalStorage(CONFIG_CACHE_KEY) ?? 'null')
    return isJsonObject(cached) ? cached : undefined
  } catch (error) {
    log.error('[helpers getlocalStorage] 解析cfg出错:', error)
    log.error('获取cacheConfig出错')
    return undefined
  }
}

/**
 * Up to the first await this runs at once, so the old timer and due time are gone before anything
 * else can look at them. If consent is missing, no new timer is set and the fetch waits for the
 * next event.
 */
async function fetchConfig() {
  clearTimeout(state.fetchConfigTimer)
  state.fetchConfigTimer = state.lastConfigTime = undefined
  isPostponed = false
  const outcome = await askWithRetries()
  if (!outcome) {
    isPostponed = true
    return
  }
  if (outcome.isOk) takeReply(outcome.reply)
  else takeFailure(outcome.reason)
  setConfigFetchTimer()
}

/** Undefined when the user's consent is missing at one of the tries. */
async function askWithRetries(): Promise<Outcome | undefined> {
  const { mid, mvs, ptime, ctime, paths } = state.cfg.remote
  const question = { cm: state.para.common.cm, type: state.cfg.local.type, mdls: [{ mid, mvs, ptime, ctime }] }
  // Consent is asked for again before each try, since it may be withdrawn during a pause. After
  // the third retry there is no further delay, and the fourth failure is returned.
  for (let retries = 0; !isConsentWithdrawn(); retries++) {
    if (retries) log.warn(`[fetch config]重试第${retries}次`)
    const outcome = await request.baseFetch(state.origins.configUrl + paths.configPath, 'POST', question)
    const delay = CONFIG_RETRY_DELAYS[retries]
    if (outcome.isOk || delay === undefined) return outcome
    await sleep(delay * 1000)
  }
  return undefined
}

function takeReply(reply: unknown) {
  const { data } = reply as Fields
  const first: unknown = Array.isArray(data) && data[0]
  // Under another module's configuration the client would refuse every event, and go on asking for that module.
  const { mid } = state.cfg.remote
  const config: Fields = isJsonObject(first) && (first.mid ?? mid) === mid ? first : {}
  // An unchanged part is removed from the reply so that the one in force stays: an empty events
  // list would otherwise replace it. On the first fetch there is nothing to keep.
  if (!state.isFirstFetch) {
    if (config.pstatus === UNCHANGED) delete config.module
    if (config.cstatus === UNCHANGED) delete config.events
  }
  // The configuration must be in the state before putInForce, which checks the waiting events
  // against it.
  refreshConfig(config, true)
  // A reply without envStatus counts as production.
  state.isPrd = !TEST_ENVIRONMENTS.includes(config.envStatus)
  putInForce(Rule.FETCHED)
}

function takeFailure(reason: string) {
  log.error('[fetch config]请求出错: ', reason)
  const message = reason === TIME_OUT ? `请求超过最大等待时间${REQUEST_TIMEOUT / 1000}秒` : '请求出错了'
  log.error('[fetch config] error:', { code: 1000, message })
  // After an earlier success the old configuration stays in force. With Rule.NONE events no longer
  // wait: the flush refuses those that aren't marked to be reported regardless.
  state.props.rule = state.isConfigReady ? Rule.KEPT : Rule.NONE
  flushCollectQueue()
}

function putInForce(rule: Rule) {
  state.isFirstFetch = false
  state.isConfigReady = true
  state.props.rule = rule
  flushCollectQueue()
}

function refreshConfig(reply: Fields, mayCache: boolean) {
  // Later layers win, so a field missing from the reply keeps its current value and falls back to
  // the default only if it was never set.
  const config = deepMerge(DEFAULT_REMOTE_CONFIG, state.cfg.remote, soundConfig(reply))
  state.cfg.remote = config
  if (!mayCache || !state.isUseCache) return
  setLocalStorage(CONFIG_CACHE_KEY, config, config.events.length ? CACHE_SECONDS : EMPTY_CACHE_SECONDS)
}

function setConfigFetchTimer(lifetime?: number) {
  if (lifetime) log.step('[registerConfigFetchTimer] 配置有效时间剩余:', lifetime)
  // In milliseconds. A lifetime of 0 or undefined gives way to two hours, or to twelve minutes
  // while there is no configuration.
  const delay = lifetime || (state.isConfigReady ? CONFIG_REFRESH_INTERVAL : REFRESH_WITHOUT_CONFIG_MS)
  clearTimeout(state.fetchConfigTimer)
  state.lastConfigTime = Date.now() + delay
  state.fetchConfigTimer = setTimeout(fetchConfig, delay)
}

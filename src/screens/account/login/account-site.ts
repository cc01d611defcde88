/** Shows the account site in an embedded view, and reacts to what its pages and the login page script tell. */
import { useTimeoutFn } from '@vueuse/core'
import { onMounted, onScopeDispose, ref, watch, type Ref } from 'vue'
import { hybridBridgeAsync } from '@/base/bridge'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { isLogin } from '@/base/common/user'
import { useChannel } from '@/base/listeners'
import { openLink } from '@/base/system-calls'
import { t } from '@/base/texts'
import { invoke } from '@/platform/channels'
import { openView, type EmbeddedView, type ViewOptions } from '@/platform/embedded-view'
import { isWebSite } from '@/platform/common/web-site'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import type { LoginBrand, LoginHost } from '../vocabulary'
import { loginAddress, loginPageData } from './login-address'
import { openLogins } from './open-logins'
import { bareAddress, isRedirectPage } from './page-script/addresses'
// Bundled like a worker, which gives one file without imports.
// eslint-disable-next-line import/default -- the bundler adds the export
import pageScript from './page-script/start?worker&url'
import { storeLogin } from './store-login'

/** The page is shown once its new style is drawn, and its own scripts have had their turn. */
const SHOW_AFTER_MS = 200
/** A redirect page that hasn't handed in a login by then has none. */
const REDIRECT_MS = 3000
const REFOCUS_MS = 100
/** This page takes no keys until its frame gets the focus anew. */
const GOOGLE_SIGN_IN = 'https://accounts.google.com/v3/signin'

/** @public */
export const getPreloadPath = () => pageScript

interface SiteOptions {
  props: { usemodule: LoginHost; loginBrandType: LoginBrand }
  container: Readonly<Ref<HTMLElement | null>>
  /** The site's page isn't to be seen until `onShown`. */
  onWait(): void
  onShown(): void
  onRoute(isLoginRoute: boolean): void
  onSkip(): void
  onLogin(): void
}

export function useAccountSite({ props, container, onWait, onShown, onRoute, onSkip, onLogin }: SiteOptions) {
  const store = useCommonStore()
  const data = loginPageData()
  const isShowBack = ref(false)
  const failure = ref<'network' | 'login'>()
  const address = () => loginAddress(props.loginBrandType, store.lang)
  const frame = () => container.value?.querySelector('iframe')
  let view: EmbeddedView | undefined

  const later = (action: () => void, ms: number) => useTimeoutFn(action, ms, { immediate: false })
  const showing = later(onShown, SHOW_AFTER_MS)
  const refocusing = later(() => frame()?.focus(), REFOCUS_MS)
  const redirectLimit = later(() => isLogin() || (failure.value = 'login'), REDIRECT_MS)

  const handlers: ViewOptions['handlers'] = {
    getDeviceInfo: () => hybridBridgeAsync('getDeviceInfo'),
    'Login-DomReady': (page: { url: string }) => invoke('Login-DomReady', page),
    'browser-skip': (url: string) => isWebSite(url) && openLink(url),
    'login-skip': onSkip,
    redrawn: () => showing.start(),
    'webview-pixel-ratio'(ratio: number) {
      const zoom = (devicePixelRatio * (container.value?.currentCSSZoom ?? 1)) / ratio
      view?.command({ type: 'style', css: `body { zoom: ${zoom} }` })
    },
    async 'login-success'(values: unknown) {
      if (!Array.isArray(values) || !values.length) return
      await storeLogin(values, clearCache)
      onLogin()
    },
  }

  const onEvent: ViewOptions['onEvent'] = (event) => {
    switch (event.type) {
      case 'dom-ready':
        return restyle()
      case 'loaded':
        return checkPage(event)
      case 'navigated':
        return followRoute(event.url)
      case 'close':
        return void clearCache().then(() => view?.command({ type: 'reload' }))
      case 'failed':
        commonLog(`login load failed: ${event.description} ${event.code}`, 'error')
        failure.value = 'network'
        $message.error(t('home.net-exception-check-ping'))
        onShown()
    }
  }

  function restyle() {
    commonLog('login load ready')
    redirectLimit.stop()
    const module = props.usemodule
    if (module === 'login_window') showing.start()
    else view?.command({ type: 'message', channel: 'redraw-style', arg: { module, isEx: true } })
  }

  function checkPage({ url, isEmpty }: { url: string; isEmpty: boolean }) {
    commonLog(`logion-dialog: did-finish-load: ${bareAddress(url)}`)
    if (isRedirectPage(url, data.redirectUrls)) redirectLimit.start()
    if (isEmpty) return commonLog('webview body not had element', 'error')
    commonLog('webview body had element')
    if (!url.startsWith(GOOGLE_SIGN_IN)) return
    frame()?.blur()
    refocusing.start()
  }

  function followRoute(url: string) {
    const isLoginRoute = url.split('/#/')[1]?.split('?')[0] === 'login'
    isShowBack.value = !isLoginRoute
    onRoute(isLoginRoute)
  }

  async function clearCache() {
    commonLog('清除session')
    await view?.clearCache().then(
      () => commonLog('清除session clearCache'),
      (error: unknown) => commonLog(`清除session error:${errorText(error)}`, 'error'),
    )
  }

  /** Always in a new view: addresses of two languages differ only in their fragment, which wouldn't load a page. */
  function load() {
    if (isLogin()) {
      commonLog("don't reload page")
      return onShown()
    }
    if (!container.value) return
    onWait()
    view?.close()
    showing.stop()
    redirectLimit.stop()
    failure.value = undefined
    isShowBack.value = false
    const options = { url: address(), preload: getPreloadPath(), data, handlers, onEvent }
    view = openView(container.value, t('home.login-quor'), options)
  }

  async function refreshAccountPage() {
    commonLog(`[quorAcount] refreshAccountPage:${bareAddress(address())}`)
    await clearCache()
    load()
  }

  openLogins.count++
  onMounted(load)
  onScopeDispose(() => {
    openLogins.count--
    view?.close()
  })
  watch(() => props.loginBrandType, refreshAccountPage)
  watch(
    () => store.netStatus,
    (isOnline) => {
      if (!isOnline || failure.value !== 'network') return
      commonLog('[quorAcount] network restore')
      load()
    },
  )
  useChannel(APP_MESSAGE_ENUM.APP_LANG_SCHEME_SYNC, ({ lang }) => {
    const message = { action: 'langChange', data: { lang } }
    view?.command({ type: 'window-message', data: message })
    commonLog(`handleLangChange content:${JSON.stringify(message)}`)
    refreshAccountPage().catch((error) => commonLog(`handleLangChange error:${errorText(error)}`, 'error'))
  })

  return { isShowBack, failure, load, goBack: () => view?.command({ type: 'back' }) }
}

/**
 * The start of the main window's page, and of the build for browsers. Here is only what the first screen needs; what can
 * wait comes with `dialogs/SharedDialogs.vue`.
 */
// The kit comes before all views, so that their styles win over its own.
import { uiKitRegistration } from '@/ui-kit/registration'
import { createApp } from 'vue'
import { START_LOCATION } from 'vue-router'
import { metricPlugin } from '@/analytics/entry-points'
import { WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { isLogin } from '@/base/common/user'
import { getISMainWindow } from '@/base/page'
import { loadTexts, t, texts } from '@/base/texts'
import { send } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import { LanguageManager } from '@/state/language-manager'
import { pinia } from '@/state/pinia'
import { listenToServers } from '@/state/server-reactions'
import { contextMenus } from '@/ui-kit/context-menu/context-menus'
import { runFeatures } from './features'
import App from './frame/App.vue'
import { appRouter } from './router/app-router'
import { getAuthCode } from './start/auth-code'
import { addDirectives } from './start/directives'
import { logErrors, logStartErrors } from './start/error-log'
import { listenToMainProcess } from './start/main-process-messages'
import { preparePage } from './start/page-globals'
import { addPageMembers } from './start/page-members'
import { startWebPage } from './start/web-page'

if (!getAuthCode()) {
  start().catch((error: unknown) => {
    showStartError(error)
    throw error
  })
}

async function start() {
  preparePage()
  logStartErrors()
  if (isWeb) startWebPage()
  else {
    // The main process sends its first messages as soon as this script has run.
    listenToMainProcess()
    if (isLogin()) void useCommonStore().GET_USER_INFO_BY_OFFLINE('page start')
  }
  listenToServers()
  await Promise.all([showApp(), runFeatures('prepare')])
  startHttpServer()
}

async function showApp() {
  LanguageManager.init()
  await loadTexts().catch((error: unknown) => commonLog(`The texts can't be loaded: ${error}`, 'error'))
  const app = createApp(App)
  uiKitRegistration(app)
  logErrors(app)
  addPageMembers(app)
  addDirectives(app)
  appRouter.onError((error) => appRouter.currentRoute.value === START_LOCATION && showStartError(error))
  for (const plugin of [pinia, texts, contextMenus, metricPlugin, appRouter]) app.use(plugin)
  app.mount('#app')
}

/** In place of a page that stays empty. The shared dialogs, such as the question before a quit, lie beside the window. */
function showStartError(error: unknown) {
  commonLog(`The page can't start: ${error}`, 'error')
  const place = document.getElementById('main_content_wrapper') ?? document.getElementById('app')!
  place.className = 'selectable'
  place.style.padding = '10vmin'
  place.textContent = `${t('home.crash-question')} (${error})`
}

/** On this message the main process opens its local server, looks for devices, and asks for connections to them. */
function startHttpServer() {
  if (isWeb || !getISMainWindow()) return
  send(WINDOW_MESSAGE_ENUM.WINDOW_MOUNTED)
  commonLog('WINDOW_MOUNTED startHttpServer')
}

/**
 * `appRouter`: shows one screen of the main window at a time, named by the hash of the page's address. Screens come from
 * their own code parts on first use; a route whose screen isn't there yet shows an empty content area.
 */
import { createRouter, createWebHashHistory, type Router } from 'vue-router'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { shownRoute } from '@/base/shown-route'
import { LoginExpired } from '@/data/login-expired'
import { failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { hasAccount } from '@/state/logged-in'
import { skipWebSite } from '@/state/web-site'
import { featureRoutes } from '../features'
import { fallBack } from './fall-back'

const emptyContent = { render: () => null }

export const appRouter = neverFailing(
  createRouter({
    history: createWebHashHistory(),
    routes: [
      ...featureRoutes,
      {
        path: '/welcome',
        name: 'welcome',
        component: () => (isWeb ? import('../welcome/WebLoginPage.vue') : import('../welcome/WelcomePage.vue')),
      },
      { path: '/:unmatched(.*)*', component: emptyContent, beforeEnter: fallBack },
    ],
  }),
)
routerMiddwareInit(appRouter)
appRouter.afterEach(() => (shownRoute.name = appRouter.currentRoute.value.name))
// The router throws on a name that it doesn't have; the notes ask for screens that this program may lack.
eventBus.on(
  'go-to-route',
  (route) => (typeof route === 'string' || appRouter.hasRoute(route.name)) && appRouter.push(route),
)

/** The web build shows its screens only to somebody who is logged in; others are sent to the web site. @public */
export function routerMiddwareInit(router: Router) {
  if (!isWeb) return
  // The store isn't touched sooner: it reads `Storage` when it is made, and this runs before the page has set that up.
  router.beforeEach(async () => {
    if (hasAccount()) return true
    let failure: unknown
    await useCommonStore()
      .GET_USER_DETAIL_INFO()
      .catch(({ cause }: Error) => (failure = cause))
    if (hasAccount()) return true
    // A server that fails doesn't say that nobody is logged in.
    if (failure && !(failure instanceof LoginExpired)) throw new Error(failureText(failure))
    void skipWebSite()
    return new Promise<never>(() => {})
  })
}

/** Callers needn't handle a navigation that comes to nothing: a screen that can't be loaded is logged here. */
function neverFailing(router: Router): Router {
  for (const change of ['push', 'replace'] as const) {
    const go = router[change]
    router[change] = (to) =>
      go(to).catch((error: unknown) => commonLog(`The route ${JSON.stringify(to)} failed: ${error}`, 'error'))
  }
  return router
}

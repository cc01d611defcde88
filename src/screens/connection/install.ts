/** Joins the connection screens to the page. */
import type { RouteRecordRaw } from 'vue-router'
import type { Feature } from '@/base/feature'

const routes: RouteRecordRaw[] = [
  {
    path: '/connection',
    name: 'connection',
    redirect: '/connection/index',
    component: () => import('./center/DeviceInterconnectContainer.vue'),
    async beforeEnter({ query }) {
      // Runs before the page is entered, also when `/connection` redirects to its child, since the
      // child's route matches this record too. Unless the query has both values, the note's module
      // isn't loaded from here.
      if (query.backRouter && query.mobileDeviceId) (await import('./center/back-note')).saveBackNote(query)
    },
    children: [{ path: 'index', name: 'index', component: () => import('./home/ConnectionHome.vue') }],
  },
  { path: '/connection/detail', name: 'connect-detail', component: () => import('./center/ConnectDetail.vue') },
]

export default { routes } satisfies Feature

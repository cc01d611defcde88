/** The routes of the connection screens, for the main window's router. Their screens come in one piece of code. */
import type { RouteRecordRaw } from 'vue-router'

export const connectionRoutes: RouteRecordRaw[] = [
  {
    path: '/connection',
    name: 'connection',
    redirect: '/connection/index',
    component: () => import('./center/DeviceInterconnectContainer.vue'),
    async beforeEnter({ query }) {
      if (query.backRouter && query.mobileDeviceId) (await import('./center/back-note')).saveBackNote(query)
    },
    children: [{ path: 'index', name: 'index', component: () => import('./home/ConnectionHome.vue') }],
  },
  { path: '/connection/detail', name: 'connect-detail', component: () => import('./center/ConnectDetail.vue') },
]

/** `disconnectPromptRouter`: the one screen of the disconnect-prompt window. */
import { createRouter, createWebHashHistory } from 'vue-router'

export const disconnectPromptRouter = createRouter({
  history: createWebHashHistory(),
  routes: [{ path: '/disconnectprompt', name: 'disconnectprompt', component: { render: () => null } }],
})

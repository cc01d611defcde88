/** `disconnectPromptRouter`: the one screen of the disconnect-prompt window. */
import { createRouter, createWebHashHistory } from 'vue-router'
import DisconnectPrompt from '@/screens/connection/prompt/DisconnectPrompt.vue'

export const disconnectPromptRouter = createRouter({
  history: createWebHashHistory(),
  routes: [{ path: '/disconnectprompt', name: 'disconnectprompt', component: DisconnectPrompt }],
})

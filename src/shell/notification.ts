/** The start of the notification windows' page. */
import { uiKitRegistration } from '@/ui-kit/registration'
import { createApp, h } from 'vue'
import { RouterView } from 'vue-router'
import { initTask } from '@/analytics/game-task'
import { loadTexts, texts } from '@/base/texts'
import { receivePrompts } from '@/screens/connection/prompt/prompt'
import { LanguageManager } from '@/state/language-manager'
import { pinia } from '@/state/pinia'
import { disconnectPromptRouter } from './router/disconnect-prompt-router'
import { logErrors, logStartErrors } from './start/error-log'
import { preparePage } from './start/page-globals'

preparePage()
logStartErrors()
// Runs before the app exists, so it can't count on a mounted screen.
receivePrompts()
void showApp()

async function showApp() {
  LanguageManager.init()
  // Awaited before the app is created, so that the first rendering already has the texts.
  await loadTexts()
  // The root has no content of its own; it shows whatever screen the router matches.
  const app = createApp({ render: () => h(RouterView) })
  uiKitRegistration(app)
  logErrors(app)
  // The router has to be installed before mounting, since `RouterView` gets its route from it.
  app.use(pinia).use(texts).use(disconnectPromptRouter).mount('#app')
  initTask()
}

/** Starts the services within this process. The local server follows when the main page is mounted. */
import { addBridges } from '@/base/main/bridge'
import { app } from '@/platform/main/app'
import { restartOnRequest } from './server/restart'
import { syncBridge } from './sync/sync-bridge'
import { SyncServiceManager } from './sync/sync-client'
import { answerServiceQuestions } from './windows-services'

export function startServices() {
  addBridges('common', syncBridge)
  answerServiceQuestions()
  restartOnRequest()
  // Made now, it hears the page from its first command on.
  const syncService = SyncServiceManager.getInstance()
  app.beforeEnd(() => syncService.sleepPollingRate())
}

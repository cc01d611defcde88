/** Starts the services within this process. The local server follows when the main page is mounted. */
import { addBridges } from '../bridge/dispatcher'
import { ApplicationMananger } from './helper-hub'
import { restartOnRequest } from './server/restart'
import { syncBridge } from './sync/sync-bridge'
import { SyncServiceManager } from './sync/sync-client'
import { answerServiceQuestions } from './windows-services'

export function startServices() {
  addBridges('common', syncBridge)
  answerServiceQuestions()
  restartOnRequest()
  // Made now, they hear the page from its first packet and command on.
  ApplicationMananger.getInstance()
  SyncServiceManager.getInstance()
}

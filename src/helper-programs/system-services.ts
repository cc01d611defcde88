/** Whether the maker's two Windows services run, and their start. Where there are no such services they count as running. */
import { isWeb } from '@/base/common/build'
import { invoke } from '@/platform/channels'
import type { SystemServiceName } from './common/system-services'

const check = async (name: SystemServiceName): Promise<boolean> => isWeb || invoke('winServices/isRunning', name)

async function start(name: SystemServiceName): Promise<void> {
  if (!isWeb) await invoke('winServices/open', name)
}

export const ConnectServiceUtil = {
  checkConnectService: () => check('DunmereService'),
  startConnetService: () => start('DunmereService'),
}

export const SyncServiceUtil = {
  checkSyncService: () => check('quorSyncService'),
  startSyncService: () => start('quorSyncService'),
}

/** Joins the sync service's channel to the page: its messages are published by module, and it is told how often to poll. */
import { isWeb } from '@/base/common/build'
import type { Feature } from '@/base/feature'
import { useCommonStore } from '@/state/common-store'
import { initQuorSyncListener } from './sync-listener'
import { SyncPollingManager } from './sync-polling'

export default {
  prepare() {
    initQuorSyncListener((message) => message && useCommonStore().UPDATE_MODULE_SYNC_STATE(message))
    SyncPollingManager.getInstance()
  },

  /** The main process reaches the service before this page can hear of it, and the service keeps its last rates. */
  start() {
    if (!isWeb) SyncPollingManager.getInstance().restorePollingRate()
  },
} satisfies Feature

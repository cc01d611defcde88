/** Joins the sync service's channel to the page: its messages are published by module, and it is told how often to poll. */
import type { Feature } from '@/base/feature'
import { useCommonStore } from '@/state/common-store'
import { initQuorSyncListener } from './sync-listener'
import { SyncPollingManager } from './sync-polling'

export default {
  prepare() {
    initQuorSyncListener((message) => message && useCommonStore().UPDATE_MODULE_SYNC_STATE(message))
    SyncPollingManager.getInstance()
  },
} satisfies Feature

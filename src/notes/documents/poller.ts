/** `docSyncPoller`: pulls the documents regularly. Once this file is loaded, the network also starts and stops it. */
import { isWeb } from '@/base/common/build'
import { useNoteStore } from '../store/note-store'
import { PollingTimer } from './polling-timer'
import { asyncStateAndPull } from './storage'

const POLL_MS = 5000

const timer = new PollingTimer()

function poll() {
  // While the sync service downloads, its messages name each change.
  if (isWeb || !useNoteStore().docAsyncLoading) void asyncStateAndPull()
}

export const docSyncPoller = {
  start: () => timer.start(poll, POLL_MS),
  stop: () => timer.stop(),
}

addEventListener('online', docSyncPoller.start)
addEventListener('offline', docSyncPoller.stop)

/** Web build: an edit lives only in the page until it is uploaded, and a tab closes without leaving its note. */
import { useEventListener, watchDebounced } from '@vueuse/core'
import { doSaveAllService } from '@/notes/sync/push'
import { readWithUnfinishedWord } from '../shared/composition'
import { openNote } from './note-settings'

const UPLOAD_PAUSE_MS = 2000
const LONGEST_WAIT_MS = 15_000

export function useWebUploads() {
  watchDebounced(() => openNote().updateTime, doSaveAllService, { debounce: UPLOAD_PAUSE_MS, maxWait: LONGEST_WAIT_MS })

  // Saves the last keys into the cache. `capture` puts it before the check for changes that aren't uploaded yet.
  const saveLastKeys = () => void (globalThis.$editor && readWithUnfinishedWord(globalThis.$editor))
  useEventListener(window, 'beforeunload', saveLastKeys, { capture: true })
}

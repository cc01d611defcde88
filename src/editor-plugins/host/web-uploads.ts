/** Web build: an edit lives only in the page until it is uploaded, and a tab closes without leaving its note. */
import { useEventListener, watchDebounced } from '@vueuse/core'
import { localData } from '@/notes/cache/local-data'
import { doSaveAllService } from '@/notes/sync/push'
import { readWithUnfinishedWord } from '../shared/composition'
import { openNote } from './note-settings'

const UPLOAD_PAUSE_MS = 2000
const LONGEST_WAIT_MS = 15_000

export function useWebUploads() {
  watchDebounced(() => openNote().updateTime, doSaveAllService, { debounce: UPLOAD_PAUSE_MS, maxWait: LONGEST_WAIT_MS })

  useEventListener(window, 'beforeunload', (event) => {
    // Reading the content saves the last keys into the cache.
    if (globalThis.$editor) readWithUnfinishedWord(globalThis.$editor)
    if (!localData.unsavedEdit(openNote().guid ?? '')) return
    void doSaveAllService()
    event.preventDefault()
  })
}

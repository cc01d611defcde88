/** Web build: an edit lives only in the page until it is uploaded, and a tab closes without leaving its note. */
import { watchDebounced } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { isFileUploadDone, waitEditorTaskFinished } from '@/notes/services/editor-tasks'
import { doSaveAllService } from '@/notes/sync/push'
import { registerChanges } from '@/state/unsent-changes'
import { readWithUnfinishedWord } from '../shared/composition'
import { openNote } from './note-settings'

const UPLOAD_PAUSE_MS = 2000
const LONGEST_WAIT_MS = 15_000

export function useWebUploads() {
  watchDebounced(() => openNote().updateTime, doSaveAllService, { debounce: UPLOAD_PAUSE_MS, maxWait: LONGEST_WAIT_MS })

  function hasUnsent() {
    // Saves the last keys into the cache, which is asked next.
    if (globalThis.$editor) readWithUnfinishedWord(globalThis.$editor)
    return !isFileUploadDone()
  }
  onScopeDispose(registerChanges({ hasUnsent, finish: () => waitEditorTaskFinished() }))
}

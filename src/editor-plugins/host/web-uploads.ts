/** Web build: an edit lives only in the page until it is uploaded, and a tab closes without leaving its note. */
import { useEventListener, useThrottleFn, watchDebounced } from '@vueuse/core'
import type { Editor } from 'hugerte'
import { onScopeDispose, type Ref } from 'vue'
import { isFileUploadDone, waitEditorTaskFinished } from '@/notes/services/editor-tasks'
import { doSaveAllService, refreshOpenNote } from '@/notes/sync/push'
import { registerChanges } from '@/state/unsent-changes'
import { readWithUnfinishedWord } from '../shared/composition'
import { openNote } from './note-settings'

const UPLOAD_PAUSE_MS = 2000
const LONGEST_WAIT_MS = 15_000
/** Coming back to a page may be told by several events. */
const RETURN_MS = 1000

export function useWebUploads(editor: Ref<Editor | undefined>) {
  watchDebounced(() => openNote().updateTime, doSaveAllService, { debounce: UPLOAD_PAUSE_MS, maxWait: LONGEST_WAIT_MS })

  // No sync service tells the page what was written elsewhere while the user was away. The note's frame mostly has the
  // focus then, and the window isn't told of it.
  const comeBack = useThrottleFn(refreshOpenNote, RETURN_MS)
  useEventListener(document, 'visibilitychange', () => document.visibilityState === 'visible' && void comeBack())
  useEventListener(window, 'focus', comeBack)
  useEventListener(() => editor.value?.getWin(), 'focus', comeBack)
  // When a computer wakes up, the network comes back after the user.
  useEventListener(window, 'online', refreshOpenNote)

  function hasUnsent() {
    // Saves the last keys into the cache, which is asked next.
    if (globalThis.$editor) readWithUnfinishedWord(globalThis.$editor)
    return !isFileUploadDone()
  }
  onScopeDispose(registerChanges({ hasUnsent, finish: () => waitEditorTaskFinished() }))
}

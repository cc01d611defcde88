/** A quit first ends a running recording, and waits for the files that are on their way into the note. */
import type { Editor } from 'hugerte'
import { isFileUploadDone } from '@/notes/services/editor-tasks'
import { holdQuit } from '@/state/hold-quit'

const CHECK_MS = 250

export function holdQuitForFiles(editor: Editor) {
  let isHeld = false
  // Every block that waits for a file has been inserted.
  editor.on('SetContent', () => {
    if (isHeld || isFileUploadDone()) return
    isHeld = true
    const stored = Promise.withResolvers<void>()
    const release = holdQuit('store the files of a note', () => {
      // Despite its name this saves the recording too, only without a message.
      editor.dispatch('cancelRecordingAudio')
      return stored.promise
    })
    const timer = setInterval(() => {
      if (!editor.removed && !isFileUploadDone()) return
      clearInterval(timer)
      isHeld = false
      release()
      stored.resolve()
    }, CHECK_MS)
  })
}

/** A quit first saves the last keys, ends a running recording, and waits for files on their way into the note. */
import type { Editor } from 'hugerte'
import { isFileUploadDone } from '@/notes/services/editor-tasks'
import { holdQuit } from '@/state/hold-quit'
import { readWithUnfinishedWord } from '../shared/composition'

const CHECK_MS = 250

/** An edit is saved only when the content is read, after a pause in typing. From then on the save holds the quit. */
export function holdQuitForTyping(editor: Editor) {
  let release: (() => void) | undefined
  editor.on('input change', () => {
    release ??= holdQuit('read the edited note', async () => void readWithUnfinishedWord(editor))
  })
  function stopHolding() {
    release?.()
    release = undefined
  }
  editor.on('GetContent', ({ selection, format }) => {
    // While a word is composed, the content is read but not saved.
    if (!selection && format === 'html' && !editor.composing) stopHolding()
  })
  editor.on('remove', stopHolding)
}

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

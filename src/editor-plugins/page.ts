/** The editor's stand-alone page: one editor over the page's text area, handed to whoever embeds the page. */
import type { Editor } from 'hugerte'
import { createEditor, type NoteEditorOptions } from './create-editor'
import { loadNote, readAfterEdits } from './note-document'
import { SAMPLE_NOTE } from './sample-note'
import { fire } from './shared/events'

declare global {
  interface Window {
    editor?: Editor
    /** Passes note XML through the rules of every plug-in, in and out. */
    repair?: (content: string) => string
    /** Provided by the embedding program. */
    control?: { onEditorInitFinished(): void }
  }
}

const TOOLBAR = [
  'layout divider qnoteaudio qnotedoc qnote-table qnote-image qnote-video symbol qnote-alphalist qnote-numlist ' +
    'qnote-bullist qnote-todolist qnote-color qnote-font qnote-search qnote-hilitecolor',
  'undo redo emoticons image code forecolor underline italic strikethrough fontsize bold | ' +
    'alignleft aligncenter alignright alignjustify',
]

export async function openEditorPage(options: NoteEditorOptions = {}) {
  const textArea = document.querySelector('textarea')!
  textArea.value = SAMPLE_NOTE
  const editor = await createEditor(textArea, { height: 1000, toolbar: TOOLBAR, ...options })
  window.editor = editor
  fire(editor, 'QnoteModeChange', { isDark: false })
  readAfterEdits(editor)
  // Here no host answers for the system; the browser itself refuses a microphone that isn't allowed.
  editor.addCommand('isMicroPhoneGranted', () => void editor.execCommand('notifyMicroPhoneRet', false, true))
  window.repair = (content) => {
    loadNote(editor, content)
    return editor.getContent()
  }
  window.control?.onEditorInitFinished()
  return editor
}

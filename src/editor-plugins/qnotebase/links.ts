/** A link in a note is never followed by the editor: the host decides what it opens. */
import type { Editor } from 'hugerte'
import { delegateEvent, fire } from '../shared/events'

declare module '../shared/events' {
  interface NoteEvents {
    QnoteOpenUrl: { url: string }
  }
}

export function openLinksThroughHost(editor: Editor) {
  delegateEvent(editor, 'qnote-share', 'click', (share) => {
    editor.execCommand('OpenQnoteShareLink', false, share.getAttribute('link'))
  })
  delegateEvent(editor, 'a', 'click', (link, event) => {
    event.preventDefault()
    const url = link.getAttribute('href')
    if (url) fire(editor, 'QnoteOpenUrl', { url })
  })
  delegateEvent(editor, 'a[href]', 'mousedown', (link) => editor.selection.select(link))
}

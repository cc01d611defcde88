/** Asks the host to show a picture large. */
import type { Editor } from 'hugerte'
import { getAttr } from '../shared/dom'
import { fire } from '../shared/events'

/**
 * Adds the event to the shared map, so that its name and the shape of its data are known to the
 * type checker.
 */
declare module '../shared/events' {
  interface NoteEvents {
    QnoteImageViewer: { src: string; rect: DOMRect; mode: string; naturalWidth: number; naturalHeight: number }
  }
}

export function viewPictureOf(editor: Editor, frame: HTMLElement) {
  const picture = frame.querySelector('img')
  if (!picture) return
  // Both sizes are 0 as long as the picture hasn't loaded. The rectangle below is relative to the
  // viewport of the editor's own document.
  const { naturalWidth, naturalHeight } = picture
  const mode = getAttr(editor.getBody(), 'data-image-mode')
  const rect = picture.getBoundingClientRect()
  fire(editor, 'QnoteImageViewer', { src: getAttr(picture, 'src'), rect, mode, naturalWidth, naturalHeight })
}

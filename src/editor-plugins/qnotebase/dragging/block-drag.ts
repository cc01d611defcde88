/** A block on its way to another place in the note. The engine moves it, to where the caret is at the drop. */
import type { Editor } from 'hugerte'
import { setCaretAtEnd } from '../../shared/caret'
import { closest, getAttr } from '../../shared/dom'
import { fire, listen, sendTask } from '../../shared/events'
import { createAutoScroll } from './auto-scroll'
import { elementUnder, hideDropLine, removeDropLine, showDropLine } from './drop-line'

declare module 'hugerte' {
  interface Editor {
    draggingInEditor?: boolean
  }
}

declare module '../../shared/events' {
  interface NoteEvents {
    /** The host drags the picture of an attachment. */
    QnoteGhostMoveStart: { tag: string; element: HTMLElement }
  }
}

const DRAGGED = ['divider', 'audio', 'layout', 'image', 'video', 'doc', 'location']
  .map((kind) => `.plugin-${kind}`)
  .join()

/** Their place in this list, from 1, is their number in analytics. */
const ATTACHMENTS = [
  'qnote-audio2',
  'qnote-doc',
  'qnote-link',
  'qnote-audio',
  'tuya',
  'qnote-image',
  'qnote-video',
  'qnote-table',
]

export function dragBlocks(editor: Editor) {
  const scrolling = createAutoScroll(editor)
  let dragged: HTMLElement | null = null

  function showLanding(event: MouseEvent) {
    const element = elementUnder(editor, event)
    if (dragged?.contains(element)) hideDropLine(editor)
    else if (dragged) showDropLine(editor, element)
  }

  function end() {
    scrolling.stop()
    dragged = null
    editor.draggingInEditor = false
    removeDropLine(editor)
    editor.getBody().classList.remove('dragging')
  }

  editor.on('dragstart', (event) => {
    dragged = event.isDefaultPrevented() ? null : closest(event.target as Node, DRAGGED)
    editor.draggingInEditor = Boolean(dragged)
    if (dragged) editor.getBody().classList.add('dragging')
  })
  editor.on('mousemove', (event) => {
    if (!dragged && !editor.qnoteSelctionChanging) return
    if (scrolling.follow(event.clientY)) removeDropLine(editor)
    else showLanding(event)
  })
  // The engine puts the caret under the pointer, but a block lands between lines.
  editor.on('SelectionChange', () => {
    const { startContainer, startOffset } = editor.selection.getRng()
    const line = dragged && closest(startContainer, 'p:not([data-mce-caret], [contenteditable="false"] *)')
    if (line && (startContainer !== line || startOffset < line.childNodes.length)) setCaretAtEnd(editor, line)
  })
  // The engine looks for the caret before it fires its drop.
  editor.on('mouseup', (event) => void (dragged && showLanding(event)), true)
  editor.on('drop', (event) => {
    showLanding(event)
    end()
  })
  editor.on('mouseup dragend', end)
  listen(editor, 'qnoteMouseUp', () => {
    editor.qnoteSelctionChanging = false
    end()
  })
  editor.getDoc().addEventListener('wheel', (event) => dragged && event.preventDefault(), { passive: false })
  listen(editor, 'QnoteGhostMoveStart', ({ tag, element }) => reportGhostDrag(editor, tag, element))
}

function reportGhostDrag(editor: Editor, tag: string, element: HTMLElement) {
  fire(editor, 'HideContextMenu')
  const main = element.querySelector('.plugin-mode_main')
  const isDoodle = tag === 'qnote-image' && getAttr(main, 'data-image-type') === 'tuya'
  const kind = ATTACHMENTS.indexOf(isDoodle ? 'tuya' : tag) + 1
  const name = tag === 'qnote-audio' ? 'luyin.mp3' : getAttr(main ?? element, 'data-filename')
  if (kind) sendTask(editor, 'ATTACTMENT_DRAG', { oper_obj: kind, suffix: name.split('.').at(-1) })
}

/**
 * Guards blocks against the editing keys. `data-qnote-preventdelete` is never deleted by a key; `data-delete-twice` is
 * selected by the first press and deleted by the second.
 */
import type { Editor, EditorEvent } from 'hugerte'
import { setCaret, setCaretAtEnd } from '../shared/caret'
import {
  BOOKMARK,
  closest,
  CONFIG_BLOCK,
  contentElements,
  findAll,
  getAttr,
  isText,
  matches,
  POPUP,
  previousElementSibling,
  TITLE_BLOCK,
  titleHeading,
} from '../shared/dom'
import { fire, later, type NoArguments } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { keepDeletionsInFields } from './fields'
import { keepHeadOutOfEdits } from './note-head'

declare module '../shared/events' {
  interface NoteEvents {
    ImageViewEsc: NoArguments
    ImageViewKey: { event: KeyboardEvent }
  }
}

const PROTECTED = '[data-qnote-preventdelete="true"]'
/** Arrows, and plus and minus on both keypads. */
const VIEWER_KEY_CODES = [37, 38, 39, 40, 187, 189, 107, 109]
const NEVER_DRAGGED = `[data-qnote-tag="qnote-font"], ${BOOKMARK}, p, li, body`
const NOTHING_DRAGGED_FROM = `${TITLE_BLOCK}, ${CONFIG_BLOCK}, ${POPUP}, [data-qnote-tag="qnote-table"], [data-qnote-tag="qnote-shorthand"]`

export default function preventdelete(editor: Editor) {
  keepHeadOutOfEdits(editor)
  keepDeletionsInFields(editor)
  editor.on('keydown', (event) => {
    if (editor.isPreviewStatus) return passToViewer(editor, event)
    if (event.key === 'Enter' && event.shiftKey) return swallow(event)
    if (!isDeleteKey(event) || event.isDefaultPrevented()) return
    // Ctrl+A in an empty note selects its empty line. The browser would delete the title along with it.
    if (emptyParagraph(editor)) editor.selection.collapse(true)
    const isHandled = (event.key === 'Delete' && deleteEmptyParagraph(editor)) || refusesDeletion(editor, event)
    if (isHandled) event.preventDefault()
  })

  editor.on('keyup', (event) => {
    if (!isDeleteKey(event) || !editor.selection.isCollapsed()) return
    later(editor, 0, () => {
      editor.getContent()
      editor.undoManager.add()
    })
  })

  editor.on('dragstart', (event) => {
    const node = event.target as Node
    editor.QnoteIsDragging = !(isText(node) || matches(node, NEVER_DRAGGED) || closest(node, NOTHING_DRAGGED_FROM))
    if (!editor.QnoteIsDragging) event.preventDefault()
  })

  editor.on('ShowCaret', (event) => {
    const target = event.target as Node
    if (closest(target, `${CONFIG_BLOCK}, ${POPUP}`) || matches(target, PROTECTED)) event.preventDefault()
    if (matches(target, TITLE_BLOCK)) setCaret(editor, titleHeading(editor)!)
  })
}

function swallow(event: EditorEvent<KeyboardEvent>) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

function passToViewer(editor: Editor, event: EditorEvent<KeyboardEvent>) {
  if (event.key === 'Escape') fire(editor, 'ImageViewEsc')
  if (VIEWER_KEY_CODES.includes(event.keyCode)) fire(editor, 'ImageViewKey', { event })
  else console.log('预览状态不可编辑')
  // Also the viewer's keys: plus and minus would otherwise be typed into the note.
  swallow(event)
}

function emptyParagraph(editor: Editor): HTMLElement | undefined {
  const paragraph = closest(editor.selection.getNode(), 'p:not([data-mce-caret], [contenteditable])')
  return paragraph && /^(<br[^>]*>)?$/.test(paragraph.innerHTML) ? paragraph : undefined
}

/** Returns whether the key has done its work. */
function deleteEmptyParagraph(editor: Editor): boolean {
  const paragraph = emptyParagraph(editor)
  if (!paragraph) return false
  const { nextSibling: next, previousSibling: previous } = paragraph
  if (next) {
    setCaret(editor, next)
    paragraph.remove()
  } else if (previous && !matches(previous, PROTECTED)) editor.execCommand('Delete')
  return Boolean(next)
}

function refusesDeletion(editor: Editor, event: KeyboardEvent): boolean {
  const { startContainer: start, startOffset, endContainer: end, collapsed } = editor.selection.getRng()
  if (!collapsed) {
    const node = editor.selection.getNode()
    if (node.matches('[contenteditable="false"][data-mce-selected]')) {
      if (node.matches(`${TITLE_BLOCK}, ${CONFIG_BLOCK}`)) return true
      // With Ctrl the engine would leave it.
      return (event.ctrlKey || event.metaKey || event.altKey) && editor.execCommand('Delete')
    }
    // All of the text in a protected field, such as a table cell, may go: the field stays.
    const isFieldText = matches(start, '[contenteditable="true"]') && start.contains(end)
    return matches(start, `${PROTECTED}:not(p)`) && !isFieldText
  }
  const previous = previousElementSibling(start)
  const caretSide = getAttr(start, 'data-mce-caret')
  if (caretSide === (event.key === 'Delete' ? 'after' : 'before')) {
    leaveBlock(editor, start as Element, event.key === 'Delete')
    return true
  }
  const isBehindBlock = startOffset === 0 && caretSide === 'after'
  if (!isBehindBlock || !previous?.matches('[data-delete-twice="true"]:not([data-qnote-selected="1"])')) return false
  if (!previous.querySelector('.status-recording')) editor.selection.select(previous)
  return true
}

/** A key that deletes away from the block finds the line or block on the other side of the engine's caret. */
function leaveBlock(editor: Editor, caretLine: Element, isForward: boolean) {
  const content = contentElements(editor)
  const next = isForward
    ? content.find((each) => caretLine.compareDocumentPosition(each) & Node.DOCUMENT_POSITION_FOLLOWING)
    : content.findLast((each) => caretLine.compareDocumentPosition(each) & Node.DOCUMENT_POSITION_PRECEDING)
  if (!next) return
  if (!next.isContentEditable) return void editor.selection.select(next)
  const line = findAll(next, 'li').at(isForward ? 0 : -1) ?? next
  if (isForward) setCaret(editor, line)
  else setCaretAtEnd(editor, line)
}

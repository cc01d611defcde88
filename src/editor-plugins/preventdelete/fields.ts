/**
 * The title, a table cell and each text of a card is a field of its own. A deletion key reaches neither out of it nor into
 * one from outside.
 */
import type { Editor } from 'hugerte'
import { closest, FILLER, lastRealChild } from '../shared/dom'
import { rangeBetween, type Point } from '../shared/points'

const fieldOf = (node: Node) => closest(node, 'body [contenteditable="true"]')

/** Also when a chosen format waits for text there. */
const isEmpty = (field: Element) => !lastRealChild(field) && !field.textContent.replaceAll(FILLER, '')

/** A key that deletes by word would take a picture between two lines along. */
const holdsBlock = (start: Point, end: Point) =>
  Boolean(rangeBetween(start, end).cloneContents().querySelector('div[data-qnote-tag]'))

export function keepDeletionsInFields(editor: Editor) {
  /** It follows the deletion. */
  let caret: Range | undefined

  const guard = (event: InputEvent) => {
    // Any other input forgets the caret of a deletion that found nothing to delete, and so had no `input` event.
    caret = event.inputType.startsWith('delete') ? editor.selection.getRng().cloneRange() : undefined
    if (!caret) return
    const [start, end] = [fieldOf(caret.startContainer), fieldOf(caret.endContainer)]
    const isForward = caret.collapsed && event.inputType.endsWith('Forward')
    const isByWord = caret.collapsed && !event.inputType.startsWith('deleteContent')
    const reachesTooFar = ({ startContainer, startOffset, endContainer, endOffset, collapsed }: StaticRange) =>
      fieldOf(startContainer) !== start ||
      fieldOf(endContainer) !== end ||
      // At the end of a line above a table, Firefox deletes the letter before the caret on Ctrl+Delete.
      (isForward && !collapsed && caret!.comparePoint(endContainer, endOffset) <= 0) ||
      (isByWord && holdsBlock({ node: startContainer, offset: startOffset }, { node: endContainer, offset: endOffset }))
    if ((start && isEmpty(start)) || event.getTargetRanges().some(reachesTooFar)) event.preventDefault()
  }
  editor.on('beforeinput', guard)
  // While the engine runs a command of the browser's, it hides the event that Safari fires for it.
  editor.on('init', () => editor.getDoc().addEventListener('beforeinput', guard, true))
  editor.on('BeforeExecCommand', ({ command }) => {
    caret = /^(forward)?delete$/i.test(command) ? editor.selection.getRng().cloneRange() : undefined
  })
  // After it has deleted the last object of a field, the engine looks for the caret's next place in the whole note.
  editor.on('input ExecCommand', () => {
    const field = caret && fieldOf(caret.startContainer)
    if (field && !field.contains(editor.selection.getRng().startContainer)) editor.selection.setRng(caret!)
    caret = undefined
  })
}

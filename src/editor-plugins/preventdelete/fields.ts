/**
 * The title, a table cell and each text of a card is a field of its own. A deletion key reaches neither out of it nor into
 * one from outside.
 */
import type { Editor } from 'hugerte'
import { closest, FILLER, lastRealChild } from '../shared/dom'

const fieldOf = (node: Node) => closest(node, 'body [contenteditable="true"]')

/** Also when a chosen format waits for text there. */
const isEmpty = (field: Element) => !lastRealChild(field) && !field.textContent.replaceAll(FILLER, '')

export function keepDeletionsInFields(editor: Editor) {
  /** It follows the deletion. */
  let caret: Range | undefined

  editor.on('beforeinput', (event) => {
    if (!event.inputType.startsWith('delete')) return
    caret = editor.selection.getRng().cloneRange()
    const [start, end] = [fieldOf(caret.startContainer), fieldOf(caret.endContainer)]
    const leavesField = (range: StaticRange) =>
      fieldOf(range.startContainer) !== start || fieldOf(range.endContainer) !== end
    const isForward = caret.collapsed && event.inputType.endsWith('Forward')
    // At the end of a line above a table, Firefox deletes the letter before the caret on Ctrl+Delete.
    const isBehind = ({ collapsed, endContainer, endOffset }: StaticRange) =>
      isForward && !collapsed && caret!.comparePoint(endContainer, endOffset) <= 0
    const isRefused = (range: StaticRange) => leavesField(range) || isBehind(range)
    if ((start && isEmpty(start)) || event.getTargetRanges().some(isRefused)) event.preventDefault()
  })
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

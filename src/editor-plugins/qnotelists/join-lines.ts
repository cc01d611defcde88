/**
 * Backspace and Delete between a paragraph and a list item. The engine leaves them to the browser, which drops a
 * highlight, link or colour that covers the whole of the second line.
 */
import type { Editor } from 'hugerte'
import { closest, LIST, nextElementSibling, previousElementSibling } from '../shared/dom'
import { isLineBreak } from './list-nodes'
import { tidyNestedLists } from './list-deletion'
import { keepingSelection } from './range-markers'
import { joinNeighbourLists } from './toggle-list'

const LINE = 'p, li'

export function joinParagraphAndItem(editor: Editor) {
  // The browser's own event comes only when no plug-in has taken the key.
  editor.on('beforeinput', (event) => {
    const isDeletion = event.isTrusted && /^delete(Content|Word)/.test(event.inputType)
    const [gap] = isDeletion && editor.selection.isCollapsed() ? event.getTargetRanges() : []
    const [first, second] = [closest(gap?.startContainer, LINE), closest(gap?.endContainer, LINE)]
    if (!first || !second?.textContent) return
    const list = listBeside(first, second)
    if (!list || coversText(editor, gap!)) return
    event.preventDefault()
    editor.undoManager.transact(() => join(editor, first, second, list))
  })
}

/** When one line is a paragraph and the other an item of the list beside it: that list. */
function listBeside(first: HTMLElement, second: HTMLElement): HTMLElement | null {
  if (first.localName === second.localName || !first.isContentEditable || !second.isContentEditable) return null
  const startsWithParagraph = first.matches('p')
  const list = startsWithParagraph ? nextElementSibling(first, LIST) : previousElementSibling(second, LIST)
  return list?.contains(startsWithParagraph ? second : first) ? list : null
}

/** Deleting by word may take a word along with the line's end. */
function coversText(editor: Editor, { startContainer, startOffset, endContainer, endOffset }: StaticRange): boolean {
  const range = editor.dom.createRng()
  range.setStart(startContainer, startOffset)
  range.setEnd(endContainer, endOffset)
  return range.toString().trim() !== ''
}

function join(editor: Editor, first: HTMLElement, second: HTMLElement, list: HTMLElement) {
  keepingSelection(editor, () => {
    if (isLineBreak(first.lastChild)) first.lastChild!.remove()
    while (second.firstChild && !editor.dom.isBlock(second.firstChild)) first.append(second.firstChild)
    // A block or a nested list in the second line stays where it is.
    for (let empty: HTMLElement = second; !empty.hasChildNodes();) {
      const parent = empty.parentElement!
      empty.remove()
      empty = parent
    }
    if (!list.isConnected) return
    tidyNestedLists(editor, list)
    joinNeighbourLists(list)
  })
}

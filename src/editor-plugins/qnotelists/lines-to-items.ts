/** Lines that are pasted or dropped into a list item become items. The engine keeps them as paragraphs within the item. */
import type { Editor } from 'hugerte'
import { closest, matches } from '../shared/dom'
import { isLineBreak } from './list-nodes'
import { keepingSelection } from './range-markers'

export function makeItemsOfInsertedLines(editor: Editor) {
  const itemAtCaret = () => closest(editor.selection.getRng().startContainer, 'li')
  const holdsParagraphs = (item: Element | null) => Boolean(item?.querySelector(':scope > p'))
  // An item that a note already has with paragraphs in it stays one.
  let isOneItem = false
  editor.on('BeforeSetContent', ({ selection }) => void (isOneItem = !selection || holdsParagraphs(itemAtCaret())))
  editor.on('SetContent', () => {
    const item = isOneItem ? null : itemAtCaret()
    if (item && holdsParagraphs(item)) keepingSelection(editor, () => splitIntoItems(editor, item))
  })
}

function splitIntoItems(editor: Editor, item: HTMLElement) {
  let last = item
  let isLineOpen = true
  const [first, ...others] = item.childNodes
  for (const node of [first!, ...others]) {
    const isParagraph = matches(node, 'p')
    // A nested list or a picture goes with the line before it. So does the break of an item that was empty.
    const startsLine = isParagraph || !(isLineOpen || isLineBreak(node) || editor.dom.isBlock(node))
    if (startsLine && node !== first) {
      const next = item.cloneNode() as HTMLElement
      next.removeAttribute('vid')
      if (isParagraph) editor.dom.removeClass(next, 'done')
      last.after(next)
      last = next
    }
    last.append(...(isParagraph ? node.childNodes : [node]))
    if (isParagraph) node.remove()
    isLineOpen = !isParagraph
  }
}

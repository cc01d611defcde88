/** The symbols that the lines of a hand-made list begin with. */
import type { Editor } from 'hugerte'
import { closest, FILLER, findAll, isText, matches, SYMBOL } from './dom'
import { after, rangeBetween } from './points'
import { countWords } from './words'

/** The symbol that the paragraph begins with, when it holds more than that. */
export function listSymbolOf(paragraph: HTMLElement | null): HTMLElement | undefined {
  const first = [...(paragraph?.childNodes ?? [])].find((node) => !isText(node) || node.data.replaceAll(FILLER, ''))
  if (!paragraph || !matches(first, SYMBOL)) return undefined
  const hasContent = countWords(paragraph.textContent) || findAll(paragraph, '[data-qnote-tag]').length > 1
  return hasContent ? (first as HTMLElement) : undefined
}

/** The browser finds no place before a symbol, and so ends a selection of whole lines behind that of the next line. */
export function leaveNextSymbol(editor: Editor) {
  const range = editor.selection.getRng().cloneRange()
  const { startContainer, startOffset, endContainer, endOffset } = range
  const [first, last] = [closest(startContainer, 'p'), closest(endContainer, 'p')]
  const symbol = listSymbolOf(last)
  if (!first || first === last || !symbol) return
  const before = rangeBetween({ node: first, offset: 0 }, { node: startContainer, offset: startOffset })
  const behind = rangeBetween(after(symbol), { node: endContainer, offset: endOffset })
  if ((before.toString() + behind.toString()).replaceAll(FILLER, '')) return
  range.setEndBefore(symbol)
  editor.selection.setRng(range)
}

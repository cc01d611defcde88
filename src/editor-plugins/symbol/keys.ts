/** A symbol is passed and deleted as one unit, and Enter begins the next line of its list with another. */
import type { Editor } from 'hugerte'
import { setCaret, setCaretAfter, setCaretBefore } from '../shared/caret'
import { closest, FILLER, isText, matches, nextElementSibling, previousElementSibling, SYMBOL } from '../shared/dom'
import { later, sendTask } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { checkBlockWeightLimit } from '../shared/limits'
import { leaveNextSymbol, listSymbolOf } from '../shared/list-symbols'
import { after, before, endOf, rangeBetween } from '../shared/points'
import { sortAllSymbols } from '../shared/symbol-sort'
import { symbolHtml } from './markup'

export function handleSymbolKeys(editor: Editor) {
  /** The symbol of the line that the engine is about to split. */
  let continued: HTMLElement | undefined

  editor.on('keydown', (event) => {
    if (event.isDefaultPrevented() || event.isComposing) return
    if (isDeleteKey(event)) leaveNextSymbol(editor)
    const { startContainer, collapsed } = editor.selection.getRng()
    const symbolAround = closest(startContainer, SYMBOL)
    let isHandled = false
    const isByWord = event.ctrlKey || event.altKey
    if (event.key === 'ArrowLeft') isHandled = !event.shiftKey && !isByWord && selectSymbolBefore(editor)
    else if (event.key === 'ArrowRight') isHandled = isByWord && enterNextLine(editor, event.shiftKey)
    else if (event.key === 'Backspace') isHandled = deleteSymbolBefore(editor)
    else if (event.key === 'Enter' && collapsed && symbolAround) {
      setCaretAfter(editor, symbolAround)
      isHandled = true
    } else if (event.key === 'Enter' && collapsed && !closest(startContainer, 'qnote-underline')) {
      continued = listSymbolOf(closest(startContainer, 'p'))
      later(editor, 0, () => (continued = undefined))
    }
    if (isHandled) event.preventDefault()
  })

  editor.on('NewBlock', ({ newBlock }) => {
    if (continued && !newBlock.contains(continued) && newBlock.matches('p')) continueList(editor, continued, newBlock)
    continued = undefined
    // The engine puts the caret into the line's first text, which may be the symbol's own.
    const entered = closest(editor.selection.getRng().startContainer, SYMBOL)
    if (entered) setCaretBefore(editor, entered)
  })
}

/** Word by word the browser would pass the symbol that begins the next line together with the word behind it. */
function enterNextLine(editor: Editor, isExtending: boolean): boolean {
  const selection = editor.selection.getSel()!
  const [node, offset] = [selection.focusNode!, selection.focusOffset]
  const line = closest(node, 'p')
  const symbol = listSymbolOf(nextElementSibling(line, 'p'))
  if (!symbol || rangeBetween({ node, offset }, endOf(line!)).toString().replaceAll(FILLER, '')) return false
  const { node: next, offset: behind } = after(symbol)
  if (isExtending) selection.extend(next, behind)
  else selection.collapse(next, behind)
  return true
}

/** The symbol before a caret that stands in nothing but a filler. */
function symbolBeforeFiller(editor: Editor): HTMLElement | null {
  const { startContainer, collapsed } = editor.selection.getRng()
  const isInFiller = collapsed && isText(startContainer) && startContainer.data === FILLER
  return isInFiller && matches(startContainer.previousSibling, SYMBOL) ? previousElementSibling(startContainer) : null
}

function selectSymbolBefore(editor: Editor): boolean {
  const symbol = symbolBeforeFiller(editor)
  if (symbol) editor.selection.select(symbol)
  return Boolean(symbol)
}

/** None when text lies between the two. */
function symbolRightBefore(node: Node): HTMLElement | null {
  const symbol = previousElementSibling(node, SYMBOL)
  return symbol && !rangeBetween(after(symbol), before(node)).toString().replaceAll(FILLER, '') ? symbol : null
}

/** Returns whether the key has done its work. */
function deleteSymbolBefore(editor: Editor): boolean {
  const { startContainer, startOffset, collapsed } = editor.selection.getRng()
  const symbol = collapsed && startOffset === 0 && symbolRightBefore(startContainer)
  if (!symbol) return false
  editor.undoManager.transact(() => {
    const line = symbol.parentElement!
    setCaretBefore(editor, symbol)
    symbol.remove()
    if (!line.textContent) line.append(editor.dom.create('br', { 'data-mce-bogus': '1' }))
  })
  return true
}

function continueList(editor: Editor, { dataset }: HTMLElement, line: Element) {
  if (checkBlockWeightLimit(editor, { name: 'qnote-symbol' })) return
  const record = { type: dataset.symbolType, size: dataset.popoverSize, color: dataset.popoverColor }
  const filler = editor.getDoc().createTextNode(FILLER)
  // The engine has filled an empty line with a line break, in the formats of the line above.
  if (!line.textContent.replaceAll(FILLER, '') && !line.querySelector('[data-qnote-tag]')) line.replaceChildren()
  line.prepend(editor.dom.createFragment(symbolHtml(editor, record)), filler)
  setCaret(editor, filler, 1)
  sortAllSymbols(editor)
  sendTask(editor, 'LIST_CONTINUE_ENTER', { type: '1', name: record.type })
  line.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
}

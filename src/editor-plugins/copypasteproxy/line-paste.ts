/**
 * A paste of lines into the middle of one. The engine puts to-do items behind the whole item, and keeps the ends of a copy
 * apart from the text at the caret, even where the copy began or ended within a line.
 */
import type { Editor } from 'hugerte'
import { setCaret, setCaretAtEnd } from '../shared/caret'
import { closest, FILLER, findAll, indexOfNode, isText, matches, moveChildren, textNodesOf } from '../shared/dom'
import { parseNoteXml, writeNoteXml } from '../shared/markup'
import { endOf, rangeBetween } from '../shared/points'

const LINE = 'body > p, li'
const LIST = 'ul, ol, dl, qnote-todo'
const LINE_IN_CONTENT = 'p, li, todo-item'
const STORED_LINE = 'p, ul, ol, qnote-todo'
const LIST_IN_CONTENT = ':scope > :is(ul, ol, qnote-todo)'

/** Returns false when the engine can do it. */
export function pasteLines(editor: Editor, xml: string, copy: DOMStringMap = {}): boolean {
  // A block that is selected is replaced where it stands.
  if (editor.selection.getNode().matches('body > div[data-qnote-tag]')) return false
  const [brokenStart, brokenEnd] = ['brokenStart' in copy, 'brokenEnd' in copy]
  const content = parseNoteXml(xml)
  // A copy that ends at the start of a line holds that line too, as an empty one. It isn't pasted.
  const lastInContent = findAll(content, LINE_IN_CONTENT).at(-1)
  const endsWithBreak = brokenEnd && lastInContent !== undefined && isEmpty(lastInContent)
  if (endsWithBreak) removeLine(lastInContent)
  const holdsList = Boolean(content.querySelector(LIST_IN_CONTENT))
  const isList = holdsList && content.childNodes.length === 1
  if (!editor.selection.isCollapsed()) editor.execCommand('Delete')
  const { startContainer, startOffset } = editor.selection.getRng()
  const line = closest(startContainer, LINE)
  if (!line) return false
  const isInItem = line.matches('li')
  // A cut can leave a filler in an empty line, which the engine would keep as two lines.
  const isFiller = line.textContent && isEmpty(line) && matches(content.firstChild, STORED_LINE)
  const canBreakList = holdsList && line.matches('body > * > li')
  if (!(isInItem ? isList || canBreakList : brokenStart || brokenEnd || isFiller)) return false

  // The content goes into an empty line between the two halves. Lists among other blocks don't fit into an item.
  const rest = copyOfLine(line)
  rest.append(rangeBetween({ node: startContainer, offset: startOffset }, endOf(line)).extractContents())
  const breaksList = isInItem && !isList
  const slot = breaksList ? editor.dom.create('p') : copyOfLine(line)
  slot.append(editor.dom.create('br'))
  const [head, tail] = breaksList ? [line.parentElement!, line.parentElement!.cloneNode() as HTMLElement] : [line, rest]
  if (breaksList) tail.append(rest, ...findAll(head, ':scope > li').slice(indexOfNode(line) + 1))
  head.after(slot, tail)
  setCaret(editor, slot)
  editor.insertContent(writeNoteXml(content), { qnoteinsert: true, paste: true })

  // The engine puts to-do items as a list of their own into the empty one, and other items beside it.
  const items = findAll(slot, `:scope > :is(${LIST}) > li`)
  if (items.length) slot.replaceWith(...items)
  else if (isEmpty(slot)) slot.remove()
  if (!line.matches('dl > li')) for (const item of items) item.removeAttribute('class')

  // The engine may have joined neighbouring lists, so the ends of the content are found by the two halves.
  const lines = findAll(editor.getBody(), LINE)
  const [first, last] = [lines[lines.indexOf(line) + 1]!, lines[lines.indexOf(rest) - 1]!]
  // At the end of a line only a fixed blank shows.
  if (copy.brokenEnd && !endsWithBreak) last.append(isEmpty(rest) ? '\u00A0' : copy.brokenEnd)
  if (copy.brokenStart && first !== rest) first.prepend(copy.brokenStart)
  if (endsWithBreak && !isEmpty(rest)) setCaret(editor, rest)
  else if (matches(content.lastChild, STORED_LINE))
    setCaretAtEnd(editor, isText(last.lastChild) ? last.lastChild : last)
  if (brokenEnd && !endsWithBreak) join(last, rest)
  else if (isEmpty(rest) && !rest.contains(editor.selection.getNode())) removeLine(rest)
  // Of a list without any text the engine inserts nothing.
  if (brokenStart && first !== rest) join(line, first)
  else if (isEmpty(line)) removeLine(line)
  return true
}

/** Office programs copy even a word as a paragraph. Within a line it stays text of that line. */
export function withoutParagraph(editor: Editor, xml: string): string {
  const [only, other] = parseNoteXml(xml).childNodes
  const line = closest(editor.selection.getRng().startContainer, LINE)
  const isPhrase = !other && matches(only, 'p') && line && !isEmpty(line) && !isEmpty(only as Element)
  return isPhrase ? writeNoteXml(only as Element) : xml
}

function copyOfLine(line: Element): HTMLElement {
  const copy = line.cloneNode() as HTMLElement
  copy.removeAttribute('vid')
  return copy
}

const isEmpty = (line: Element) =>
  !line.textContent.replaceAll(FILLER, '').trim() && !line.querySelector('img, [data-qnote-tag]')

function join(line: Element, next: Element) {
  if (matches(line.lastChild, 'br')) line.lastChild!.remove()
  const [last, first] = [textNodesOf(line).at(-1), textNodesOf(next)[0]]
  if (last && first) {
    // At the edge of its line a blank had to be a fixed one.
    if (/^\S/.test(first.data)) last.data = last.data.replace(/(?<=\S)\u00A0$/, ' ')
    if (/\S$/.test(last.data)) first.data = first.data.replace(/^\u00A0(?=\S)/, ' ')
  }
  moveChildren(next, line)
  removeLine(next)
}

function removeLine(line: Element) {
  const list = line.closest(LIST)
  line.remove()
  if (list && !list.firstElementChild) list.remove()
}

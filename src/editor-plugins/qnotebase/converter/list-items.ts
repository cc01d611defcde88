/** A pasted list becomes one flat list whose items hold only text. */
import { findAll, isElement, unwrap } from '../../shared/dom'
import { isInlineTag, isListTag, isTextTag, type StyleFilter } from './tags'

export function getListNode(list: Element, styles: StyleFilter): Element {
  const flat = list.cloneNode() as Element
  // Nested items follow the item that held them.
  for (const item of findAll(list, 'li')) flat.append(item)
  for (const item of flat.children) {
    const held = item.querySelector('ul, ol')
    getInlineTextNode(item)
    styles.clearNode(item)
    if (held && !item.textContent.trim()) item.setAttribute('hidden', '')
  }
  // An item that was only there to hold a nested list.
  for (const holder of findAll(flat, '[hidden]')) holder.remove()
  return flat
}

const textOfCells = (table: Element) =>
  findAll(table, ':is(td, th):not(:scope table *)')
    .map((cell) => ` ${cell.textContent}`)
    .join('')

function getInlineTextNode(parent: Element) {
  for (const child of [...parent.childNodes].filter(isElement)) {
    if (isTextTag(child)) child.replaceWith(child.textContent)
    else if (isListTag(child)) child.remove()
    else if (child.matches('table')) child.replaceWith(textOfCells(child))
    else {
      getInlineTextNode(child)
      if (!isInlineTag(child)) unwrap(child)
    }
  }
}

/** A pasted list becomes one flat list whose items hold one line of text each. */
import { findAll, isText, matches, unwrap } from '../../shared/dom'
import { isInlineTag, joinLines, type StyleFilter } from './tags'

const ITEM_EDGE = 'ul, ol, li'

export function getListNode(list: Element, styles: StyleFilter): Element {
  const flat = list.cloneNode() as Element
  addItems(list, flat)
  for (const item of flat.children) {
    joinLines(item)
    for (const element of findAll(item, '*')) if (!isInlineTag(element)) unwrap(element)
    styles.clearNode(item)
  }
  return flat
}

/** What stands beside a nested list, or between two items, becomes an item too. */
function addItems(parent: Element, flat: Element) {
  let item: Node | undefined
  for (const child of [...parent.childNodes]) {
    if (matches(child, `${ITEM_EDGE}, :has(${ITEM_EDGE})`)) {
      addItems(child as Element, flat)
      item = undefined
    } else if (item || !isText(child) || child.data.trim()) {
      const model = parent.matches('li') ? parent : parent.ownerDocument.createElement('li')
      item ??= flat.appendChild(model.cloneNode())
      item.appendChild(child)
    }
  }
}

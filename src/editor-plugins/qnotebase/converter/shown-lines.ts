/**
 * A page's style sheet can put any element on a line or in a column of its own. Copied HTML tells of that only in the
 * `display` of the element, which no note keeps.
 */
import { findAll, rename } from '../../shared/dom'
import { isDeepParseTag } from './tags'

const LINE = /^(?:block|flex|grid|table|table-row|list-item|flow-root)$/
const COLUMNS = /flex|grid|^table-row$/
const OWN_BLOCK = '[data-qnote-tag]'
const NEVER_WRAPPED = 'img, ul, ol, li, table, thead, tbody, tfoot, tr, th, td, caption'

export function keepShownLines(root: Element) {
  for (const element of findAll(root, `[style*="display"]:not(${OWN_BLOCK}, ${OWN_BLOCK} *)`)) {
    const { display } = element.style
    if (COLUMNS.test(display)) for (const column of element.children) column.after(' ')
    if (!LINE.test(display) || isDeepParseTag(element) || element.matches(NEVER_WRAPPED)) continue
    const line = root.ownerDocument.createElement('div')
    element.replaceWith(line)
    line.append(element)
    // A paragraph would end at the first line in it.
    const paragraph = line.closest('p')
    if (paragraph) rename(paragraph, 'div')
  }
}

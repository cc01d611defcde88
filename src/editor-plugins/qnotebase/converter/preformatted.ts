/** Code and the like, whose blanks and line breaks show. HTML tells of that only in `pre` and in the style `white-space`. */
import { closest, matches, textNodesOf } from '../../shared/dom'
import { keepBlanks } from '../../shared/plain-text'
import { LINE_EDGE } from './tags'

const BETWEEN_LINES = 'ul, ol, dl, table, thead, tbody, tfoot, tr'

export function keepPreformatted(root: Element) {
  for (const text of textNodesOf(root)) {
    const whiteSpace = /\s/.test(text.data) && !matches(text.parentNode, BETWEEN_LINES) ? whiteSpaceOf(text) : ''
    if (!/^(?:pre|break-spaces)/.test(whiteSpace)) continue
    // There a line break has no line after it.
    const shown = text.data.includes('\n') && isAtLineEnd(text) ? text.data.trimEnd() : text.data
    const lines = (/^(?:pre-line|preserve-breaks)/.test(whiteSpace) ? shown : keepBlanks(shown)).split(/\r?\n/)
    text.replaceWith(...lines.flatMap((line, at) => (at ? [text.ownerDocument.createElement('br'), line] : [line])))
  }
}

function whiteSpaceOf(text: Text): string {
  const parent = closest(text, 'pre, [style*="white-space"]')
  if (!parent || parent.matches('pre')) return parent ? 'pre' : ''
  return parent.style.whiteSpace || parent.style.getPropertyValue('white-space-collapse')
}

function isAtLineEnd(node: Node): boolean {
  const { nextSibling, parentElement } = node
  if (nextSibling) return matches(nextSibling, LINE_EDGE)
  return !parentElement || parentElement.matches(LINE_EDGE) || isAtLineEnd(parentElement)
}

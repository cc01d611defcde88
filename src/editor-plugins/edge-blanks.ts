/**
 * Loading drops the blanks at the start and end of a line. The engine does the same when it saves, but overlooks those
 * beside an empty format, and drops one that shows. Here they are settled before the note is saved.
 */
import type { Editor } from 'hugerte'
import { closest, FILLER, isElement, matches, textNodesOf } from './shared/dom'

/** Takes up room in a line without being text. */
const OBJECT = 'img, [contenteditable="false"], [data-qnote-tag]'
const LEADING_BLANK = /^(\uFEFF*) /
const TRAILING_BLANK = /(?<![ \uFEFF])\uFEFF* [ \uFEFF]*$/

export function settleEdgeBlanks(editor: Editor, root: Element) {
  const isBlock = (node: Node) => isElement(node) && editor.schema.isBlock(node.localName)

  /** What lies between the text and that edge of its line; undefined when any of it shows. */
  function gapToEdge(text: Text, side: 'previousSibling' | 'nextSibling'): string | undefined {
    let gap = ''
    for (let node: Node = text; !isBlock(node);) {
      const sibling = node[side]
      if (!sibling) node = node.parentNode!
      else if (isBlock(sibling) || (side === 'previousSibling' && matches(sibling, 'br'))) break
      else if (shows(sibling)) return undefined
      else gap += (node = sibling).textContent
    }
    return gap
  }

  for (const text of textNodesOf(root)) {
    const [leading, trailing] = [LEADING_BLANK.exec(text.data), TRAILING_BLANK.exec(text.data)]
    if ((!leading && !trailing) || !closest(text, 'p, li, [data-qnote-tag] [contenteditable="true"]')) continue
    // Inside a format with text of its own, loading leaves a blank alone.
    const isDroppedOnLoad = isBlock(text.parentNode!) || !text.parentNode!.textContent!.trim()
    const [before, after] = [gapToEdge(text, 'previousSibling'), gapToEdge(text, 'nextSibling')]
    // With a filler between it and the edge, the browser shows a blank.
    if (trailing && after !== undefined) {
      const isShown = (trailing[0] + after).includes(` ${FILLER}`) && (trailing.index > 0 || before === undefined)
      if (isShown) text.data = text.data.replace(TRAILING_BLANK, '\u00A0')
      else if (isDroppedOnLoad) text.data = text.data.replace(TRAILING_BLANK, '')
    }
    if (leading && before !== undefined) {
      if (leading[1] || before.includes(FILLER)) text.data = text.data.replace(LEADING_BLANK, '\u00A0')
      else if (isDroppedOnLoad) text.data = text.data.replace(/^ +/, '')
    }
  }
}

function shows(node: Node): boolean {
  if (/[^ \uFEFF]/.test(node.textContent!)) return true
  return isElement(node) && (node.matches(OBJECT) || node.querySelector(OBJECT) !== null)
}

/** Inserting at the caret without breaking the font decoration that it stands in or beside. */
import type { Editor } from 'hugerte'
import { placeCaretMarker, removeBookmarks, selectNodes, setCaret, setCaretAtEnd, setCaretBefore } from './caret'
import { underlineTemplates } from './decoration-types'
import { closest, FILLER, getAttr, MARKER, matches, nextElementSibling, previousElementSibling, SYMBOL } from './dom'
import { fire, later } from './events'

const BODY = 'qnote-underline'
const UNDO_LEVEL_DELAY_MS = 300

export function insertBlockHtml(editor: Editor, html: string) {
  const { selection } = editor
  if (!selection.isCollapsed()) {
    later(editor, 0, () => setCaret(editor, selection.getNode(), Math.min(1, selection.getNode().childNodes.length)))
  }
  const { startContainer, startOffset } = selection.getRng()
  const body = closest(startContainer, BODY)
  if (!body) fire(editor, 'QnoteContextChange', { action: 'Delete' })
  else if (!nextElementSibling(body, MARKER) && startOffset === body.parentElement!.textContent.trim().length) {
    setCaretAtEnd(editor, body.parentElement!)
  }
  if (!closest(selection.getNode(), '.plugin-bubble')) editor.insertContent(html, { qnoteinsert: true })
}

/** Splits the inline elements around a bookmark marker, and leaves the caret before it. */
export function clearFormatAt(editor: Editor, marker: HTMLElement) {
  selectNodes(editor, marker)
  editor.execCommand('removeFormat')
  if (marker.isConnected) setCaretBefore(editor, marker)
}

/** For symbols: a decoration around the caret goes on at both sides of them. */
export function insertInlineHtmlKeepingDecoration(editor: Editor, html: string) {
  editor.undoManager.ignore(() => {
    const marker = placeCaretMarker(editor)
    const body =
      closest(marker, BODY) ?? [marker.previousSibling, marker.nextSibling].find((side) => matches(side, BODY))
    const symbol = closest(marker, SYMBOL)
    if (symbol && !body) setCaretBefore(editor, symbol)
    else clearFormatAt(editor, marker)

    const color = getAttr(body, 'scolor') || getAttr(body, 'vcolor')
    const emptyBody = underlineTemplates[getAttr(body, 'outer')]?.({ color }, FILLER) ?? ''
    const padding = (side: Node | null) => (matches(side, BODY) ? '' : emptyBody)
    const padded = padding(marker.previousSibling) + html + padding(marker.nextSibling)
    removeBookmarks(editor)
    editor.insertContent(padded)
  })
  later(editor, UNDO_LEVEL_DELAY_MS, () => editor.undoManager.add())
}

/** A caret that is only next to the decoration's text is moved into it, when there is text to insert. */
export function isCaretInFontDecoration(editor: Editor, node: HTMLElement, text?: string): boolean {
  const moveInto = (body: Element) => setCaret(editor, body.querySelector('span') ?? body)

  const heldBody = node.hasAttribute('data-mce-bogus') && node.querySelector(BODY)
  if (heldBody) {
    if (!text) return true
    for (const name of ['data-mce-bogus', 'data-mce-caret', 'style', 'data-mce-style']) node.removeAttribute(name)
    moveInto(heldBody)
    return true
  }
  if (node.closest(`${BODY}, qnote-mark`)) return true
  const bodyBefore = node.matches(MARKER) && previousElementSibling(node, BODY)
  if (bodyBefore) moveInto(bodyBefore)
  return Boolean(bodyBefore)
}

/** The nodes from start to end. Paragraphs, lists and items are entered and not listed. */
export function nodesBetween(start: Node | null | undefined, end: Node | null | undefined): Node[] {
  const nodes: Node[] = []
  let node = start
  while (node) {
    if (node === end) return [...nodes, node]
    if (matches(node, 'p, li, ul, ol, dl') && node.firstChild) {
      node = node.firstChild
      continue
    }
    if (end && matches(node, BODY) && node.contains(end)) break
    nodes.push(node)
    node = node.nextSibling ?? elementAfterBlockOf(node)
  }
  return nodes
}

/** The last of them lets a walk go on behind the last item of a list. */
function elementAfterBlockOf(node: Node) {
  return [BODY, 'li', 'p', 'ul, ol, dl'].map((selector) => nextElementSibling(closest(node, selector))).find(Boolean)
}

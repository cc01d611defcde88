/** The text of a decoration's body, and the caret in it. */
import type { Editor } from 'hugerte'
import { setCaret, setCaretAtEnd } from '../shared/caret'
import { underlineTemplates } from '../shared/decoration-types'
import { closest, FILLER, getAttr, textNodesOf } from '../shared/dom'
import { endOf, rangeBetween, type Point } from '../shared/points'
import { markerHtml, type Decoration } from './marker'

export const BODY = 'qnote-underline'

export const withoutFillers = (text: string) => text.replaceAll(FILLER, '')
export const isEmptyDecoration = (node: Node) => !withoutFillers(node.textContent ?? '')

/** The decoration that a body or a marker is part of. */
export function decorationOf(part: Element): Decoration {
  return {
    type: getAttr(part, 'outer') || getAttr(part, 'data-font-type'),
    color: getAttr(part, 'scolor') || getAttr(part, 'data-popover-color') || 'red',
  }
}

const elementFrom = (editor: Editor, html: string) => editor.dom.createFragment(html).firstChild as HTMLElement

export const createMarker = (editor: Editor, decoration: Decoration, position: '0' | '1') =>
  elementFrom(editor, markerHtml(decoration, position))

/** None for a type without a template. */
export function createEmptyBody(editor: Editor, decoration: Decoration): HTMLElement | undefined {
  const html = underlineTemplates[decoration.type]?.(decoration, FILLER)
  return html ? elementFrom(editor, html) : undefined
}

/** The text nodes of a body. One without any gets a filler, or the caret couldn't stand in it. */
export function textsOf(body: Element): Text[] {
  // Bookmarks and unused holders of a format have no text. What is typed in such a holder counts.
  const texts = textNodesOf(body).filter(
    (text) => text.length && !(isEmptyDecoration(text) && closest(text, '[data-mce-type]')),
  )
  if (texts.length) return texts
  const host =
    body.querySelector('span:not([data-mce-type])') ?? body.querySelector('em') ?? body.querySelector('strong') ?? body
  return [host.appendChild(body.ownerDocument.createTextNode(FILLER))]
}

export function enterAtEnd(editor: Editor, body: Element) {
  setCaretAtEnd(editor, textsOf(body).at(-1)!)
}

/** Behind a leading filler: at offset 0 the browser may type into what stands before the body. */
export function enterAtStart(editor: Editor, body: Element) {
  const text = textsOf(body)[0]!
  setCaret(editor, text, text.data.startsWith(FILLER) ? 1 : 0)
}

export const textBefore = (element: Node, point: Point) =>
  withoutFillers(rangeBetween({ node: element, offset: 0 }, point).toString())

export const textAfter = (element: Node, point: Point) => withoutFillers(rangeBetween(point, endOf(element)).toString())

export function caretOf(editor: Editor): Point {
  const { startContainer, startOffset } = editor.selection.getRng()
  return { node: startContainer, offset: startOffset }
}

/** How the conversion sorts the tags of foreign HTML, and what it keeps of their attributes. */
import type { Editor } from 'hugerte'
import { findAll, textNodesOf } from '../../shared/dom'
import { INLINE_ELEMENTS } from '../../shared/note-elements'

/**
 * Holds the node names of text and comments too, so isInlineTag can be asked about any node.
 */
const INLINE_TAGS = [
  'span',
  'em',
  'strong',
  '#text',
  'a',
  'b',
  's',
  'u',
  'code',
  '#comment',
  'font',
  ...INLINE_ELEMENTS,
]
const TEXT_TAGS = ['h6', 'h5', 'h4', 'h3', 'h2', 'h1', 'p', 'div', 'button']
const CONTAINER_TAGS = [
  ...TEXT_TAGS,
  ...['article', 'main', 'header', 'footer', 'nav', 'aside', 'section', 'pre', 'figure', 'figcaption', 'blockquote'],
  ...['address', 'center', 'details', 'summary', 'form', 'fieldset', 'legend', 'dl', 'dt', 'dd'],
]
/**
 * What the converter reads from a foreign element after filtering must be listed here.
 */
const KEPT_ATTRIBUTES = [
  ...['style', 'href', 'type', 'size', 'src', 'vcolor', 'data-virtual-tag', 'position', 'scolor', 'outer'],
  ...['data-qnote-copy', 'data-qnote-copytarget'],
]

/** What can't stand inside a run of text. */
export const BLOCK_SELECTOR = [...CONTAINER_TAGS.filter((name) => name !== 'button'), 'ul', 'ol', 'table'].join()
/** Where a line of the page ends. */
export const LINE_EDGE = `${BLOCK_SELECTOR}, br, hr, li, tr, td, th, caption, table-td`

/**
 * HTML elements report their names in capitals, while the lists above are in small letters.
 */
const nameOf = (node: Node) => node.nodeName.toLowerCase()

export const isInlineTag = (node: Node) => INLINE_TAGS.includes(nameOf(node))
export const isCustomInlineElement = (node: Node) =>
  INLINE_ELEMENTS.includes(nameOf(node)) || nameOf(node).includes('qnote-i-')
export const isDeepParseTag = (node: Node) => CONTAINER_TAGS.includes(nameOf(node))
/** @public */
export const isTextTag = (node: Node) => TEXT_TAGS.includes(nameOf(node))
export const isListTag = (node: Node) => ['ul', 'ol'].includes(nameOf(node))
/**
 * Looks for the prefix anywhere in the name, so it also covers note elements that no list here
 * names.
 */
export const isNoteElement = (node: Node) => nameOf(node).includes('qnote-')
/** @public */
export const isReservedAttr = (name: string) => KEPT_ATTRIBUTES.includes(name)

/** Several lines become one: a blank stays at each edge, so that words and numbers don't run together. */
export function joinLines(root: Element) {
  // Two paragraphs a and b first get blanks all around them; the loop below then drops the leading
  // one and merges the middle ones, and the last step cuts the trailing one, which leaves "a b".
  for (const edge of findAll(root, LINE_EDGE)) {
    edge.before(' ')
    edge.after(' ')
  }
  let last: Text | undefined
  for (const text of textNodesOf(root)) {
    text.data = text.data.replace(/[ \t\r\n\f]+/g, ' ')
    if (!last || last.data.endsWith(' ')) text.data = text.data.replace(/^ /, '')
    // An emptied text mustn't become the last one: it doesn't end in a blank, so the next text
    // would keep a second blank.
    if (text.data) last = text
  }
  if (last) last.data = last.data.replace(/ $/, '')
}

export function singleLineText(element: Element): string {
  // joinLines rewrites the texts, so it works on a copy and the source stays as it was.
  const copy = element.cloneNode(true) as Element
  joinLines(copy)
  return copy.textContent.trim()
}

/** Keeps the few style properties that a note knows. A copy out of a note keeps more. */
export class StyleFilter {
  IsCopyDataFromQnote = false

  constructor(private readonly editor: Editor) {}

  /**
   * Returns null when nothing is left, so callers can drop the attribute. A div with centred red
   * text keeps only text-align; justify isn't among the accepted values and goes. Backgrounds stay
   * on inline elements only, font sizes only in a copy out of a note.
   */
  filterTextStyle(style: string | null, isInline = false): string | null {
    if (!style) return null
    const keeps: Partial<Record<string, (value: string) => boolean>> = {
      'text-align': (value) => ['left', 'right', 'center'].includes(value),
      'list-style-type': (value) => value === 'lower-alpha',
      'text-decoration': (value) =>
        (isInline || this.IsCopyDataFromQnote) && ['line-through', 'underline'].includes(value),
      'font-size': () => this.IsCopyDataFromQnote,
      'background-color': () => isInline,
    }
    const kept = Object.entries(this.editor.dom.parseStyle(style)).filter(
      ([name, value]) => value && keeps[name]?.(value),
    )
    return this.editor.dom.serializeStyle(Object.fromEntries(kept)) || null
  }

  filterTextNodeAttr(element: Element) {
    // Note elements keep all their attributes, whatever the list says.
    if (isNoteElement(element)) return
    for (const name of element.getAttributeNames()) if (!isReservedAttr(name)) element.removeAttribute(name)
    const style = this.filterTextStyle(element.getAttribute('style'), isInlineTag(element))
    if (style) element.setAttribute('style', style)
    else element.removeAttribute('style')
  }

  /**
   * Filters the element itself and what is in it, except the content of qnote-inline-unknown,
   * which stays untouched.
   */
  clearNode(element: Element) {
    for (const each of [element, ...findAll(element, ':not(qnote-inline-unknown *)')]) this.filterTextNodeAttr(each)
  }
}

/** Makes lists of the selected blocks, changes their kind, switches them off, and joins neighbours of one kind. */
import type { Editor } from 'hugerte'
import { isNoteBlockElement } from '../shared/blocks'
import { BOOKMARK, findAll, isElement, LIST, matches, moveChildren, rename, TRANSIENT } from '../shared/dom'
import { fire } from '../shared/events'
import {
  isEngineList,
  isLineBreak,
  isTextBlock,
  ITEM,
  listScopeOf,
  nearestListOf,
  selectedSubListsOf,
} from './list-nodes'
import { keepingSelection } from './range-markers'
import { IndentAction, reindentSelection } from './reindent'

/** DL is the to-do list. */
export type ListKind = 'OL' | 'UL' | 'DL'

/** Null removes. */
export interface ListRequest {
  'list-style-type'?: string | null
  'list-attributes'?: Record<string, string | null>
  'list-item-attributes'?: Record<string, string | null>
}

const TOGGLE_ACTIONS = { OL: 'ToggleOlList', UL: 'ToggleUlList', DL: 'ToggleDLList' }
const BOX_STYLES = ['margin', 'padding'].flatMap((name) => [
  name,
  ...['top', 'right', 'bottom', 'left'].map((side) => `${name}-${side}`),
])
/**
 * An empty value removes the style, so indents and offsets of the former paragraph do not carry
 * over to its item.
 */
const CLEARED_STYLES = Object.fromEntries([...BOX_STYLES, 'top', 'left', 'right', 'bottom'].map((name) => [name, '']))

export function toggleListKind(editor: Editor, kind: ListKind, request: ListRequest) {
  const list = nearestListOf(editor)
  // Sub-lists or blocks that are not items make the selection mixed. It is then flattened first,
  // so that all its blocks can be wrapped afresh in one kind.
  const isSeveral =
    selectedSubListsOf(editor).length || editor.selection.getSelectedBlocks().some((block) => !block.matches(ITEM))
  if (isSeveral) {
    reindentSelection(editor, IndentAction.Flatten)
    wrapBlocksInList(editor, kind, request)
  } else if (!list) {
    wrapBlocksInList(editor, kind, request)
    fire(editor, 'ListMutation', { action: TOGGLE_ACTIONS[kind] })
  } else if (list.nodeName === kind && hasRequestedStyle(list, request) && !isEngineList(list)) {
    // Asking again for the kind and style that the list already has switches it off.
    reindentSelection(editor, IndentAction.Flatten)
  } else {
    let element = list
    keepingSelection(editor, () => {
      applyListRequest(editor, list, request)
      element = rename(list, kind)
      // The list passed in survives a join, so the element is still the right one to report below.
      joinNeighbourLists(element)
    })
    fire(editor, 'ListMutation', { action: TOGGLE_ACTIONS[kind], element })
  }
}

function hasRequestedStyle(list: HTMLElement, request: ListRequest): boolean {
  const requested = request['list-attributes']?.style
  const own = list.style.listStyleType
  // The request is a whole style string, such as "list-style-type: lower-alpha", that has to
  // contain the list's own type. An empty own type needs the extra check, since every string
  // includes the empty one. Without a requested style, only a list with no type of its own
  // matches.
  return requested ? Boolean(own) && requested.includes(own) : !own
}

/** @public */
export function wrapBlocksInList(editor: Editor, kind: ListKind, request: ListRequest) {
  if (editor.selection.getNode().getAttribute('contenteditable') === 'false') return
  const scope = listScopeOf(editor, editor.selection.getStart(true))
  const { startContainer, startOffset, endContainer, endOffset } = editor.selection.getRng()
  // Both edges are found before keepingSelection inserts its markers, which could shift the
  // offsets read above.
  const first = selectionEdgeBlock(editor, scope, startContainer, startOffset)
  const last = selectionEdgeBlock(editor, scope, endContainer, endOffset)
  keepingSelection(editor, () => {
    for (const block of collectTextBlocks(editor, first, last)) {
      // A block directly inside an item is in a list already.
      if (matches(block.parentNode, ITEM)) continue
      const list = listFor(editor, block, kind, request)
      const item = rename(list.appendChild(block), 'li')
      // Selection markers are left out of the count, or they would hide that a single span holds
      // all the content. The font size of such a span goes to the item as well, so that its number
      // or bullet matches the text.
      const [only, ...others] = [...item.childNodes].filter((child) => !matches(child, BOOKMARK))
      const fontSize = !others.length && isElement(only) && only.localName === 'span' && only.style.fontSize
      editor.dom.setStyles(item, { ...CLEARED_STYLES, ...(fontSize && { 'font-size': fontSize }) })
      applyListRequest(editor, list, request)
      // Each block may have got a list of its own; joining at every step gathers consecutive
      // blocks into one.
      joinNeighbourLists(list)
    }
  })
}

/**
 * Reuses the list just before the block if kind and inline type agree. A type of null stands for
 * no inline type, while a request that leaves the type out always gets a new list, placed where
 * the block is.
 */
function listFor(editor: Editor, block: Element, kind: ListKind, request: ListRequest): HTMLElement {
  const previous = block.previousSibling
  const styleType = request['list-style-type']
  if (
    styleType !== undefined &&
    isElement(previous) &&
    previous.nodeName === kind &&
    previous.style.listStyleType === (styleType ?? '')
  ) {
    return previous
  }
  return block.parentNode!.insertBefore(editor.dom.create(kind.toLowerCase()), block)
}

function selectionEdgeBlock(editor: Editor, scope: Element, container: Node, offset: number): Node {
  // An offset past the last child falls back to that child, and a text node or an empty element
  // stands for itself.
  let node: Node = container.childNodes[offset] ?? container.lastChild ?? container
  // Climbs to the nearest text block, or else to the direct child of the scope. From the text in a
  // bold run in a paragraph, that is the paragraph.
  while (node !== scope && node.parentNode && node.parentNode !== scope && !isTextBlock(editor, node))
    node = node.parentNode
  return node
}

/** Loose text gets a paragraph on the way. */
function collectTextBlocks(editor: Editor, first: Node, last: Node): Element[] {
  const siblings: Node[] = []
  // Collected up front, because the loop below removes line breaks and moves loose nodes into
  // paragraphs.
  for (let node: Node | null = first; node; node = node === last ? null : node.nextSibling) siblings.push(node)

  const blocks: Element[] = []
  let wrapper: Element | undefined
  for (const node of siblings) {
    // The engine takes every div for a text block, those of pictures and titles too.
    const isSystemBlock =
      isNoteBlockElement(editor, node) ||
      matches(node, `div[data-qnote-tag], div[contenteditable], p[contenteditable="false"], ${TRANSIENT}`)
    const next = node.nextSibling
    // A marker with no loose text after it must not open a paragraph, which would end up as an
    // empty item.
    const isLooseMarker = matches(node, BOOKMARK) && (!next || matches(next, LIST) || isTextBlock(editor, next))
    if (isSystemBlock || isLooseMarker || isLineBreak(node) || editor.dom.isBlock(node)) {
      wrapper = undefined
      // The break has done its work by ending the paragraph: "a", a break and "b" become two
      // paragraphs, and so two items.
      if (isLineBreak(node)) editor.dom.remove(node)
      else if (!isSystemBlock && isTextBlock(editor, node)) blocks.push(node as Element)
    } else {
      if (!wrapper) blocks.push((wrapper = node.parentNode!.insertBefore(editor.dom.create('p'), node)))
      wrapper.append(node)
    }
  }
  return blocks
}

/** @public */
export function applyListRequest(editor: Editor, list: HTMLElement, request: ListRequest) {
  // A request without a type clears the inline one. The attributes come second, so a style among
  // them has the last word.
  editor.dom.setStyle(list, 'list-style-type', request['list-style-type'] ?? '')
  editor.dom.setAttribs(list, request['list-attributes'] ?? {})
  for (const item of findAll(list, 'li')) editor.dom.setAttribs(item, request['list-item-attributes'] ?? {})
}

export function areJoinable(list: Element, other: Node | null): other is HTMLElement {
  if (!isElement(other) || other.nodeName !== list.nodeName || other.className !== list.className) return false
  // Computed values also count a type that comes from a style sheet, so two lists can match
  // although only one has it inline.
  return getComputedStyle(other).listStyleType === getComputedStyle(list).listStyleType
}

export function joinNeighbourLists(list: Element) {
  const { nextSibling: next, previousSibling: previous } = list
  if (areJoinable(list, next)) {
    moveChildren(next, list)
    next.remove()
  }
  if (areJoinable(list, previous)) {
    // Items of the previous list go in front and those of the next one go behind, which keeps the
    // document order.
    list.prepend(...previous.childNodes)
    previous.remove()
  }
}

/** Backspace and Delete in and beside lists. What isn't handled here is left to the engine. */
import type { Editor } from 'hugerte'
import { tellOfDeletion } from '../qnotebase/exact-deletion'
import { setCaretAtEnd } from '../shared/caret'
import { BOOKMARK, findAll, isElement, isText, LIST, matches, moveChildren, unwrap } from '../shared/dom'
import { fire } from '../shared/events'
import { closestInScope, isEmpty, isLineBreak, ITEM, listScopeOf, NESTED_LIST, selectedItemsOf } from './list-nodes'
import { keepingSelection, snapRangeToText } from './range-markers'
import { IndentAction, reindentSelection } from './reindent'
import { joinNeighbourLists } from './toggle-list'

/** Returns whether the key was handled. */
export function backspaceDelete(editor: Editor, isForward: boolean): boolean {
  return editor.selection.isCollapsed() ? deleteAtListCaret(editor, isForward) : deleteListSelection(editor)
}

/**
 * The constant result lets a caller make the change and report the key as handled in one
 * expression.
 */
function inOneStep(editor: Editor, change: () => void) {
  editor.undoManager.transact(change)
  return true
}

/** @public */
export function deleteAtListCaret(editor: Editor, isForward: boolean): boolean {
  const start = editor.selection.getStart(true)
  const range = snapRangeToText(editor.selection.getRng())
  // What the key would delete decides the case: something in the same item, in another item, or
  // nothing within the scope.
  const neighbour = caretNeighbourNode(editor, range, isForward, listScopeOf(editor, start))
  const item = closestInScope(editor, start, 'li')
  const other = closestInScope(editor, neighbour, 'li')

  // With the caret outside any item, only an empty block beside a list is dealt with. Otherwise
  // the key is left to the engine.
  if (!item) return Boolean(other) && leaveEmptyBlock(editor, start, other!, isForward)
  if (other === item) return false
  // Text behind a nested list belongs to the outer item, which can't be joined to one of its own parts.
  if (isForward && other?.contains(item)) return false
  // The caret stands in the outer item behind its nested list. Backspace is turned round here: the
  // caret moves to the end of the nested item, and a forward deletion from there draws the text
  // up.
  if (!isForward && other && item.contains(other)) {
    setCaretAtEnd(editor, other)
    return inOneStep(editor, () => editor.execCommand('ForwardDelete'))
  }
  // Nothing lies in that direction. Backspace then takes the item out of its list, whereas Delete
  // has nothing to join and is reported as not handled.
  if (!other) return !isForward && inOneStep(editor, () => reindentSelection(editor, IndentAction.Flatten))
  // The earlier item survives a join. With the items "ab" and "cd", both Delete behind "b" and
  // Backspace before "c" leave "abcd" in the first. Backspace in an item with no sibling before it
  // outdents instead, even if a neighbour was found further out.
  return inOneStep(editor, () => {
    if (isForward && isEmpty(editor, item)) {
      item.replaceChildren()
      joinListItems(editor, other, item)
      editor.selection.setCursorLocation(item, 0)
    } else if (isForward) keepingSelection(editor, () => joinListItems(editor, other, item))
    else if (!item.previousSibling) reindentSelection(editor, IndentAction.Outdent)
    else keepingSelection(editor, () => joinListItems(editor, item, other))
    // The engine looks for blanks in the caret's text alone.
    editor.selection.getNode().normalize()
    tellOfDeletion(editor)
  })
}

/** The nearest thing in that direction that the key could delete. */
function caretNeighbourNode(
  editor: Editor,
  { startContainer, startOffset }: Range,
  isForward: boolean,
  scope: Element,
) {
  // Inside a text the key stays within it. In "abc", Delete at offset 2 finds this same text, but
  // at offset 3 the search goes on behind it.
  if (isText(startContainer) && (isForward ? startOffset < startContainer.length : startOffset > 0))
    return startContainer
  // Setting a start that lies behind the end moves the end along, so this new range is collapsed
  // at the caret.
  const caret = editor.dom.createRng()
  caret.setStart(startContainer, startOffset)
  const nonEmpty = editor.schema.getNonEmptyElements()
  // Such a break has no text directly behind it and shares its parent with the caret.
  const isOwnPadding = (node: Node) =>
    isLineBreak(node) && !node.nextSibling?.textContent && node.parentNode!.contains(startContainer)
  const counts = (node: Node) => {
    if (isText(node)) return node.length > 0
    // The break that ends the caret's own line, also before a nested list, is no content.
    if (isForward && (isOwnPadding(node) || (isLineBreak(node) && matches(node.nextSibling, LIST)))) return false
    return node.nodeName in nonEmpty || matches(node, 'li:empty, [contenteditable="false"]')
  }

  const walker = document.createTreeWalker(scope, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  // Undefined when the caret is in a text or behind the last child. The walk then begins at the
  // deepest last descendant of the container, so that going forward leaves the container at once.
  const after = startContainer.childNodes[startOffset]
  walker.currentNode = after ?? startContainer
  if (!after) while (walker.lastChild());
  // `comparePoint` gives 1 for a point behind the caret and -1 for one before it. Elements around
  // the caret are ruled out, as they aren't beside it. This also rejects the starting node when
  // the walk goes backward from what follows the caret.
  const isAhead = (node: Node) => !node.contains(startContainer) && caret.comparePoint(node, 0) === (isForward ? 1 : -1)
  for (let node: Node | null = walker.currentNode; node; node = isForward ? walker.nextNode() : walker.previousNode()) {
    if (counts(node) && isAhead(node)) return node
  }
  return undefined
}

function leaveEmptyBlock(editor: Editor, start: Element, item: HTMLElement, isForward: boolean): boolean {
  const block = editor.dom.getParent(start, editor.dom.isBlock, listScopeOf(editor, start))
  if (!block || !isEmpty(editor, block)) return false
  return inOneStep(editor, () => {
    // The outer block has to be looked up before the removal, since a removed block has no parent
    // to start from.
    const outer = editor.dom.getParent(block.parentNode, editor.dom.isBlock, listScopeOf(editor, start))
    block.remove()
    if (outer && isEmpty(editor, outer)) outer.remove()
    joinNeighbourLists(item.parentElement!)
    editor.selection.select(item, true)
    // Collapses to the start of the item after Delete and to its end after Backspace, so the caret
    // lands on the side where the empty block was.
    editor.selection.collapse(isForward)
  })
}

/** @public */
export function deleteListSelection(editor: Editor): boolean {
  // A selection may begin in a paragraph and still reach into a list, so the selected items are
  // asked for as well.
  if (!closestInScope(editor, editor.selection.getStart(true), ITEM) && !selectedItemsOf(editor).length) return false
  return inOneStep(editor, () => {
    fire(editor, 'QnoteContextChange', { action: 'Delete' })
    editor.execCommand('Delete')
  })
}

/** @public */
export function joinListItems(editor: Editor, from: HTMLElement, to: HTMLElement) {
  // An item with a bookmark isn't void even if it has no text. Its content is then moved along,
  // and the bookmark with it.
  const isVoid = (item: Element) => isEmpty(editor, item) && !item.querySelector(BOOKMARK)
  const onlyBlockOf = ({ childNodes: [only, other] }: Element) =>
    !other && isElement(only) && !only.matches(`${LIST}, [data-qnote-tag]`) && editor.dom.isBlock(only as Node)
      ? only
      : undefined

  // When `from` is nested in `to`, the lists between them may lose their last item. They are
  // collected now, because the way up from `from` is cut once it is removed.
  const listsBetween = to.contains(from) ? editor.dom.getParents(from, LIST, to) : []
  // The nested list is set aside so that the joined content lands before it and not behind.
  const nested = matches(to.lastChild, LIST) ? to.removeChild(to.lastChild!) : undefined
  if (isLineBreak(to.lastChild) && !isVoid(from)) to.lastChild!.remove()
  const wrapper = onlyBlockOf(from)
  if (wrapper) unwrap(wrapper)
  // What is nested in the item that goes comes after the other's own nested items.
  const nestedInFrom = matches(from.lastChild, LIST) ? from.removeChild(from.lastChild!) : undefined
  if (!isVoid(from)) {
    if (isVoid(to)) to.replaceChildren()
    else if (isLineBreak(from.lastChild)) from.lastChild!.remove()
    moveChildren(from, onlyBlockOf(to) ?? to)
  }
  // An item without content would have no line for the caret. The engine leaves a bogus break out
  // of the content it saves.
  if (!to.firstChild) to.append(editor.dom.create('br', { 'data-mce-bogus': '1' }))
  // Take "a" with the nested items "b" and "d", where "b" has "c" nested in it. Joining "b" into
  // "a" puts the list with "c" before the one with "d", which keeps the order in which they were
  // read.
  if (nestedInFrom) to.append(nestedInFrom)
  if (nested) to.append(nested)
  from.remove()
  for (const list of listsBetween) if (!list.querySelector('li')) list.remove()
  if (isElement(nestedInFrom)) joinNeighbourLists(nestedInFrom)
  for (const list of findAll(editor.getBody(), `:is(${LIST}):empty`)) list.remove()
}

/** A deletion across items leaves nested lists without the item that they belonged to, and lists without any. */
export function tidyNestedLists(editor: Editor, root: Element) {
  // A nested list that comes first in its item, or sits directly in another list, moves into the
  // item before. If there is none it stays, and in the first case the marker of its item is
  // hidden, as that item has no text of its own before the list.
  for (const list of findAll(root, NESTED_LIST)) {
    const parent = list.parentElement!
    const itemBefore = matches(parent.previousSibling, 'li') ? (parent.previousSibling as Element) : undefined
    if (parent.matches('li') && parent.firstChild === list) {
      itemBefore?.append(list)
      if (!itemBefore) editor.dom.setStyle(parent, 'list-style-type', 'none')
      else if (isEmpty(editor, parent)) parent.remove()
    } else if (parent.matches(LIST)) itemBefore?.append(list)
  }
  // This comes last because the moves above can leave a list without items.
  for (const list of findAll(root, LIST)) if (!list.querySelector('li')) list.remove()
}

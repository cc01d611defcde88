/** To-do lists: stored as `qnote-todo`, edited as a dl whose items have a check box. */
import type { AstNode, Editor } from 'hugerte'
import { addBlockSerializer, serializeEachSafely } from '../shared/blocks'
import { delegateEvent } from '../shared/events'
import { createNode, descendants } from '../shared/markup'

/** From the item's left edge, as the style sheet draws it. */
const CHECK_BOX_WIDTH = 24
const LISTS = ['ul', 'ol', 'dl', 'qnote-todo']

/** The items' content is moved, never copied, so the rules of the inline elements in it still find their nodes. */
export function convertTodoLists(editor: Editor) {
  editor.parser.addNodeFilter('qnote-todo', (lists) => {
    for (const list of lists) {
      const items = list.getAll('todo-item').map((item) => {
        const content = todoItemMarkup(editor, item, 'todo-item')
        return createNode(
          'li',
          { class: item.attr('done') === 'true' ? 'done' : null },
          content.length ? content : [createNode('br')],
        )
      })
      if (items.length) list.replace(createNode('dl', { 'data-qnote-tag': 'qnote-todo' }, items))
      else list.remove()
    }
  })

  addBlockSerializer(editor, 'qnote-todo', (nodes) =>
    serializeEachSafely(
      editor,
      nodes.filter((node) => node.name === 'dl'),
      (list) => {
        const items = list
          .getAll('li')
          .filter((item) => !isHolder(item))
          .map((item) => {
            const done = String(/(^|\s)done(\s|$)/.test(item.attr('class') ?? ''))
            const content = todoItemMarkup(editor, item, 'li')
            return createNode('todo-item', { done }, content)
          })
        list.replace(createNode('qnote-todo', {}, items))
      },
    ),
  )
  editor.serializer.addNodeFilter('ol,ul', (lists) => {
    for (const list of lists) list.attr({ 'data-forbidden-tool': null, 'data-qnote-tag': null })
  })
}

/** An item that is only there to hold a nested list. */
const isHolder = (item: AstNode) => LISTS.includes(item.firstChild?.name ?? '') && item.firstChild === item.lastChild

/** Without bare paragraph tags, and without nested items: those become items of their own. */
function todoItemMarkup(editor: Editor, item: AstNode, itemName: string): AstNode[] {
  for (const node of descendants(item)) {
    if (node.name !== 'p' || node.attributes?.length) continue
    // Its line stays a line.
    const startsLine = !node.prev || node.prev.name === 'br' || node.prev.name in editor.schema.getBlockElements()
    if (!startsLine) node.parent!.insert(createNode('br'), node, true)
    if (node.next && node.lastChild?.name !== 'br') node.append(createNode('br'))
    node.unwrap()
  }
  const content = item.children().filter((child) => child.name !== itemName && !child.getAll(itemName).length)
  // A break that only ends the last line is the browser's.
  return content.at(-1)?.name === 'br' && content.at(-2)?.name !== 'br' ? content.slice(0, -1) : content
}

export function tickOnClick(editor: Editor) {
  let pressed: HTMLElement | undefined
  const isOnBox = (item: HTMLElement, { target, offsetX }: MouseEvent) => target === item && offsetX < CHECK_BOX_WIDTH

  delegateEvent(editor, 'dl li', 'mousedown', (item, event) => {
    if (isOnBox(item, event)) pressed = item
  })
  delegateEvent(editor, 'dl li', 'mousemove', (_item, { offsetX }) => {
    if (offsetX > CHECK_BOX_WIDTH) pressed = undefined
  })
  delegateEvent(editor, 'dl li', 'mouseup', (item, event) => {
    if (item !== pressed || !isOnBox(item, event)) return
    pressed = undefined
    event.preventDefault()
    item.classList.toggle('done')
    editor.getBody().blur()
    editor.nodeChanged()
    editor.getContent()
  })
}

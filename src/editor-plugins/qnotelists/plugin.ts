/** Numbered, lettered, bulleted and to-do lists. */
import type { Editor } from 'hugerte'
import { findAll, LIST } from '../shared/dom'
import { sendTask } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { option } from '../shared/options'
import { clearLookOfOuterItems } from './item-looks'
import { joinParagraphAndItem } from './join-lines'
import { keepFirstLine } from './keep-first-line'
import { makeItemsOfInsertedLines } from './lines-to-items'
import { addListButtons, addListCommands, runTypedShortcut } from './list-commands'
import { backspaceDelete, tidyNestedLists } from './list-deletion'
import { keepingSelection } from './range-markers'
import { convertTodoLists, tickOnClick } from './todo-lists'
import { areJoinable, joinNeighbourLists } from './toggle-list'

/**
 * Sets up list editing on one editor by registering listeners that hand their work to the
 * neighbouring modules. The to-do filters go in on PreInit, ahead of the first content, and the
 * click listeners follow on init. Setting content and running a delete command are both followed
 * by a pass over the whole body that joins or tidies lists. The returned backspaceDelete is the
 * routine that the delete keys run too, so a caller gets the same result without a key press.
 */
export default function qnotelists(editor: Editor) {
  editor.on('PreInit', () => convertTodoLists(editor))
  editor.on('init', () => tickOnClick(editor))
  handleKeys(editor)
  joinParagraphAndItem(editor)
  clearLookOfOuterItems(editor)
  editor.on('NewBlock', ({ newBlock }) => {
    // The engine also reports a block that it has just replaced by another.
    if (newBlock.isConnected && newBlock.matches('li')) continueList(editor, newBlock)
  })
  makeItemsOfInsertedLines(editor)
  // An undo level is put back as it was.
  editor.on('SetContent DeleteElement', ({ format }) => {
    if (format !== 'raw') joinAllLists(editor)
  })
  // Before the engine adds the command's undo level.
  editor.on(
    'ExecCommand',
    ({ command }) => void (/^(forward)?delete$/i.test(command) && tidyNestedLists(editor, editor.getBody())),
    true,
  )
  keepFirstLine(editor)
  addListCommands(editor)
  addListButtons(editor)
  return { backspaceDelete: (isForward: boolean) => backspaceDelete(editor, isForward) }
}

function handleKeys(editor: Editor) {
  function swallowsTab({ ctrlKey, metaKey }: KeyboardEvent) {
    if (!option(editor, 'lists_indent_on_tab') || ctrlKey || metaKey) return false
    return editor.selection.getSelectedBlocks().some((block) => block.matches('li'))
  }

  editor.on('keydown', (event) => {
    if (event.key === 'Tab' && swallowsTab(event)) {
      // The check below then returns as well, and keydown listeners that were added later do not
      // see this Tab.
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    // While text is being composed the keys belong to the input method, so neither deletion nor a
    // shortcut may run.
    if (event.isDefaultPrevented() || event.isComposing) return
    const isHandled = isDeleteKey(event)
      ? backspaceDelete(editor, event.key === 'Delete')
      : event.code === 'Space' && runTypedShortcut(editor)
    if (isHandled) event.preventDefault()
  })
}

function continueList(editor: Editor, item: Element) {
  // The engine copies the classes of the item above, and an empty new to-do is not done.
  if (!item.textContent) editor.dom.removeClass(item, 'done')
  const list = item.parentElement!
  const name = list.matches('ol') ? list.style.listStyleType || 'number' : 'disc'
  sendTask(editor, 'LIST_CONTINUE_ENTER', { type: '2', name })
}

function joinAllLists(editor: Editor) {
  const lists = findAll(editor.getBody(), LIST)
  // Looking first avoids opening an undo transaction and placing markers when there is nothing to
  // join.
  if (!lists.some((list) => areJoinable(list, list.nextSibling))) return
  editor.undoManager.transact(() =>
    keepingSelection(editor, () => {
      // The array was taken before any join, and a join removes neighbours. With three alike lists
      // A, B and C, A takes in B, B is skipped as disconnected, and C takes in A and remains.
      for (const list of lists) if (list.isConnected) joinNeighbourLists(list)
    }),
  )
}

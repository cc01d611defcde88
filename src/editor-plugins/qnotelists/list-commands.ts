/** The commands that make and remove lists, their toolbar buttons, and the shortcuts that are typed. */
import type { Editor } from 'hugerte'
import { setCaret } from '../shared/caret'
import { closest, FILLER, isText } from '../shared/dom'
import { sendTask } from '../shared/events'
import { isEngineList, nearestListOf, placeholderBreak } from './list-nodes'
import { IndentAction, reindentSelection } from './reindent'
import { toggleListKind, type ListKind, type ListRequest } from './toggle-list'

const LETTERED: ListRequest = { 'list-attributes': { style: 'list-style-type: lower-alpha;' } }
/**
 * The keys are also the node names of the lists, which the comparisons with `nodeName` below rely
 * on.
 */
const COMMANDS = { OL: 'InsertOrderedList', UL: 'InsertUnorderedList', DL: 'InsertTodoList' } as const
/** A paragraph that becomes an item may have been one of the engine's stand-ins for the caret. */
const ENGINE_MARKS = { 'data-mce-caret': null, 'data-mce-bogus': null, 'data-mce-style': null }

/**
 * A key has to equal the whole text of the paragraph, apart from fillers. Text before or after it,
 * even a blank, prevents the match.
 */
const SHORTCUTS: Partial<Record<string, { command: string; request?: ListRequest; type: string }>> = {
  'a.': { command: COMMANDS.OL, request: LETTERED, type: '18' },
  '1.': { command: COMMANDS.OL, type: '13' },
  '*.': { command: COMMANDS.UL, type: '12' },
}

export function addListCommands(editor: Editor) {
  for (const [kind, command] of Object.entries(COMMANDS)) {
    editor.addCommand(command, (_ui, request?: ListRequest) => insertList(editor, kind as ListKind, request ?? {}))
    // Only the nearest list counts. For a bulleted list within a numbered one, the bulleted
    // command alone reports itself as active.
    editor.addQueryStateHandler(command, () => nearestListOf(editor)?.nodeName === kind)
  }
  editor.addCommand('RemoveList', () => reindentSelection(editor, IndentAction.Flatten))
  editor.addCommand(
    'UpdateList',
    (_ui, update?: { styles?: Record<string, string>; attrs?: Record<string, string> }) => {
      const list = nearestListOf(editor)
      if (!list || !update) return
      // Styles and attributes change in one transaction, so a single undo takes both back.
      editor.undoManager.transact(() => {
        editor.dom.setStyles(list, update.styles ?? {})
        editor.dom.setAttribs(list, update.attrs ?? {})
      })
    },
  )
  editor.on('BeforeExecCommand', ({ command }) => {
    if (/^indent$/i.test(command)) reindentSelection(editor, IndentAction.Indent)
    if (/^outdent$/i.test(command)) reindentSelection(editor, IndentAction.Outdent)
  })
}

/**
 * Reads what the item at the caret should pass on, flattens a list of another kind, and only then
 * toggles the requested one. The style has to be read first, because flattening may take the item
 * apart.
 */
function insertList(editor: Editor, kind: ListKind, given: ListRequest) {
  const node = editor.selection.getNode()
  const requestedStyle = given['list-attributes']?.style ?? ''
  // Numbered lists also differ by their numbering. A request for `list-style-type: lower-alpha;`
  // contains `lower-alpha`, so a lettered list counts as the same kind, but a decimal one doesn't
  // and is flattened first. Without a requested style, `decimal` is the one compared.
  const isOtherKind = (list: HTMLElement) => {
    const styleType = getComputedStyle(list).listStyleType
    return list.nodeName !== kind || (kind === 'OL' && !(requestedStyle || 'decimal').includes(styleType))
  }
  // Holds at most the nearest list of each name, in the order of the names and not of the nesting.
  const lists = ['ol', 'ul', 'dl'].flatMap((name) => closest(node, name) ?? [])
  const itemStyle = carriedStyle(
    node,
    kind,
    lists.filter((list) => list.nodeName !== kind || kind === 'OL'),
  )

  if (lists.some(isOtherKind)) reindentSelection(editor, IndentAction.Flatten)
  // Later entries replace earlier ones whole, without merging them. With `LETTERED`, the given
  // `list-attributes` therefore take the place of the null style. The item attributes come last,
  // so that a carried style isn't lost to the given request.
  toggleListKind(editor, kind, {
    'list-attributes': { style: null, ...(kind === 'DL' && { 'data-qnote-tag': 'qnote-todo' }) },
    'list-item-attributes': ENGINE_MARKS,
    ...given,
    ...((itemStyle || kind === 'DL') && { 'list-item-attributes': { ...ENGINE_MARKS, style: itemStyle || null } }),
  })
}

/** What the new items take over from the item at the caret. To-dos are always left-aligned, by the style sheet. */
function carriedStyle(node: Element, kind: ListKind, sourceLists: Element[]): string {
  // An item with a style in a bulleted list, at 16px and centred, gives `font-size:
  // 16px;text-align: center;` for a numbered list, and the font size alone for a to-do list.
  // Without a `style` attribute or a source list the result is empty. The values are the computed
  // ones, so the size may come from an element around the item.
  const item = closest(node, 'li')
  const carried = item?.hasAttribute('style') && sourceLists.length ? getComputedStyle(item) : undefined
  const alignment = kind !== 'DL' && sourceLists.some((list) => !list.matches('dl')) && carried?.textAlign
  return (carried ? `font-size: ${carried.fontSize};` : '') + (alignment ? `text-align: ${alignment};` : '')
}

/** Returns whether the paragraph at the caret held a shortcut, and has become a list. */
export function runTypedShortcut(editor: Editor): boolean {
  const { startContainer: text, endContainer } = editor.selection.getRng()
  const paragraph = closest(text, 'p')
  // Both ends of the selection must lie in the same text node. A paragraph within an element that
  // has a `data-qnote-tag` is left alone, and so is one that has the attribute itself.
  if (!isText(text) || text !== endContainer || !paragraph || closest(paragraph, '[data-qnote-tag]')) return false
  const shortcut = SHORTCUTS[paragraph.textContent.replaceAll(FILLER, '')]
  // A format that was chosen for the caret keeps a filler of its own beside the typed text.
  const holder = text.data === paragraph.textContent ? text : closest(text, 'span[data-mce-bogus]')
  // The lookup can also hit a function that every object inherits, for instance when the paragraph
  // reads `toString`. The test of the type turns that away along with undefined.
  if (typeof shortcut !== 'object' || !holder) return false

  // Removing the typed characters and making the list form one undo step, so undo brings the
  // characters back.
  editor.undoManager.transact(() => {
    const parent = holder.parentElement!
    if (holder === text) text.remove()
    else parent.replaceChildren()
    if (!parent.firstChild) parent.append(placeholderBreak(editor))
    // The caret goes before a break that ends the parent. With nothing but the placeholder, the
    // offset is 1 - 1 = 0; without a break at the end, it is behind the last child.
    setCaret(editor, parent, parent.childNodes.length - (parent.lastChild!.nodeName === 'BR' ? 1 : 0))
    editor.execCommand(shortcut.command, false, shortcut.request)
  })
  sendTask(editor, 'SHORTCUT_FINISH', { type: shortcut.type })
  return true
}

export function addListButtons(editor: Editor) {
  function addButton(
    name: string,
    look: { icon?: string; text?: string; tooltip: string },
    kind: ListKind,
    request?: ListRequest,
  ) {
    editor.ui.registry.addToggleButton(name, {
      ...look,
      onAction: () => editor.execCommand(COMMANDS[kind], false, request),
      onSetup(button) {
        const update = () => {
          const list = nearestListOf(editor, editor.selection.getNode())
          // The buttons for numbered and lettered lists never look pressed, as `OL` is ruled out
          // before the list is examined. A list that `isEngineList` recognizes doesn't light up
          // the others either.
          button.setActive(kind !== 'OL' && list?.nodeName === kind && !isEngineList(list))
        }
        // Before the editor is initialized, the button waits for the first `NodeChange`. The
        // function returned below takes the listener off again.
        if (editor.initialized) update()
        editor.on('NodeChange', update)
        return () => editor.off('NodeChange', update)
      },
    })
  }
  addButton('qnote-alphalist', { text: 'a.', tooltip: '字母列表' }, 'OL', LETTERED)
  addButton('qnote-numlist', { icon: 'ordered-list', tooltip: '有序列表' }, 'OL')
  addButton('qnote-bullist', { icon: 'unordered-list', tooltip: '无序列表' }, 'UL')
  addButton('qnote-todolist', { text: '代办', tooltip: '代办' }, 'DL')
}

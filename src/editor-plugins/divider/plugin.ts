/** The rule between paragraphs: a bar, a row of X and O, or a shoe lace. */
import type { AstNode, Editor } from 'hugerte'
import { readApplyToAll } from '../shared/apply-to-all'
import { addBlockSerializer, parseBlock, serializeEachSafely } from '../shared/blocks'
import { colourToKeyOrDefault, defaultColourKey } from '../shared/colours'
import { insertBlockHtml } from '../shared/decoration-caret'
import { findInNote } from '../shared/dom'
import { delegateEvent, fire, later, listen, type NoArguments } from '../shared/events'
import { newResourceGuid } from '../shared/ids'
import { checkBlockWeightLimit } from '../shared/limits'
import { attributesHtml, createNode } from '../shared/markup'
import { addCommandMenu } from '../shared/menu-button'
import { BLANK_PICTURE } from '../shared/pictures'
import { applyStyleChoice, openPopover } from '../shared/popovers'
import { holdUndoLevel, ignoreDrawingInUndo, refuseUndoLevelsWhile } from '../shared/undo-holds'
import { drawDivider } from './drawing'

/**
 * Adds the event to the shared list of types, so that listen accepts its name here.
 */
declare module '../shared/events' {
  interface NoteEvents {
    QnotePagePaddingChange: NoArguments
  }
}

const DIVIDER = '.plugin-divider'
export const DIVIDER_LABELS = { line: '样式-直线', xxoo: '样式-xxoo', smile: '样式-鞋带' }
const TASK_ID = 4
const STANDARD_SIZE = '1'
const INSERTION_MS = 300

/**
 * In the note a divider is a div with data attributes, in storage a qnote-divider element. The
 * parser filter builds the first from the second, the serializer turns it back, and the drawing is
 * made anew from the width whenever that may have changed.
 */
export default function divider(editor: Editor) {
  editor.on('PreInit', () => {
    editor.formatter.register('divider', { selector: 'div', classes: ['plugin-divider'] })
    editor.parser.addNodeFilter('qnote-divider', (nodes) => nodes.forEach((node) => buildDivider(editor, node)))
    addBlockSerializer(editor, 'qnote-divider', (nodes) => serializeEachSafely(editor, nodes, storeDivider))
  })
  editor.addCommand('InsertDivider', (_ui, type: string) => insertDivider(editor, type))
  addCommandMenu(editor, 'divider', {
    text: '分割线',
    command: 'InsertDivider',
    items: DIVIDER_LABELS,
    format: 'divider',
  })
  refuseUndoLevelsWhile(
    editor,
    ['insertDividerFlag', 'baseIgnoreUndoFlag'],
    '>>> BeforeAddUndo insertDividerFlag baseIgnoreUndoFlag divider prevent',
  )
  ignoreDrawingInUndo(editor, {
    hint: 'plugin-divider',
    selector: DIVIDER,
    // Type, size and colour are all that counts of a divider here. The svg content and the
    // prehidden class change with each redraw and are left out.
    essence: ({ dataset }) => `[divider ${dataset.dividerType} ${dataset.popoverSize} ${dataset.popoverColor}]`,
  })

  // Content is also set by undo, by a paste and by the drop of a dragged divider.
  editor.on('resizeDivider init SetContent ResizeWindow', () => redrawDividers(editor))
  // The editor's window is there to be listened to only once the editor has been set up.
  editor.on('init', () => editor.getWin().addEventListener('resize', () => redrawDividers(editor)))
  listen(editor, 'QnoteChange', () => later(editor, 0, () => redrawDividers(editor)))
  listen(editor, 'QnotePagePaddingChange', () =>
    later(editor, 0, () => {
      // Drawing comes first, so that the listeners of the two events after it meet the dividers at
      // their new width.
      redrawDividers(editor)
      fire(editor, 'FakeCaretReposition')
      fire(editor, 'qnoteDrawMak')
    }),
  )
  // A divider of an unknown type has no popover, since its class notype keeps it out of the
  // selector.
  delegateEvent(editor, `${DIVIDER}:not(.notype)`, 'click', (element, event) => {
    event.stopPropagation()
    openDividerPopover(editor, element, event.clientX)
  })
}

function redrawDividers(editor: Editor) {
  for (const element of findInNote(editor, DIVIDER)) {
    // Does nothing for a plain bar, which has no svg, or for a block without width. The prehidden
    // class goes in either case, so that a bar shows too.
    drawDivider(element)
    element.classList.remove('prehidden')
  }
}

/** The blank picture lies over the whole block, so that a selection across it takes it in. */
function dividerTemplate(
  editor: Editor,
  record: { type: string; size?: string; color: string; uuid?: string },
): string {
  // Only a fresh insertion passes a uuid, by which the new element is found for its animation. A
  // divider from storage gets an empty one.
  const { type, size, color, uuid = '' } = record
  const attributes = attributesHtml({
    class: `plugin-divider ${Object.hasOwn(DIVIDER_LABELS, type) ? 'prehidden' : 'notype'}`,
    role: 'separator',
    contenteditable: 'false',
    'data-qnote-tag': 'qnote-divider',
    'data-no-selectBorder': 'true',
    'data-plugin-id': editor.dom.uniqueId('qnote-'),
    'data-divider-uid': uuid,
    'data-divider-type': type,
    'data-popover-color': color,
    'data-popover-size': size,
  })
  // A bar needs no svg. The others start with an empty one that drawDivider fills at the first
  // redraw.
  const drawing = type === 'xxoo' || type === 'smile' ? '<svg></svg>' : ''
  // The svg has to stay the last child, because drawDivider looks for it there and gives up on
  // anything else.
  return `<div${attributes}><img class="qnote-image-selection" alt="" src="${BLANK_PICTURE}"><span>&#xFEFF;</span>${drawing}</div>`
}

function buildDivider(editor: Editor, node: AstNode) {
  const type = node.attr('type') || 'line'
  const fallback = defaultColourKey(editor, 'divider', type)
  // The type's default colour stands in for a stored colour that yields no key.
  const color = colourToKeyOrDefault(editor, node.attr('vcolor'), fallback) || fallback
  // The block goes in before the old node, which must still have its place in the tree at that
  // moment.
  node.parent!.insert(parseBlock(editor, dividerTemplate(editor, { type, size: node.attr('size'), color })), node, true)
  // Without its end tag the element holds the rest of the note.
  node.unwrap()
}

/**
 * Only these three attributes are stored: data-popover-color becomes vcolor, for instance. The
 * ids, the picture and the drawing are dropped and built again on loading.
 */
function storeDivider(node: AstNode) {
  const [type, size, vcolor] = ['divider-type', 'popover-size', 'popover-color'].map((name) =>
    node.attr(`data-${name}`),
  )
  node.replace(createNode('qnote-divider', { type, size, vcolor }))
}

function insertDivider(editor: Editor, type: string) {
  if (checkBlockWeightLimit(editor, { name: 'qnote-divider' })) return
  const forAll = readApplyToAll(editor, 'divider')
  // The user's choice for all dividers counts only while it is switched on. Otherwise, or where a
  // value is undefined, the type's default colour and the standard size are used.
  const { color = defaultColourKey(editor, 'divider', type), size = STANDARD_SIZE } = forAll.apply ? forAll : {}
  const uuid = newResourceGuid()
  const body = editor.getBody()
  // This flag is one of those under which the plug-in refuses undo levels, so it has to be set
  // before the content changes.
  holdUndoLevel(editor, 'insertDividerFlag', 0)
  // The caret is hidden for the same 300 ms that the growing animation below takes.
  body.classList.add('hideCaret')
  later(editor, INSERTION_MS, () => body.classList.remove('hideCaret'))
  insertBlockHtml(editor, dividerTemplate(editor, { type: type || 'line', size, color, uuid }))

  body.querySelector(`[data-divider-uid="${uuid}"]`)?.animate({ scale: [0.3, 1] }, INSERTION_MS)
}

function openDividerPopover(editor: Editor, element: HTMLElement, clientX: number) {
  const { apply } = readApplyToAll(editor, 'divider')
  const params = { taskId: TASK_ID, apply, applytext: '应用到全部分割线', range: ['细', '标准', '粗'] }
  openPopover(editor, { event: { target: element, clientX }, from: 'divider', params }, (choice) => {
    // The choice may be meant for all dividers and changes what the drawing is made from, so all
    // are redrawn, not just the one that was clicked.
    applyStyleChoice(editor, 'divider', element, choice)
    redrawDividers(editor)
  })
}

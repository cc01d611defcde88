/** The letters, numbers and signs that hand-made lists begin their lines with. */
import type { AstNode, Editor } from 'hugerte'
import { readApplyToAll } from '../shared/apply-to-all'
import { addBlockSerializer, parseBlock, serializeEachSafely } from '../shared/blocks'
import { colourToKeyOrDefault, defaultColourKey } from '../shared/colours'
import { insertInlineHtmlKeepingDecoration } from '../shared/decoration-caret'
import { SYMBOL } from '../shared/dom'
import { delegateEvent } from '../shared/events'
import { checkBlockWeightLimit } from '../shared/limits'
import { createNode } from '../shared/markup'
import { addCommandMenu } from '../shared/menu-button'
import { mirrorInRightToLeftText } from '../shared/mirroring'
import { applyStyleChoice, openPopover, setBubbleHidden } from '../shared/popovers'
import { sortAllSymbols } from '../shared/symbol-sort'
import { ignoreDrawingInUndo } from '../shared/undo-holds'
import { handleSymbolKeys } from './keys'
import { symbolHtml } from './markup'

/**
 * Connects symbols to the editor and moves them between two forms, the stored `qnote-symbol`
 * element and the drawn span. Parser filters draw the stored element, and a serializer reduces the
 * span to its type, size and colour. The command inserts new spans from the same markup builder,
 * and a click on one of a known kind opens its popover. Running labels are never stored, so they
 * are written again whenever content is set.
 */
export const SYMBOL_LABELS = {
  angle: '尖头字母',
  slash: '斜杠字母',
  period: '句号数字',
  frame: '矩形数字',
  comma: '逗号',
  dot: '句号',
  arrow: '箭头',
}
const TASK_ID = 1
const STANDARD_SIZE = '1'

export default function symbol(editor: Editor) {
  // The filters need the editor's parsers and serializer, which exist by this event, and must be
  // in place before the first content is parsed.
  editor.on('PreInit', () => {
    editor.formatter.register('symbol', { selector: 'div', classes: ['plugin-symbol'] })
    for (const parser of [editor.parser, editor.secondParser]) {
      parser.addNodeFilter('qnote-symbol', (nodes) => nodes.forEach((node) => buildSymbol(editor, node)))
    }
    addBlockSerializer(editor, 'qnote-symbol', (nodes) => serializeEachSafely(editor, nodes, storeSymbol))
  })
  editor.on('SetContent', () => sortAllSymbols(editor))
  // The counter is cut from both levels before they are compared, so a label that merely went from
  // "a" to "b" adds no undo step.
  ignoreDrawingInUndo(editor, { hint: 'symbol-content', selector: '.symbol-content', essence: () => '' })
  editor.addCommand('InsertSymbol', (_ui, type: string) => insertSymbol(editor, type))
  delegateEvent(editor, `${SYMBOL}:not(.notype)`, 'click', (element, event) => {
    event.stopPropagation()
    openSymbolPopover(editor, element, event.clientX)
  })
  handleSymbolKeys(editor)
  mirrorInRightToLeftText(editor, SYMBOL)

  addCommandMenu(editor, 'symbol', {
    text: '符号',
    command: 'InsertSymbol',
    format: 'symbol',
    items: SYMBOL_LABELS,
  })
}

function buildSymbol(editor: Editor, node: AstNode) {
  const type = node.attr('type')
  const color = colourToKeyOrDefault(editor, node.attr('vcolor'), defaultColourKey(editor, 'symbol', type ?? ''))
  // The drawing goes in before the stored element while that still has its place in the tree.
  // Unwrapping then leaves any swallowed text right behind the symbol: an `angle` element holding
  // "abc" becomes the span followed by "abc".
  node.parent!.insert(parseBlock(editor, symbolHtml(editor, { type, size: node.attr('size'), color })), node, true)
  // Without its end tag the element holds the text that follows it.
  node.unwrap()
}

function storeSymbol(node: AstNode) {
  // These are the data attributes that `symbolHtml` writes; renaming one there without changing it
  // here would lose the value on saving.
  const [type, size, vcolor] = ['symbol-type', 'popover-size', 'popover-color'].map((name) => node.attr(`data-${name}`))
  node.replace(createNode('qnote-symbol', { type, size, vcolor }))
}

function insertSymbol(editor: Editor, type: string) {
  // Checked before the undo step is opened, so a refused symbol leaves neither a change nor a
  // level.
  if (checkBlockWeightLimit(editor, { name: 'qnote-symbol' })) return
  const forAll = readApplyToAll(editor, 'symbol')
  // Remembered values count only while "apply to all" is on, and each missing one falls back by
  // itself: a remembered colour without a size gives that colour in size "1".
  const { color = defaultColourKey(editor, 'symbol', type), size = STANDARD_SIZE } = forAll.apply ? forAll : {}
  editor.undoManager.transact(() =>
    insertInlineHtmlKeepingDecoration(editor, symbolHtml(editor, { type, size, color })),
  )
}

function openSymbolPopover(editor: Editor, element: HTMLElement, clientX: number) {
  const { apply } = readApplyToAll(editor, 'symbol')
  const params = { taskId: TASK_ID, apply, applytext: '应用到全部符号', range: ['小', '标准', '大', '特大'] }
  openPopover(
    editor,
    { event: { target: element, clientX }, from: 'symbol', params },
    (choice) => {
      // The choice goes to the clicked element first, and then the bubble is hidden; the last
      // callback shows it again.
      applyStyleChoice(editor, 'symbol', element, choice)
      setBubbleHidden(editor, true)
    },
    () => setBubbleHidden(editor, false),
  )
}

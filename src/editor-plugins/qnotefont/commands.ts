/** The commands that decorate or highlight the selection, or clear it of both. */
import type { Editor } from 'hugerte'
import { readApplyToAll } from '../shared/apply-to-all'
import { removeBookmarks, setCaret, setCaretAtEnd } from '../shared/caret'
import { defaultColourKey } from '../shared/colours'
import { FontDecorationType, underlineTemplates } from '../shared/decoration-types'
import { closest, FILLER, findAll, isText, lastRealChild, MARKER, matches, SYMBOL, TITLE_BLOCK } from '../shared/dom'
import { fire, type NoArguments } from '../shared/events'
import { after, before, selectBetween } from '../shared/points'
import { bookmarkSelection } from '../shared/style-tools'
import { holdUndoLevel } from '../shared/undo-holds'
import { BODY, createEmptyBody, createMarker, enterAtEnd, isEmptyDecoration } from './bodies'
import { cutDecorations, linesBetween, pinSelection, type Pins } from './cuts'
import { restyle } from './looks'
import type { Decoration } from './marker'

declare module '../shared/events' {
  interface NoteEvents {
    removeCaretFormat: NoArguments
  }
}

interface FontRequest {
  value: string
  /** Leaves the selection handles at the range. */
  needSelection: boolean
}

const { BACKGROUND, CLEAR } = FontDecorationType
const PROTECTED = `${TITLE_BLOCK}, .plugin-layout, .plugin-table`
/** On a paragraph that was only made to hold a marker. The preview of a dragged tool takes it away again. */
const MADE_LINE_CLASS = 'hack2font'

export function registerFontCommands(editor: Editor) {
  editor.addCommand('InsertQnoteFontCollection', (_ui, request: FontRequest) => decorate(editor, request))
  editor.addCommand('InsertQnoteFont', (_ui, value: string) => {
    editor.execCommand('InsertQnoteFontCollection', false, { value, needSelection: false })
  })
}

function decorate(editor: Editor, { value: type, needSelection }: FontRequest) {
  const hasMarkers = Object.hasOwn(underlineTemplates, type)
  if (!hasMarkers && type !== BACKGROUND && type !== CLEAR) return
  fire(editor, 'removeCaretFormat')
  holdUndoLevel(editor, 'fontInsertFlag', 0)
  const forAll = readApplyToAll(editor, 'font')
  const decoration = { type, color: (forAll.apply && forAll.color) || defaultColourKey(editor, 'font', type) }

  const isCaret = editor.selection.isCollapsed()
  if (isProtected(editor) && !(isCaret && hasMarkers)) return
  if (isCaret && !prepareCaret(editor)) return
  removeBookmarks(editor)
  const pins = pinSelection(editor)
  cutDecorations(editor, pins, needSelection ? MADE_LINE_CLASS : '')
  const isSelected = isCaret ? decorateCaret(editor, pins, decoration) : decorateRange(editor, pins, decoration)
  pins.start.remove()
  pins.end.remove()

  if (isSelected && needSelection && type !== CLEAR) {
    editor.execCommand('InitQnoteBookMark', false, { mark: bookmarkSelection(editor), type })
  }
  fire(editor, 'qnoteDrawMak')
  editor.nodeChanged()
}

function isProtected(editor: Editor): boolean {
  const { startContainer, startOffset, endContainer } = editor.selection.getRng()
  const startsAtTitle = matches(startContainer.childNodes[startOffset], TITLE_BLOCK)
  return startsAtTitle || Boolean(closest(startContainer, PROTECTED) ?? closest(endContainer, PROTECTED))
}

/** Returns whether there is anything to do at the caret. */
function prepareCaret(editor: Editor): boolean {
  const node = editor.selection.getNode()
  const body = closest(node, BODY)
  // A line that only carries a decoration on to the next one.
  if (body && isEmptyDecoration(body) && body.parentNode!.childNodes.length === 1) return false
  if (node.matches('[data-mce-caret]')) {
    // The engine's caret beside a block becomes a line of its own.
    for (const name of ['data-mce-caret', 'data-mce-bogus', 'style', 'data-mce-style']) node.removeAttribute(name)
  } else if (node === editor.getBody() || node.closest(TITLE_BLOCK)) {
    // Elements never land in the title.
    const last = lastRealChild(editor.getBody())!
    const line = matches(last, 'p:not(.hasrt)') ? last : editor.dom.insertAfter(editor.dom.create('p'), last)
    editor.getBody().focus()
    setCaretAtEnd(editor, line)
  }
  return editor.selection.getNode().isContentEditable
}

/** Leaves the caret where typing goes into the new decoration, or behind all formats. */
function decorateCaret(editor: Editor, { start }: Pins, decoration: Decoration): false {
  const line = start.parentElement!
  if (isEmptyDecoration(line)) for (const lineBreak of findAll(line, 'br')) lineBreak.remove()
  const body = createEmptyBody(editor, decoration)
  if (body) {
    start.before(createMarker(editor, decoration, '0'), body, createMarker(editor, decoration, '1'), FILLER)
    enterAtEnd(editor, body)
  } else {
    const filler = editor.getDoc().createTextNode(FILLER)
    start.before(filler)
    if (decoration.type === BACKGROUND) restyle(editor, [filler], decoration)
    setCaret(editor, filler, 1)
  }
  return false
}

/** Selects what it has decorated, and returns whether there was any. */
function decorateRange(editor: Editor, pins: Pins, decoration: Decoration): boolean {
  const { start, end } = pins
  for (const { line, nodes } of linesBetween(editor, pins)) {
    const lineBreaks = isEmptyDecoration(line) ? '' : ', br'
    for (const node of nodes) {
      if (matches(node, MARKER + lineBreaks)) node.remove()
      else if (!isText(node)) findAll(node as HTMLElement, MARKER + lineBreaks).forEach((inner) => inner.remove())
    }
  }

  // A selection that begins at the end of a line, or ends at the start of one, has nothing of that line.
  const all = linesBetween(editor, pins)
  const hasContent = ({ nodes }: (typeof all)[number]) => nodes.some((node) => !isEmptyDecoration(node))
  const lines = all.slice(all.findIndex(hasContent), all.findLastIndex(hasContent) + 1)
  if (lines.length) {
    lines[0]!.nodes[0]!.before(start)
    lines.at(-1)!.nodes.at(-1)!.after(end)
  }
  for (const { nodes } of lines) {
    for (const symbol of nodes.filter((node) => matches(node, SYMBOL))) padSymbol(symbol, nodes)
    restyle(editor, nodes, decoration)
  }
  if (lines.length && Object.hasOwn(underlineTemplates, decoration.type)) {
    start.before(createMarker(editor, decoration, '0'))
    end.after(createMarker(editor, decoration, '1'))
  }
  selectBetween(editor, after(start), before(end))
  return lines.length > 0
}

/** The caret needs a place between a symbol and a marker or another symbol. */
function padSymbol(symbol: ChildNode, nodes: ChildNode[]) {
  for (const step of [-1, 1]) {
    const index = nodes.indexOf(symbol)
    if (nodes[index + step] && !matches(nodes[index + step], SYMBOL)) continue
    const filler = symbol.ownerDocument!.createTextNode(FILLER)
    symbol[step < 0 ? 'before' : 'after'](filler)
    nodes.splice(step < 0 ? index : index + 1, 0, filler)
  }
}

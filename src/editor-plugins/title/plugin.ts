/** The first block of every note: its title, with the word counter below. The host saves it, not the serializer. */
import type { AstNode, Editor } from 'hugerte'
import { addBlockSerializer, parseBlock, serializeEachSafely } from '../shared/blocks'
import { setCaret, setCaretAfter, setCaretAtEnd } from '../shared/caret'
import {
  closest,
  firstContentElement,
  headEnd,
  FILLER,
  isElement,
  lastRealChild,
  LIST,
  matches,
  TITLE_BLOCK,
  titleHeading,
} from '../shared/dom'
import { later, listen } from '../shared/events'
import { countNoteWords } from '../shared/limits'
import { parseInert } from '../shared/markup'
import { HANDWRITING_TYPE } from '../shared/note-elements'
import { skeletonHtml, titleBlockHtml } from './title-block'
import { changeQuietly } from '../shared/quiet-change'
import { reportTitleEdits } from './title-edits'

/** They would take the heading apart, or give it a look that isn't stored. */
const LINE_COMMAND = /list$|^(in|out)dent$|^justify/i
const SKELETON_CARET_DELAY_MS = 100

export default function title(editor: Editor) {
  editor.on('PreInit', () => {
    // The counter follows an edit a little later, which would make it an undo step of its own.
    editor.serializer.addTempAttr('data-count')
    editor.formatter.register('title', { block: 'div', classes: ['plugin-title'] })
    editor.parser.addNodeFilter('qnote-title', (nodes) => nodes.forEach((node) => buildBlock(editor, node)))
    addBlockSerializer(editor, 'qnote-title', (nodes) => serializeEachSafely(editor, nodes, (node) => node.remove()))
  })
  editor.addCommand('InsertTextInContent', (_ui, html: string) => insertAtContentStart(editor, html))
  editor.on('keydown', (event) => {
    if (isCaretInTitle(editor)) handleKey(editor, event)
  })
  editor.on('BeforeExecCommand', (event) => {
    if (LINE_COMMAND.test(event.command) && isCaretInTitle(editor)) event.preventDefault()
  })
  guardAgainstNewContent(editor)
  reportTitleEdits(editor)

  editor.on('init updateQnoteCount Undo Redo', () => refreshCounter(editor))
  editor.on('GetContent', () => {
    if (!editor.composing) refreshCounter(editor)
  })
  listen(editor, 'QnoteChange', () => later(editor, 0, () => refreshCounter(editor)))
}

const isCaretInTitle = (editor: Editor) => Boolean(closest(editor.selection.getNode(), TITLE_BLOCK))

function refreshCounter(editor: Editor) {
  const counter = editor.dom.get('word_count')
  const count = String(countNoteWords(editor))
  if (counter && counter.dataset.count !== count) changeQuietly(editor, () => (counter.dataset.count = count))
}

function buildBlock(editor: Editor, node: AstNode) {
  const type = node.attr('qnotetype')
  const orientation = node.attr('orientation')
  if (type) editor.getBody().setAttribute('data-qnotetype', type)
  if (orientation) editor.getBody().setAttribute('data-qnotehdw-orientation', orientation)
  const block = parseBlock(editor, titleBlockHtml(node.attr('guid') ?? '', Number(type) !== HANDWRITING_TYPE))
  for (const child of node.children()) block.firstChild!.append(child)
  node.replace(block)
}

function enterParagraph(editor: Editor, paragraph: Element) {
  editor.getBody().focus()
  setCaret(editor, paragraph, paragraph.textContent.trim() ? 1 : 0)
}

function addFirstParagraph(editor: Editor, html: string) {
  const paragraph = editor.dom.create('p', {}, '<br data-mce-bogus="1">')
  headEnd(editor)?.after(paragraph)
  enterParagraph(editor, paragraph)
  editor.insertContent(html)
}

function insertAtContentStart(editor: Editor, html: string) {
  const first = firstContentElement(editor)
  if (!first?.matches('p')) return addFirstParagraph(editor, html)
  enterParagraph(editor, first)
  editor.insertContent(html)
}

function handleKey(editor: Editor, event: KeyboardEvent) {
  const heading = titleHeading(editor)
  if (!heading || event.isComposing) return
  // With Shift the browser selects up to there.
  if (!['Home', 'End', 'Enter'].includes(event.key) || (event.shiftKey && event.key !== 'Enter')) return
  event.preventDefault()
  if (event.key === 'Home') return setCaret(editor, heading)
  if (event.key === 'End') return setCaretAtEnd(editor, heading)

  const first = firstContentElement(editor)
  if (first?.matches('p')) enterParagraph(editor, first)
  else if (!first?.matches(LIST)) addFirstParagraph(editor, FILLER)
  else if (first.querySelector('li')) {
    editor.getBody().focus()
    setCaret(editor, first.querySelector('li')!)
  }
}

/** Elements never land in the title, and a note that is emptied keeps its title. */
function guardAgainstNewContent(editor: Editor) {
  let titleText = ''
  let isEmptied = false

  editor.on('BeforeSetContent', ({ content, selection }) => {
    titleText = titleHeading(editor)?.textContent.trim() ?? ''
    isEmptied = !selection && content === ''
    if (!selection || !isCaretInTitle(editor) || !isElement(parseInert(content).firstChild)) return
    const last = lastRealChild(editor.getBody())!
    editor.getBody().focus()
    if (matches(last, 'p')) setCaretAtEnd(editor, last)
    else setCaretAfter(editor, last)
  })

  editor.on('SetContent', () => {
    if (!isEmptied) return
    isEmptied = false
    editor.getBody().innerHTML = skeletonHtml(titleText)
    const paragraph = editor.getBody().lastElementChild!
    setCaret(editor, paragraph)
    later(editor, SKELETON_CARET_DELAY_MS, () => {
      // Whoever has started typing keeps the caret.
      if (paragraph.isConnected && !paragraph.textContent && !isCaretInTitle(editor)) setCaret(editor, paragraph)
      refreshCounter(editor)
    })
  })
}

/** Takes over copy and paste. How a paste enters the note depends on where the caret is and what the clipboard holds. */
import type { Editor } from 'hugerte'
import { CELL } from '../qnotetable/class-names'
import { isCaretInNoteBlock, removeBookmarks, setCaret, setCaretAfter, setCaretAtEnd } from '../shared/caret'
import { clipboardCopyHandler } from '../shared/copy-handler'
import { isCaretInFontDecoration } from '../shared/decoration-caret'
import { closest, FILLER, isText, matches } from '../shared/dom'
import { fire, later, sendTask } from '../shared/events'
import { limitPastedText } from '../shared/limits'
import { escapeHtml } from '../shared/markup'
import { cleanPastedHtml } from '../shared/pasted-html'
import { linesToHtml, textToHtml } from '../shared/plain-text'
import { leaveEmptyDecoration, restyleForDecoration, takesLook } from './decoration-paste'
import { pasteLines, withoutParagraph } from './line-paste'
import { addPasteCommand } from './paste-command'
import { TablePasteHelper } from './table-paste'

/**
 * What a paste is reported as: Rich once HTML has gone through the note's own route, Plain for
 * text.
 */
enum PasteKind {
  Rich = '4',
  Plain = '5',
}

export default function copypasteproxy(editor: Editor) {
  const copyHandler = new clipboardCopyHandler(editor)
  addPasteCommand(editor)
  editor.on('copy', (event) => {
    // Tables are asked first. A listener that prevents this event's default keeps the general copy
    // handler out.
    if (fire(editor, 'QnoteTableCopyProxy', { event }).isDefaultPrevented()) return
    event.preventDefault()
    event.clipboardData?.clearData()
    copyHandler.handle(event)
  })
  editor.on('paste', (event) => {
    // An editor of one-line items has pasted by itself.
    if (event.isDefaultPrevented()) return
    // Prevented before the checks below, so that in a preview the browser doesn't paste by itself
    // either.
    event.preventDefault()
    const { clipboardData, target } = event
    if (!clipboardData || editor.isPreviewStatus) return
    // Deleting the selection and inserting the content become one undo step.
    editor.undoManager.transact(() => {
      paste(editor, clipboardData, target)
      // Text that has replaced a block gets its line now, where the engine would make a step of that.
      editor.nodeChanged()
    })
  })
}

const report = (editor: Editor, type: PasteKind) => sendTask(editor, 'CONTENT_FROM', { from: '1', type }, true)

/**
 * The order of the routes matters: a decoration comes before a note block, and both before general
 * HTML, because a clipboard often holds HTML and text at once. Within a table the first two routes
 * and the one for files are closed.
 */
function paste(editor: Editor, clipboard: DataTransfer, target: Node) {
  const caret = editor.selection.getRng()
  // The format of a deleted word waits in a filler. What is pasted before that would lose its place when it is cut again.
  if (caret.collapsed && isText(caret.startContainer) && caret.startContainer.data === FILLER)
    setCaret(editor, caret.startContainer, 1)
  // Read only now, since the caret may just have been moved.
  const node = editor.selection.getNode()
  const isInTable = Boolean(closest(target, 'table') ?? node.closest('.tc-table__wrap'))
  const html = cleanPastedHtml(editor, clipboard.getData('text/html'))
  const text = clipboard.getData('text/plain')

  if (!isInTable && html && takesLook(html) && isCaretInFontDecoration(editor, node, text.trim()))
    pasteHtml(editor, html, true)
  else if (
    !isInTable &&
    isCaretInNoteBlock(editor) &&
    node.isContentEditable &&
    !node.closest('qnote-inline-unknown')
  ) {
    pasteIntoBlock(editor, text.trim())
  } else if (clipboard.types.includes('text/html')) pasteHtml(editor, html, false)
  else if (clipboard.types.includes('Files') && !isInTable) {
    // The files are copied into an array during the event, because the clipboard's data can't be
    // read after it.
    editor.execCommand('InsertQnoteDocFiles', true, { files: [...clipboard.files], from: '1' })
  } else pasteText(editor, text, isInTable)
}

/**
 * Text of which the limit leaves nothing returns early, so the selection isn't replaced by
 * nothing.
 */
function pasteIntoBlock(editor: Editor, text: string) {
  const fitting = limitPastedText(editor, text)
  if (!fitting) return
  editor.selection.setContent(textToHtml(fitting))
  editor.selection.collapse()
  report(editor, PasteKind.Plain)
}

function pasteHtml(editor: Editor, html: string, isInserIntoQnoteFont: boolean) {
  // The route was chosen by the clipboard's type, so when cleaning leaves no HTML, the plain text
  // isn't tried instead.
  if (!html) return
  // The listeners leave their results on the event: dom fills table cells, xml goes into the note.
  const { xml, dom } = fire(editor, 'HtmlToQnoteXml', { html, isInserIntoQnoteFont })
  const tables = new TablePasteHelper(editor)
  const cell = closest(editor.selection.getNode(), CELL)
  // Selected cells win over the cell at the caret. Both cases end here, without the report and the
  // settling of the caret below.
  if (tables.findSelectedTable()) return tables.fillData(dom!)
  if (cell) return tables.fillData(dom!, cell)

  // When the decoration's look is wanted, restyleForDecoration does this itself, as it has to
  // rebuild the markers around the new content.
  if (xml && !isInserIntoQnoteFont) leaveEmptyDecoration(editor)
  const content = xml && (isInserIntoQnoteFont ? restyleForDecoration : withoutParagraph)(editor, xml)
  fire(editor, 'QnoteContextChange', { action: 'Paste' })
  removeBookmarks(editor)
  // What is pasted into a format that it has itself doesn't get it twice.
  if (content && !pasteLines(editor, content, dom!.dataset))
    editor.insertContent(content, { qnoteinsert: true, paste: true, merge: true })
  report(editor, PasteKind.Rich)
  later(editor, 0, () => {
    settleCaret(editor)
    fire(editor, 'resizeDivider')
  })
}

/** Typing goes on behind a pasted table, and in the format of pasted text. */
function settleCaret(editor: Editor) {
  const { startContainer, startOffset, collapsed } = editor.selection.getRng()
  const table = closest(startContainer, '.plugin-table')
  if (table) return setCaretAfter(editor, table)
  if (!collapsed || !closest(startContainer, 'p')) return
  // Finds the node directly before the caret. With the caret at offset 0 of "cd" behind a span
  // "ab", that is the span, and the caret moves to the end of "ab". Further inside a text there is
  // nothing to settle.
  let span: Node | null | undefined = isText(startContainer)
    ? !startOffset
      ? startContainer.previousSibling
      : null
    : startContainer.childNodes[startOffset - 1]
  if (!matches(span, 'span:not([contenteditable])')) return
  // Goes down to the innermost span at the end, so that typing takes on all the nested formats.
  while (matches(span!.lastChild, 'span')) span = span!.lastChild
  if (isText(span!.lastChild)) setCaretAtEnd(editor, span!.lastChild)
}

/**
 * Reports before limiting, so a paste that comes to nothing is reported too.
 */
function pasteText(editor: Editor, pasted: string, isInTable: boolean) {
  report(editor, PasteKind.Plain)
  const text = limitPastedText(editor, pasted)
  const tables = new TablePasteHelper(editor)
  if (!text) return
  if (tables.findSelectedTable()) return tables.fillFirstCell(text)
  if (closest(editor.selection.getNode(), CELL)) return editor.selection.setContent(textToHtml(text))
  // In the table's wrapper but outside its cells there is no place for text.
  if (isInTable) return

  const address = text.trim()
  // Text with a blank inside is never a link. Otherwise the autolink plug-in answers with an href,
  // such as one with "mailto:" put before a mail address, or an empty one.
  const { href } = /\s/.test(address) ? { href: '' } : fire(editor, 'qnoteAutoLinkReg', { text: address })
  // encodeURI throws on half a surrogate pair, so toWellFormed replaces such halves first.
  const html = href
    ? `<a href="${escapeHtml(href)}">${escapeHtml(encodeURI(address.toWellFormed()))}</a>`
    : linesToHtml(text)
  editor.insertContent(html, { qnoteinsert: true })
}

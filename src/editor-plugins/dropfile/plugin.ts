/** Takes every drop on the note, and offers the commands that turn files into blocks. */
import type { Editor, EditorEvent } from 'hugerte'
import { isMac } from '@/base/browser'
import { withoutParagraph } from '../copypasteproxy/line-paste'
import { isCaretInNoteBlock, removeBookmarks } from '../shared/caret'
import { isCaretInFontDecoration } from '../shared/decoration-caret'
import { findAll, matches } from '../shared/dom'
import { fire, later, sendTask } from '../shared/events'
import { limitPastedText } from '../shared/limits'
import { HANDWRITING_TYPE } from '../shared/note-elements'
import { cleanPastedHtml } from '../shared/pasted-html'
import { linesToHtml, textToHtml } from '../shared/plain-text'
import { fileManager } from '../shared/resources'
import { sortSymbolsAtSelection } from '../shared/symbol-sort'
import { prepareDropInDecoration } from './decoration-drop'
import { FilesFrom, insertDoodle, insertFiles, type Doodle, type FileBatch } from './insert-files'
import { insertPhoneFiles } from './phone-files'

/** By then the engine has moved a dragged block to its new place. */
const MOVE_SETTLED_MS = 300

/**
 * Sent as the type in CONTENT_FROM, beside the source of the content.
 */
enum DropKind {
  Rich = '4',
  Plain = '5',
}

export default function dropfile(editor: Editor) {
  editor.addCommand('InsertQnoteDocFiles', (_ui, batch: FileBatch) => insertFiles(editor, batch))
  editor.addCommand('InsertQnoteTuyaFiles', (_ui, doodle: Doodle) => insertDoodle(editor, doodle))

  // Set when a drag starts in the note and read at the drop, whose own event doesn't tell which
  // element was dragged.
  let isSymbolDragged = false
  editor.on('dragstart', ({ target }) => {
    isSymbolDragged = matches(target, '[data-qnote-tag="qnote-symbol"]')
  })
  // The blank paper below the text isn't editable: a browser would open a file that is dropped there.
  editor.on('dragover', (event) => {
    const isBelowText = event.target === editor.getDoc().documentElement
    // Cancelling dragover marks the place as a drop target, so that the drop reaches the handler
    // below.
    if (isBelowText && event.dataTransfer?.types.includes('Files')) event.preventDefault()
  })
  editor.on('drop', (event) => {
    const isSymbol = isSymbolDragged
    // Cleared before the cases part, so that no later drop is taken for that of a symbol.
    isSymbolDragged = false
    // A handwritten note takes no drops at all, neither moves nor files.
    if (Number(editor.qnoteType) === HANDWRITING_TYPE) event.preventDefault()
    else if (editor.QnoteIsDragging || !event.dataTransfer) finishMove(editor, isSymbol)
    else dropFromOutside(editor, event, event.dataTransfer)
  })
}

function prepareCaret(editor: Editor, isSymbol: boolean) {
  prepareDropInDecoration(editor, isSymbol)
  // Sorting waits until the current drop has been handled, because the content changes only after
  // this call.
  later(editor, 0, () => sortSymbolsAtSelection(editor))
}

/** An element of the note was dragged. The engine moves it, so the drop's data isn't inserted as well. */
function finishMove(editor: Editor, isSymbol: boolean) {
  editor.QnoteIsDragging = false
  for (const line of findAll(editor.getDoc(), '.draggerline')) line.remove()
  editor.getBody().classList.remove('dragging')
  prepareCaret(editor, isSymbol)
  // An undo level added at once would hold the note before the block has arrived.
  later(editor, MOVE_SETTLED_MS, () => {
    editor.getContent()
    editor.undoManager.add()
  })
}

function dropFromOutside(editor: Editor, event: EditorEvent<DragEvent>, data: DataTransfer) {
  // Cancelled before any of the returns, or the browser would insert the data or open the file by
  // itself.
  event.preventDefault()
  const text = data.getData('text/plain')
  // This has to come before the general cases: the phone's files arrive as text, and their
  // addresses would end up in the note.
  if (isMac && !fileManager()?.IS_WEB && insertPhoneFiles(editor, text)) return
  // A drop into a block of the note is discarded.
  if (isCaretInNoteBlock(editor)) return
  prepareCaret(editor, false)
  // Files win over any text that comes with them. Text goes in as one undo step, though dropText
  // changes the note several times.
  if (data.files.length)
    editor.execCommand('InsertQnoteDocFiles', false, { files: [...data.files], from: FilesFrom.Drop })
  else editor.undoManager.transact(() => dropText(editor, text, data.getData('text/html')))
}

function dropText(editor: Editor, text: string, droppedHtml: string) {
  const report = (type: DropKind) => sendTask(editor, 'CONTENT_FROM', { from: FilesFrom.Drop, type }, true)
  // Inside a font decoration only the plain text is used, cut to what the limit allows, and
  // dropped HTML is ignored.
  if (isCaretInFontDecoration(editor, editor.selection.getNode(), text)) {
    const fitting = limitPastedText(editor, text)
    if (fitting) editor.selection.setContent(textToHtml(fitting))
    return report(DropKind.Plain)
  }
  // The plain text serves only when no HTML came with the drop.
  const html = cleanPastedHtml(editor, droppedHtml || linesToHtml(text))
  if (!html) return
  // The listeners of this event do the conversion and leave the result in its xml field.
  const { xml } = fire(editor, 'HtmlToQnoteXml', { html })
  fire(editor, 'QnoteContextChange', { action: 'Delete' })
  // Bookmarks left from preparing the caret must be gone before the new content goes in.
  removeBookmarks(editor)
  if (xml) editor.insertContent(withoutParagraph(editor, xml), { qnoteinsert: true })
  report(droppedHtml ? DropKind.Rich : DropKind.Plain)
}

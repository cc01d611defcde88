/** The host's questions about the note, and its small requests. */
import type { Editor } from 'hugerte'
import { colourToKey } from '../shared/colours'
import { titleBlock } from '../shared/dom'
import { fire, listen, onEachNote, type NoArguments } from '../shared/events'
import { countBlockWeight, countNoteWords } from '../shared/limits'
import { NoteHtmlExporter } from '../shared/note-html-exporter'
import { getInnerText } from '../shared/plain-text'

declare module '../shared/events' {
  interface NoteEvents {
    /**
     * The optional field of such an event is the answer, which the listener writes into the object
     * it was given.
     */
    getQnoteWordCount: { count?: number }
    getQnoteCharCount: { count?: number }
    GetCurrentFontSize: { el: HTMLElement; font?: number }
    getColorValueToType: { value: string; colorType?: string }
    GetQnotePureText: { dom: HTMLElement; getPureText?: () => Promise<string> }
    RemmberScrollLoc: NoArguments
    ScrollToTargetLoc: NoArguments
    ScreenCaptureInsert: NoArguments
  }
}

export function answerHost(editor: Editor) {
  listen(editor, 'getQnoteWordCount', (event) => (event.count = countNoteWords(editor)))
  listen(editor, 'getQnoteCharCount', (event) => (event.count = countBlockWeight(editor)))
  listen(editor, 'GetCurrentFontSize', (event) => (event.font = fontSizeAt(event.el)))
  listen(editor, 'getColorValueToType', (event) => (event.colorType = colourToKey(editor, event.value)))
  listen(editor, 'GetQnotePureText', (event) => {
    // Nothing is converted until the host calls the function, so the text is that of `dom` at the
    // time of the call.
    event.getPureText = async () => getInnerText(await new NoteHtmlExporter(editor).parse(event.dom))
  })
  listen(editor, 'ScreenCaptureInsert', () => {
    // Must come before the paste, which inserts at whatever selection it finds.
    fire(editor, 'BeforeInsertChangeRange')
    editor.execCommand('paste')
  })

  // Zero stands for nothing remembered. After 240 was stored, the first `ScrollToTargetLoc`
  // scrolls there and resets it, and a second one does nothing.
  let rememberedScroll = 0
  listen(editor, 'RemmberScrollLoc', () => (rememberedScroll = editor.getWin().scrollY))
  listen(editor, 'ScrollToTargetLoc', () => {
    if (rememberedScroll) editor.getWin().scrollTo({ top: rememberedScroll })
    rememberedScroll = 0
  })
  // The view stays where it is when the title block already carries the guid of the editor's note.
  // Without a title block it goes to the top.
  onEachNote(editor, () => {
    // For any other place than (0, 0) the browser would first lay the whole note out.
    if (titleBlock(editor)?.dataset.guid !== editor.qnoteGuid) editor.getWin().scrollTo(0, 0)
  })
}

/**
 * A paragraph answers with its own size. Any other element gives the largest of its own, the
 * nearest sized ancestor's and the first sized descendant's: 16, 14 and 24 make 24.
 */
function fontSizeAt(element: HTMLElement): number {
  // An absent element counts as 0 and so never wins. `parseInt` drops the unit and any fraction,
  // so "18.67px" becomes 18.
  const sizeOf = (each?: Element | null) => (each ? parseInt(getComputedStyle(each).fontSize) : 0)
  if (element.matches('p')) return sizeOf(element)
  const sized = '[style*="font-size"]'
  return Math.max(sizeOf(element), sizeOf(element.parentElement?.closest(sized)), sizeOf(element.querySelector(sized)))
}

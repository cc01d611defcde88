/** The text styles that can be dragged onto a paragraph and then adjusted with the selection handles. */
import type { Editor } from 'hugerte'
import { removeBookmarks } from './caret'
import { findAll } from './dom'

/** By the tool's own command, which toggles: the command that only applies it, and its code in analytics. */
export const STYLE_TOOLS: Partial<Record<string, { apply: string; handleCode: string }>> = {
  fontsize: { apply: 'fontsize', handleCode: '2' },
  bold: { apply: 'ApplyBold', handleCode: '3' },
  italic: { apply: 'ApplyItalic', handleCode: '4' },
  underline: { apply: 'ApplyUnderline', handleCode: '5' },
  strikethrough: { apply: 'ApplyStrikethrough', handleCode: '6' },
  AddQnoteColor: { apply: 'AddQnoteColor', handleCode: '7' },
  qnotehilitecolor: { apply: 'ApplyQnoteHilitecolor', handleCode: '1' },
}

/** The value of `InitQnoteBookMark`: a bookmark of the range, and either a style tool or a decoration type. */
export interface HandlesRequest {
  mark: { id: string }
  cmd?: string
  value?: string
  type?: string
}

export const bookmarkSelection = (editor: Editor) => editor.selection.getBookmark() as { id: string }

/** Takes the selection handles out of the document. */
export function clearTemporaryMarks(editor: Editor) {
  const body = editor.getBody()
  removeBookmarks(editor)
  for (const mark of findAll(body, '[data-mce-type="selection"], [data-mce-type="copy"]')) mark.remove()
  body.classList.remove('fontInitSelection', 'selectionActive')
}

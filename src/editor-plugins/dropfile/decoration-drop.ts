/** Makes the caret ready for a drop that lands in a font decoration or a highlight. */
import type { Editor } from 'hugerte'
import { placeCaretMarker, removeBookmarks, setCaretAtEnd, setCaretBefore } from '../shared/caret'
import { clearFormatAt } from '../shared/decoration-caret'
import { underlineTemplates } from '../shared/decoration-types'
import { FILLER, getAttr, matches } from '../shared/dom'

const BODY = 'qnote-underline'

export function prepareDropInDecoration(editor: Editor, isSymbol: boolean) {
  const node = editor.selection.getNode()
  const highlight = node.closest('qnote-mark')
  const body = highlight ? null : node.closest(BODY)
  if (isSymbol && (highlight || body)) return splitForSymbol(editor, body)
  const paragraph = body?.closest('p')
  if (paragraph?.innerText.length === editor.selection.getRng().startOffset) setCaretAtEnd(editor, paragraph)
}

/** A symbol takes no format, and a decoration goes on at both sides of it. */
function splitForSymbol(editor: Editor, body: Element | null) {
  const emptyBody = underlineTemplates[getAttr(body, 'outer')]?.(
    { color: getAttr(body, 'scolor') || getAttr(body, 'vcolor') },
    FILLER,
  )
  const marker = placeCaretMarker(editor)
  clearFormatAt(editor, marker)
  if (emptyBody && marker.isConnected) {
    if (!matches(marker.previousSibling, BODY)) marker.insertAdjacentHTML('beforebegin', emptyBody)
    if (!matches(marker.nextSibling, BODY)) marker.insertAdjacentHTML('afterend', emptyBody)
    setCaretBefore(editor, marker)
  }
  removeBookmarks(editor)
}

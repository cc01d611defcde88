/** Gives the sheet the margins that are stored with its note. */
import type { Editor } from 'hugerte'
import { getJsonParse } from '@/base/common/json'
import { fire } from '../shared/events'

/** Top, right, bottom and left, as in CSS. Markers and table bars need this room beside the note's own margins. */
const LEAST_PADDING_PX = [16, 16, 48, 16]
const USUAL_MARGINS = [0, 16, 0, 16]
/** More would leave no room for the text in a small window. */
const WIDEST_MARGIN_PX = 160

export function applyPageMargins(editor: Editor, pageMargins?: string | null) {
  const stored: unknown = getJsonParse(pageMargins ?? '')
  const margins = Array.isArray(stored) && stored.length === 4 && stored.every(Number.isFinite) ? stored : USUAL_MARGINS
  const sides = LEAST_PADDING_PX.map((least, at) => least + Math.min(Math.max(margins[at], 0), WIDEST_MARGIN_PX))
  editor.getBody().style.padding = sides.map((side) => `${side}px`).join(' ')
  fire(editor, 'QnotePagePaddingChange')
}

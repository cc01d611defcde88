/** HTML that is pasted into a font decoration or a highlight takes on its look. */
import type { Editor } from 'hugerte'
import { placeCaretMarker, selectNodes } from '../shared/caret'
import { clearFormatAt, isCaretInFontDecoration } from '../shared/decoration-caret'
import { END_MARKER, markerFor, START_MARKER } from '../shared/decoration-types'
import {
  closest,
  findAll,
  getAttr,
  isElement,
  MARKER,
  nextElementSibling,
  previousElementSibling,
  unwrap,
} from '../shared/dom'
import { parseInert } from '../shared/markup'
import { countWords } from '../shared/words'
import { wrapTextRuns } from '../qnotecolor/bodies'

/** Without `textColour` the text keeps its own; "own" is the decoration's colour. */
const LOOKS: Partial<Record<string, { height: string; vcolor?: string; textColour?: string }>> = {
  border: { height: '2' },
  slash: { height: '0', vcolor: 'slash', textColour: 'darkblue' },
  angle: { height: '7', vcolor: 'gray' },
  quote: { height: '7', vcolor: 'gray', textColour: 'own' },
}

/** The HTML to paste, with the caret made ready for it; undefined when this is no paste into a decoration. */
export function restyleForDecoration(editor: Editor, html: string, text: string): string | undefined {
  const pasted = parseInert(html)
  for (const unseen of findAll(pasted, 'meta, style')) unseen.remove()
  if (isSingleBlock(pasted) || !isCaretInFontDecoration(editor, editor.selection.getNode(), text)) return undefined

  if (!editor.selection.isCollapsed()) editor.selection.getRng().deleteContents()
  const marker = placeCaretMarker(editor)
  const body = closest(marker, 'qnote-underline')
  const highlight = closest(marker, 'qnote-mark:not([type])')
  const [start, end] = [previousElementSibling(body, START_MARKER), nextElementSibling(body, END_MARKER)]
  const replacesDecoration = start && end && !countWords(body!.textContent)
  if (replacesDecoration) {
    // Its markers go with it, and new ones come with the pasted text.
    start.before(marker)
    for (const part of [start, body!, end]) part.remove()
    selectNodes(editor, marker)
    editor.selection.collapse(true)
  } else clearFormatAt(editor, marker)

  const content = firstBlockOf(pasted)
  for (const old of findAll(content, MARKER)) old.remove()
  findAll(content, 'qnote-underline, qnote-mark').forEach(unwrap)
  if (body) decorate(editor, content, body)
  else if (highlight) {
    wrapTextRuns(content, () => editor.dom.create('strong'))
    wrapTextRuns(content, () => editor.dom.create('qnote-mark', { vcolor: getAttr(highlight, 'vcolor') }))
  }
  const bodies = findAll(content, 'qnote-underline')
  if (replacesDecoration && bodies.length) {
    bodies[0]!.before(markerFor(body!, '0'))
    bodies.at(-1)!.after(markerFor(body!, '1'))
  }
  // One paragraph joins the line at the caret, between the decoration's markers.
  return content.matches('ul, ol, dl, table') ? content.outerHTML : content.innerHTML
}

function isSingleBlock({ childNodes: [only, other] }: HTMLElement): boolean {
  return !other && isElement(only) && /^qnote-(?!underline|symbol)/.test(only.localName)
}

/** Of foreign HTML only the first block is pasted. A copy out of a note is one block: its wrapper. */
function firstBlockOf(pasted: HTMLElement): HTMLElement {
  const first = pasted.firstChild
  return isElement(first) && first.matches('p, div, h1, h2, h3, h4, h5, h6, ul, ol, dl, table') ? first : pasted
}

function decorate(editor: Editor, node: HTMLElement, body: Element) {
  const [outer, key] = [getAttr(body, 'outer'), getAttr(body, 'scolor')]
  const look = LOOKS[outer]
  if (!look) return
  wrapTextRuns(node, () => editor.dom.create('span', { style: 'font-size: 16px;' }))
  if (look.textColour)
    editor.execCommand('qnoteApplyTextcolor', true, { key: look.textColour === 'own' ? key : look.textColour, node })
  const vcolor = look.vcolor ?? getAttr(body, 'vcolor')
  editor.execCommand('qnoteApplyUnderlineByNode', true, { key, vcolor, height: look.height, outer, node })
}

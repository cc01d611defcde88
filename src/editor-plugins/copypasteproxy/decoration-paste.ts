/** A line or a block that is pasted into a font decoration or a highlight takes on its look. */
import type { Editor } from 'hugerte'
import { placeCaretMarker, setCaretBefore } from '../shared/caret'
import { clearFormatAt } from '../shared/decoration-caret'
import { END_MARKER, markerFor, START_MARKER } from '../shared/decoration-types'
import {
  closest,
  findAll,
  getAttr,
  isElement,
  isText,
  matches,
  nextElementSibling,
  previousElementSibling,
  unwrap,
} from '../shared/dom'
import { parseInert, parseNoteXml, writeNoteXml } from '../shared/markup'
import { BLOCK_ELEMENTS } from '../shared/note-elements'
import { countWords } from '../shared/words'
import { BLOCK_SELECTOR } from '../qnotebase/converter/tags'
import { wrapTextRuns } from '../qnotecolor/bodies'

const BODY = 'qnote-underline'
/** Without `textColour` the text keeps its own; "own" is the decoration's colour. */
const LOOKS: Partial<Record<string, { height: string; vcolor?: string; textColour?: string }>> = {
  border: { height: '2' },
  slash: { height: '0', vcolor: 'slash', textColour: 'darkblue' },
  angle: { height: '7', vcolor: 'gray' },
  quote: { height: '7', vcolor: 'gray', textColour: 'own' },
}

/** A block with a look of its own, edited or stored. */
const WHOLE_BLOCK = `table, img, div[data-qnote-tag], ${BLOCK_ELEMENTS.join()}`

/** Whether the HTML is one line or one list. Several blocks, and those of a note, are pasted as they are. */
export function takesLook(html: string): boolean {
  let content: Element = parseInert(html)
  for (const unseen of findAll(content, 'meta, style')) unseen.remove()
  for (;;) {
    const [only, other] = [...content.childNodes].filter(
      (node) => isElement(node) || (isText(node) && node.data.trim()),
    )
    if (other || !isElement(only)) return !content.querySelector(`${BLOCK_SELECTOR}, ${WHOLE_BLOCK}`)
    if (only.matches(WHOLE_BLOCK)) return false
    if (only.matches('ul, ol, dl')) return true
    content = only
  }
}

/** A decoration that has no text yet goes, with its markers. Returns whether the caret was in one. */
export function leaveEmptyDecoration(editor: Editor): boolean {
  const body = closest(editor.selection.getRng().startContainer, BODY)
  const [start, end] = [previousElementSibling(body, START_MARKER), nextElementSibling(body, END_MARKER)]
  if (!start || !end || countWords(body!.textContent)) return false
  setCaretBefore(editor, start)
  for (const part of [start, body!, end]) part.remove()
  return true
}

/** The converted content in the look of the decoration at the caret, which is made ready for it. */
export function restyleForDecoration(editor: Editor, xml: string): string {
  const content = parseNoteXml(xml)
  if (!editor.selection.isCollapsed()) editor.selection.getRng().deleteContents()
  const { startContainer } = editor.selection.getRng()
  const body = closest(startContainer, BODY)
  const highlight = closest(startContainer, 'qnote-mark:not([type])')
  const replacesDecoration = leaveEmptyDecoration(editor)
  if (!replacesDecoration) clearFormatAt(editor, placeCaretMarker(editor))

  findAll(content, 'qnote-underline, qnote-mark').forEach(unwrap)
  if (body) decorate(editor, content, body)
  else if (highlight) {
    wrapTextRuns(content, () => editor.dom.create('strong'))
    wrapTextRuns(content, () => editor.dom.create('qnote-mark', { vcolor: getAttr(highlight, 'vcolor') }))
  }
  const bodies = findAll(content, BODY)
  if (replacesDecoration && bodies.length) {
    bodies[0]!.before(markerFor(body!, '0'))
    bodies.at(-1)!.after(markerFor(body!, '1'))
  }
  // The first line joins the one at the caret, between the decoration's markers.
  if (matches(content.firstChild, 'p')) unwrap(content.firstElementChild!)
  return writeNoteXml(content)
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

/** Enter at the edge of a decoration's text leaves a body on both lines, so that the decoration goes on. */
import type { Editor } from 'hugerte'
import { setCaret } from '../shared/caret'
import { closest, FILLER, findAll } from '../shared/dom'
import { later } from '../shared/events'
import { after, before } from '../shared/points'
import { holdUndoLevel } from '../shared/undo-holds'
import { BODY, caretOf, enterAtStart, textAfter, textBefore, textsOf } from './bodies'
import { neighbour, normaliseCaret } from './caret-at-edges'

/** Stands in for text while the engine splits the line, which drops inline elements that hold none. */
const FENCE = 'hackfornbsp'

export function continueOnEnter(editor: Editor) {
  let isFenced = false

  function removeFences() {
    if (!isFenced) return
    isFenced = false
    const body = closest(editor.selection.getNode(), BODY)
    for (const fence of findAll(editor.getBody(), `.${FENCE}`)) fence.replaceWith(FILLER)
    if (body) enterAtStart(editor, body)
  }

  editor.on('keydown', (event) => {
    if (event.key !== 'Enter' || event.isDefaultPrevented() || event.isComposing || !editor.selection.isCollapsed())
      return
    normaliseCaret(editor)
    const caret = caretOf(editor)
    const body = closest(caret.node, BODY)
    if (!body) return
    const fencesStart = !textBefore(body, caret) && neighbour(before(body), false)
    const fencesEnd = !textAfter(body, caret) && neighbour(after(body), true)
    if (!fencesStart && !fencesEnd) return

    holdUndoLevel(editor, 'fontInsertFlag', 0)
    const texts = textsOf(body)
    const createFence = () => editor.dom.create('span', { class: FENCE }, '&nbsp;')
    const [opening, closing] = [createFence(), createFence()]
    if (fencesStart) texts[0]!.before(opening)
    if (fencesEnd) texts.at(-1)!.after(closing)
    if (fencesEnd) setCaret(editor, closing.firstChild!, 0)
    else setCaret(editor, texts[0]!, 0)
    isFenced = true
    // In case another plug-in refuses the new line.
    later(editor, 0, removeFences)
  })
  editor.on('NewBlock', removeFences)
}

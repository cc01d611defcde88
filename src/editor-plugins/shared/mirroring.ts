/** Markers and symbols in right-to-left text get an attribute, by which their style turns them to face their text. */
import type { Editor } from 'hugerte'
import { closest, findAll } from './dom'
import { after, before, endOf, rangeBetween } from './points'
import { firstLetter, isInRightToLeftLine, RIGHT_TO_LEFT_LETTER } from './text-direction'
import { oncePerFrame } from './throttle'

const MIRRORED = 'data-mirrored'

export function mirrorInRightToLeftText(editor: Editor, selector: string) {
  editor.on('PreInit', () => editor.serializer.addTempAttr(MIRRORED))
  const updateNote = oncePerFrame(editor, () => update(editor.getBody(), selector))
  editor.on('SetContent change qnoteDrawMak', updateNote)
  editor.on('input', () => update(closest(editor.selection.getNode(), 'p, li'), selector))
}

function update(root: HTMLElement | null, selector: string) {
  // Searching a long note's text costs far more than finding that it has nothing to turn.
  if (!root?.querySelector(selector)) return
  const hasSuchText = RIGHT_TO_LEFT_LETTER.test(root.textContent)
  for (const element of findAll(root, hasSuchText ? selector : `[${MIRRORED}]`)) {
    if (runsRightToLeft(element)) element.setAttribute(MIRRORED, '1')
    else element.removeAttribute(MIRRORED)
  }
}

/** As the browser decides it: between two letters of one direction it takes theirs, and otherwise that of its line. */
function runsRightToLeft(element: HTMLElement): boolean {
  const line = closest(element, 'p, li')
  if (!line) return false
  const ofLine = isInRightToLeftLine(line)
  const letters = [
    rangeBetween({ node: line, offset: 0 }, before(element)).toString().match(/\p{L}/gu)?.at(-1),
    firstLetter(rangeBetween(after(element), endOf(line)).toString()),
  ]
  const [previous, next] = letters.map((letter) => (letter ? RIGHT_TO_LEFT_LETTER.test(letter) : ofLine))
  return previous === next ? previous! : ofLine
}

/** A right click on a decoration or a highlight opens the popover that gives it, or all of them, another colour. */
import type { Editor } from 'hugerte'
import { readApplyToAll, writeApplyToAll } from '../shared/apply-to-all'
import { END_MARKER, START_MARKER, underlineTemplates } from '../shared/decoration-types'
import { closest, findAll, findInNote, getAttr, MARKER } from '../shared/dom'
import { fire } from '../shared/events'
import { openPopover, PopoverType, setBubbleHidden } from '../shared/popovers'
import { BODY } from './bodies'

const MARK = 'qnote-mark'
const TASK_ID = 3

export function addRecolouring(editor: Editor) {
  editor.on('mousedown', () => setBubbleHidden(editor, false))
  editor.on(
    'contextmenu',
    (event) => {
      // Set even if nothing here can be recoloured. The next mousedown shows the bubble again.
      setBubbleHidden(editor, true)
      const clicked = clickedPart(editor, event.target as Node)
      if (!clicked) return
      event.preventDefault()
      event.stopImmediatePropagation()
      fire(editor, 'HideContextMenu')
      openFontPopover(editor, clicked, event.clientX)
    },
    // The engine's menu doesn't ask whether the event is cancelled.
    true,
  )
}

/**
 * A marker under the pointer wins, then a body that holds the whole selection, then a highlight. A
 * marker of unknown type gives null, so the ordinary context menu opens.
 */
function clickedPart(editor: Editor, target: Node): HTMLElement | null {
  const marker = closest(target, MARKER)
  if (marker) return marker.matches('.notype') ? null : marker
  const { startContainer, endContainer } = editor.selection.getRng()
  const body = closest(startContainer, BODY)
  if (body?.contains(endContainer) && Object.hasOwn(underlineTemplates, getAttr(body, 'outer'))) return body
  // Both ends of the selection must be in highlights, though not in the same one. The highlight
  // under the pointer is preferred to the one where the selection starts.
  return (
    closest(endContainer, MARK) &&
    closest(startContainer, MARK) &&
    (closest(target, MARK) ?? closest(startContainer, MARK))
  )
}

function openFontPopover(editor: Editor, part: HTMLElement, clientX: number) {
  const color = getAttr(part, part.matches(MARK) ? 'vcolor' : 'scolor')
  const params = {
    taskId: TASK_ID,
    color,
    apply: readApplyToAll(editor, 'font').apply,
    applytext: '应用到全部文字样式',
  }
  openPopover(
    editor,
    { event: { target: part, clientX }, type: PopoverType.Font, from: 'font', params },
    (choice) => {
      // For "applyAll" the value is the state of the switch and the colour comes separately. For
      // "color" the value is the colour itself.
      if (choice.changeType === 'applyAll') applyFontColorToAll(editor, choice.value, choice.color)
      else if (choice.changeType !== 'color') return
      else if (choice.isApplyAll) applyFontColorToAll(editor, true, choice.value)
      else if (part.matches(MARK)) part.setAttribute('vcolor', choice.value)
      else recolorDecoration(editor, part, choice.value)
      // Setting an attribute raises none of the events on which the overlay redraws, so it has to
      // be told.
      fire(editor, 'qnoteDrawMak')
    },
    () => setBubbleHidden(editor, false),
  )
  setBubbleHidden(editor, true)
}

/**
 * Only highlights and "border" bodies show the chosen colour in vcolor. Other bodies have a fixed
 * line colour there, such as gray for "quote", and just record the choice in scolor.
 */
function recolour(part: HTMLElement, color: string) {
  if (part.matches(MARKER)) part.dataset.popoverColor = color
  if (part.matches(BODY)) part.setAttribute('scolor', color)
  if (part.matches(`${MARK}, ${BODY}[outer="border"]`)) part.setAttribute('vcolor', color)
}

/**
 * With apply off, the note stays as it is and only the setting is stored.
 */
function applyFontColorToAll(editor: Editor, apply: boolean, color: string) {
  // A highlight may have no colour of its own to hand on.
  const chosen = color || 'yellow'
  if (apply) for (const part of findInNote(editor, `${MARKER}, ${BODY}, ${MARK}`)) recolour(part, chosen)
  writeApplyToAll(editor, 'font', { apply, color: chosen })
}

/** From start marker to end marker. Where one is missing, it stops short of the neighbouring decoration. */
function recolorDecoration(editor: Editor, clicked: HTMLElement, color: string) {
  const parts = findInNote(editor, `${MARKER}, ${BODY}`)
  // Tells whether a decoration begins at this index, or the one before it has ended. The ends of
  // the list count too, so both loops below stop there at the latest.
  const isBorder = (index: number) =>
    !parts[index] || !parts[index - 1] || parts[index].matches(START_MARKER) || parts[index - 1]!.matches(END_MARKER)
  let first = parts.indexOf(clicked)
  // The end is exclusive. With start marker, two bodies and end marker at 0 to 3, a click on the
  // second body gives first 2 and end 3; the loops move them to 0 and 4, and all four parts are
  // recoloured.
  let end = first + 1
  while (!isBorder(first)) first--
  while (!isBorder(end)) end++
  for (const part of parts.slice(first, end)) {
    recolour(part, color)
    // The text of a quote takes the decoration's colour through spans inside the body, so these
    // must change with it.
    if (part.matches('[outer="quote"]'))
      for (const span of findAll(part, 'span[vcolor]')) span.setAttribute('vcolor', color)
  }
}

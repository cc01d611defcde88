/** An editor in which each paragraph is one to-do line, which may end in a reminder. The host makes the reminders. */
import type { Editor } from 'hugerte'
import { setCaret, setCaretAtEnd } from '../shared/caret'
import { closest, FILLER, findAll, isText, nextElementSibling, previousElementSibling } from '../shared/dom'
import { delegateEvent, fire, type NoArguments } from '../shared/events'
import { isDeleteKey } from '../shared/keys'

declare module '../shared/events' {
  interface NoteEvents {
    timeRemindDelete: NoArguments
  }
}

const REMINDER = '.remind-time-container'
const NO_PLACE_FOR_CARET = `${REMINDER}, .remind-time, .str-length-error`

const lineAtCaret = (editor: Editor) => closest(editor.selection.getNode(), 'p')

/** In a line without text the reminder is the first child, and its label is not the line's text. */
const textOf = (line: HTMLElement) => (closest(line.firstChild, REMINDER) ? '' : (line.firstChild?.textContent ?? ''))

/**
 * Offset 1 is behind the line's first child, so in a line with text and a reminder the caret lands
 * between the two. An empty line gets offset 0, and null is ignored.
 */
function enterLine(editor: Editor, line: HTMLElement | null) {
  if (line) setCaret(editor, line, Math.min(1, line.childNodes.length))
}

export default function remind(editor: Editor) {
  // A paragraph with no child at all has no height and no place for the caret. The editor leaves
  // the bogus br out of the content it saves.
  editor.on('init', () => {
    for (const line of findAll(editor.getBody(), 'p:empty'))
      line.innerHTML = '<br data-mce-bogus="1" data-prevent-copy="true">'
  })
  // If handleKey throws, preventDefault is not reached and the key keeps its usual effect.
  editor.on('keydown', (event) => {
    try {
      if (handleKey(editor, event.key)) event.preventDefault()
    } catch (error) {
      console.error('===error', error)
    }
  })
  editor.on('keyup', ({ key }) => afterKey(editor, key))
  editor.on('NodeChange', () => keepCaretAtText(editor))
  editor.on('dragstart', (event) => event.preventDefault())
  handlePointer(editor)
}

/** Returns whether the key has done its work. */
function handleKey(editor: Editor, key: string): boolean {
  const line = lineAtCaret(editor)
  // Looked up before the line may be removed, because a detached line has no neighbours.
  const [previous, next] = [previousElementSibling(line, 'p'), nextElementSibling(line, 'p')]
  if (key === 'ArrowUp' || key === 'ArrowDown') enterLine(editor, key === 'ArrowUp' ? previous : next)
  // Arrows and Enter are used up even when there is no line to go to, so Enter adds no paragraph.
  if (!isDeleteKey({ key })) return ['ArrowUp', 'ArrowDown', 'Enter'].includes(key)
  // While there is text, even a single space, the browser does the deleting.
  if (!line || textOf(line)) return false
  // The only line left stays, and the key is still used up, so that the browser can't delete the
  // paragraph itself.
  if (previous || next) {
    line.remove()
    enterLine(editor, previous ?? next)
  }
  return true
}

/**
 * Runs on keyup, when the browser has already changed the text. It mirrors the text into
 * data-text-value, and if a delete key has just emptied a line that has data-time, it takes the
 * reminder away as well.
 */
function afterKey(editor: Editor, key: string) {
  const line = lineAtCaret(editor)
  if (!line) return
  const text = textOf(line)
  if (text && text !== FILLER) line.dataset.textValue = text
  else delete line.dataset.textValue
  if (!isDeleteKey({ key }) || text.trim() || !line.hasAttribute('data-time')) return
  removeReminder(line)
  editor.execCommand('showRemindIcon')
}

function removeReminder(line: HTMLElement) {
  line.querySelector(REMINDER)?.remove()
  for (const name of ['data-time', 'data-notice-type', 'class']) line.removeAttribute(name)
}

/**
 * Moves the caret out of a place next to the reminder, its label or the length error, to the end
 * of the line's text. A caret already in real text stays, and so does one in a line that doesn't
 * start with a text node.
 */
function keepCaretAtText(editor: Editor) {
  const { endContainer: end } = editor.selection.getRng()
  if (isText(end) && end.data !== FILLER) return
  const isBeside = previousElementSibling(end, NO_PLACE_FOR_CARET) ?? nextElementSibling(end, NO_PLACE_FOR_CARET)
  const text = closest(end, 'p')?.firstChild
  if (isBeside && isText(text)) setCaretAtEnd(editor, text)
}

/**
 * Hovering replaces and then removes the whole class attribute of the line, so no other class on
 * it would last.
 */
function handlePointer(editor: Editor) {
  delegateEvent(editor, REMINDER, 'mouseover', (reminder) =>
    closest(reminder, 'p')?.setAttribute('class', 'time-hover'),
  )
  delegateEvent(editor, REMINDER, 'mouseout', (reminder) => closest(reminder, 'p')?.removeAttribute('class'))
  delegateEvent(editor, '.remind-time', 'click', (_label, event) => {
    event.stopPropagation()
    editor.execCommand('ShowRemindPopover', true, event)
  })
  delegateEvent(editor, '.time-remove-icon', 'click', (icon, event) => {
    const line = closest(icon, 'p')!
    event.stopPropagation()
    // While the icon is still in its line: the host finds the line through the event.
    editor.execCommand('showRemindIcon', true, event)
    removeReminder(line)
    enterLine(editor, line)
    // Sent last, when the line has already lost its reminder and data-time and has the caret.
    fire(editor, 'timeRemindDelete')
  })
}

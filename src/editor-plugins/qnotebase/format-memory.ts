/** Lets a format that was chosen for the caret survive a click at the same place. */
import type { Editor } from 'hugerte'
import { closest } from '../shared/dom'
import { later, listen, onEachNote } from '../shared/events'
import type { Rect } from '../shared/selection-rects'

type FormatVariables = Record<string, string>

declare module '../shared/events' {
  interface NoteEvents {
    applyFormat: { name: string; vars?: FormatVariables }
    QnoteRemoveFormat: { name: string }
    ToolPopoverShow: { name: string }
  }
}

/**
 * `vars` is "remove" for a format that was switched off, and undefined for one applied without
 * values. An entry without a `rect` matches no place.
 */
interface Remembered {
  rect: Rect | undefined
  vars: FormatVariables | 'remove' | undefined
}

const TOGGLED = ['bold', 'underline', 'strikethrough', 'italic']
const REMEMBERED = [...TOGGLED, 'fontsize', 'qnoteforecolor', 'qnotemark']
/** The formats that a click inside their own element has no need to bring back. */
const OWN_ELEMENTS: Partial<Record<string, string>> = { qnotemark: 'qnote-mark', bold: 'strong' }
const REAPPLY_DELAY_MS = 100

/**
 * The limits are exclusive: tops of 100.4 and 101.3 are the same place, but left sides of 50 and
 * 52 are not.
 */
function isSamePlace(before: Remembered['rect'], now: Rect): boolean {
  const isWithin = (limit: number, ...sides: ('top' | 'bottom' | 'height' | 'left' | 'right')[]) =>
    sides.every((side) => before && Math.abs(before[side] - now[side]) < limit)
  return isWithin(1, 'top', 'bottom', 'height') && isWithin(2, 'left', 'right')
}

/**
 * Applying or removing a format stores it with the selection's rectangle. Each `mouseup` compares
 * that with the present one and brings the format back, removes it again or forgets it.
 */
export function rememberFormats(editor: Editor) {
  const formatMemory = new Map<string, Remembered>()
  // A mark is compared with the place where its popover was opened, not with the selection at the
  // time it is applied.
  let fontPopoverRect: Remembered['rect']
  const selectionRect = () => editor.selection.getBoundingClientRect()

  listen(editor, 'ToolPopoverShow', ({ name }) => {
    if (name === 'Font') fontPopoverRect = selectionRect()
  })
  listen(editor, 'applyFormat', ({ name, vars }) => {
    if (!REMEMBERED.includes(name)) return
    const rect = name === 'qnotemark' ? fontPopoverRect : selectionRect()
    formatMemory.set(name, { rect, vars })
    // Bold is entered along with a mark, at the mark's place, but keeps the `vars` it had,
    // including "remove".
    if (name === 'qnotemark') formatMemory.set('bold', { rect, vars: formatMemory.get('bold')?.vars })
  })
  listen(editor, 'QnoteRemoveFormat', ({ name }) => {
    if (TOGGLED.includes(name)) formatMemory.set(name, { rect: selectionRect(), vars: 'remove' })
  })
  // A rectangle means nothing in another note.
  onEachNote(editor, () => formatMemory.clear())

  editor.on('mouseup', () => {
    const start = editor.selection.getStart()
    for (const [name, { rect, vars }] of formatMemory) {
      if (!isSamePlace(rect, selectionRect())) {
        // Inside the engine's caret holder the entry is kept although the place differs. Deleting
        // while iterating is fine for a Map.
        if (!closest(start, '#_mce_caret')) formatMemory.delete(name)
      } else if (vars === 'remove') {
        // With a real selection nothing is removed, or a click would strip the format from the
        // selected text.
        if (editor.selection.isCollapsed()) editor.formatter.remove(name)
      } else {
        // Decided at the click, although it takes effect only after the delay.
        const isInOwnElement = OWN_ELEMENTS[name] && closest(start, OWN_ELEMENTS[name])
        later(editor, REAPPLY_DELAY_MS, () =>
          isInOwnElement ? formatMemory.delete(name) : editor.formatter.apply(name, vars),
        )
      }
    }
  })
}

/** Layouts: decorated blocks of several texts, such as a framed title over a box, or cards in two columns. */
import type { Editor } from 'hugerte'
import { readApplyToAll } from '../shared/apply-to-all'
import { setCaret } from '../shared/caret'
import { defaultColourKey } from '../shared/colours'
import { insertBlockHtml } from '../shared/decoration-caret'
import { formatDateTime } from '../shared/display-texts'
import { later, showMessage } from '../shared/events'
import { newResourceGuid } from '../shared/ids'
import { checkBlockWeightLimit, WORD_LIMIT_TEXT, wordsLeft } from '../shared/limits'
import { addCommandMenu } from '../shared/menu-button'
import { holdUndoLevel, refuseUndoLevelsWhile } from '../shared/undo-holds'
import { countWords } from '../shared/words'
import { convertLayouts } from './conversion'
import { layoutEditing } from './editing'
import { layoutTemplate, LayoutType, type LayoutRecord } from './markup'

/**
 * Serves twice: as the items of the menu, and as the list of types that insertLayout accepts.
 */
export const LAYOUT_LABELS = {
  [LayoutType.IMAGE]: '图片布局',
  [LayoutType.BORDER]: '边框布局',
  [LayoutType.QUOTE]: '括号布局',
  [LayoutType.WATERFALL]: '瀑布流布局',
  [LayoutType.SYMBOL]: '符号布局',
}
/**
 * Shorter than the animation's time, so the caret is back while the undo level is still being
 * held.
 */
const SHOW_CARET_MS = 300
const UNDO_LEVEL_MS = 400

export default function layout(editor: Editor) {
  editor.on('PreInit', () => editor.formatter.register('layout', { selector: 'div', classes: ['plugin-layout'] }))
  convertLayouts(editor)
  layoutEditing(editor)
  refuseUndoLevelsWhile(editor, ['layoutInsertFlag'], '>>> BeforeAddUndo layout prevent')
  editor.addCommand('InsertLayout', (_ui, type?: string) => insertLayout(editor, type || LayoutType.IMAGE))
  addCommandMenu(editor, 'layout', { text: '布局', command: 'InsertLayout', items: LAYOUT_LABELS })
}

/** What a new layout of the type begins with. */
function initialParts(type: string, today = new Date()): Partial<LayoutRecord> {
  if (type === LayoutType.IMAGE) return { croppers: [{}] }
  if (type === LayoutType.WATERFALL) return { count: 5 }
  if (type === LayoutType.SYMBOL) return { count: 2, date: formatDateTime(today, 'MMdd') }
  // Gives a text such as "Mar, 2025". The copy in initDate stays as it was inserted: markTexts
  // compares the shown date with it, and takes the year from its last four characters.
  const date = `${today.toLocaleString('en-US', { month: 'short' })}, ${today.getFullYear()}`
  return type === LayoutType.QUOTE ? { date, initDate: date } : {}
}

function insertLayout(editor: Editor, type: string) {
  // Own keys only, so a name that each object inherits, such as "toString", is refused too.
  if (!Object.hasOwn(LAYOUT_LABELS, type)) return
  const forAll = readApplyToAll(editor, 'layout')
  // A colour that was chosen for all layouts wins; without one the default of this type is taken.
  const color = (forAll.apply && forAll.color) || defaultColourKey(editor, 'layout', type)
  const record = { type, color, uuid: newResourceGuid(), ...initialParts(type) }
  // The date is text that counts towards the word limit. Both limits are checked before anything
  // in the note or on the body changes, so a refusal leaves no trace.
  if (countWords(record.date) > wordsLeft(editor)) return showMessage(editor, 'warning', WORD_LIMIT_TEXT)
  if (checkBlockWeightLimit(editor, { name: 'qnote-layout' })) return

  const body = editor.getBody()
  holdUndoLevel(editor, 'layoutInsertFlag', UNDO_LEVEL_MS)
  body.classList.add('layoutani', 'hideCaret')
  later(editor, UNDO_LEVEL_MS, () => body.classList.remove('layoutani'))
  // Set up before the insertion, but timers can't run until the current code has returned, so the
  // block is looked up after insertBlockHtml is done. The uuid finds this very layout among
  // others. If it is gone by then, or has no part marked for focus, the caret stays where it is.
  later(editor, SHOW_CARET_MS, () => {
    body.classList.remove('hideCaret')
    const first = body.querySelector<HTMLElement>(`[data-layout-uid="${record.uuid}"] [data-qnote-autofocus]`)
    first?.focus()
    if (first) setCaret(editor, first)
  })
  insertBlockHtml(editor, layoutTemplate(editor, record))
}

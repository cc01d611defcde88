/** Keeps half-done changes and mere drawings out of the undo history, so that each action is one step. */
import type { Editor } from 'hugerte'
import { findAll } from './dom'
import { later } from './events'
import { parseInert } from './markup'

declare module 'hugerte' {
  interface Editor {
    layoutInsertFlag?: boolean
    insertDividerFlag?: boolean
    /** From the start of a tool's drag until its result is settled. */
    toolDragFlag?: boolean
  }
}

type UndoFlag = 'fontInsertFlag' | 'baseIgnoreUndoFlag' | 'layoutInsertFlag' | 'insertDividerFlag' | 'toolDragFlag'

export function refuseUndoLevelsWhile(editor: Editor, flags: UndoFlag[], logLine?: string) {
  editor.on('BeforeAddUndo', (event) => {
    if (!flags.some((flag) => editor[flag])) return
    event.preventDefault()
    if (logLine) console.log(logLine)
  })
}

/** What was typed so far becomes a step of its own. */
export const closeUndoStep = (editor: Editor) => void editor.undoManager.transact(() => undefined)

const holds = new WeakMap<Editor, Map<UndoFlag, number | undefined>>()

function holdsOf(editor: Editor) {
  if (!holds.has(editor)) {
    holds.set(editor, new Map())
    // Undo must find the held change as a step, and a new note must get its first level.
    editor.on('BeforeExecCommand', ({ command }) => void (/^(undo|redo)$/i.test(command) && releaseAll(editor)))
    editor.on('QnoteChange', () => releaseAll(editor))
  }
  return holds.get(editor)!
}

export const isUndoLevelHeld = (editor: Editor) => Boolean(holds.get(editor)?.size)

/** Sets the flag. After `ms` it is cleared and one level is added; without `ms` it stays until the next call. */
export function holdUndoLevel(editor: Editor, flag: UndoFlag, ms?: number) {
  const timers = holdsOf(editor)
  closeUndoStep(editor)
  editor[flag] = true
  clearTimeout(timers.get(flag))
  timers.set(flag, ms === undefined ? undefined : later(editor, ms, () => release(editor, flag)))
}

function drop(editor: Editor, flag: UndoFlag) {
  clearTimeout(holdsOf(editor).get(flag))
  holdsOf(editor).delete(flag)
  editor[flag] = false
}

function release(editor: Editor, flag: UndoFlag) {
  drop(editor, flag)
  editor.undoManager.add()
}

const releaseAll = (editor: Editor) => [...holdsOf(editor).keys()].forEach((flag) => release(editor, flag))

/** A change that makes room for typing is one step with all that is then typed, however long an input method takes. */
export function makeRoomForTyping(editor: Editor, change: () => void) {
  releaseAll(editor)
  closeUndoStep(editor)
  editor.undoManager.ignore(change)
  for (const flag of [...holdsOf(editor).keys()]) drop(editor, flag)
  editor.undoManager.typing = true
  // The engine tells only of what it has begun itself, and the Undo button would stay grey.
  editor.once('input', () => editor.dispatch('TypingUndo'))
}

interface Drawing {
  /** Occurs in the markup of every such element: notes without it aren't parsed. */
  hint: string
  selector: string
  /** All that the note stores of the element. */
  essence: (element: HTMLElement) => string
}

const drawings = new WeakMap<Editor, Drawing[]>()

/** The engine compares markup, and would take a block that was only drawn anew, or a handle that went, for an edit. */
export function ignoreDrawingInUndo(editor: Editor, drawing: Drawing) {
  if (drawings.has(editor)) return void drawings.get(editor)!.push(drawing)
  drawings.set(editor, [drawing])
  editor.on('BeforeAddUndo', (event) => {
    const [now, before] = [event.level.content, event.lastLevel?.content]
    if (!before || now === before || event.isDefaultPrevented()) return
    const present = drawings.get(editor)!.filter(({ hint }) => now.includes(hint) || before.includes(hint))
    if (present.length && withoutDrawings(now, present) === withoutDrawings(before, present)) event.preventDefault()
  })
}

function withoutDrawings(html: string, present: Drawing[]): string {
  const root = parseInert(html)
  for (const padding of findAll(root, 'br[data-mce-bogus]')) padding.remove()
  for (const { selector, essence } of present) {
    for (const element of findAll(root, selector)) element.replaceWith(essence(element))
  }
  return root.innerHTML
}

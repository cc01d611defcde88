/** Keeps the user's place in a note while a newer version of it is loaded. */
import type { Editor } from 'hugerte'
import { commonBlocks } from '@/notes/text/common-blocks'
import { FILLER } from '../shared/dom'
import { fire } from '../shared/events'

/** The engine's kind of bookmark that leaves no mark in the content. */
export const BOOKMARK_BY_PATH = 2

/** The path ends with the block's index, which changes when blocks are added or removed above it. */
export function movedPath(path: number[], places: Map<number, number>): number[] {
  const block = path.at(-1)!
  return [...path.slice(0, -1), places.get(block) ?? block]
}

export function keepPlace(editor: Editor, reload: () => void) {
  const blockTexts = () => [...editor.getBody().childNodes].map((block) => block.textContent!.replaceAll(FILLER, ''))
  const caret = editor.hasFocus() && editor.selection.getBookmark(BOOKMARK_BY_PATH, true)
  const before = blockTexts()
  fire(editor, 'RemmberScrollLoc')
  reload()
  if (caret && 'start' in caret && Array.isArray(caret.start)) {
    // Only the start: other text may stand in the selection now, which the next key must not replace.
    editor.selection.moveToBookmark({ start: movedPath(caret.start, new Map(commonBlocks(before, blockTexts()))) })
  }
  fire(editor, 'ScrollToTargetLoc')
}

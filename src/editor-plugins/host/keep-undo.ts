/** What the user has typed can still be undone after a newer version of the note was loaded, and that version stays. */
import type { Editor } from 'hugerte'
import { commonBlocks } from '@/notes/text/common-blocks'
import { changesOf, mergeChanges } from '@/notes/text/merge-edit'
import { parseInert } from '../shared/markup'
import { peekAtLevels, type Level } from '../shared/quiet-change'
import { closeUndoStep } from '../shared/undo-holds'
import { BOOKMARK_BY_PATH, movedPath } from './keep-place'

/** Steps further back can't be undone any more: in a long note each takes some milliseconds here. */
const MOST_STEPS = 50

/** All that differs in a block that loading has only drawn anew. */
const DRAWING = / (?:id|src|data-plugin-id|data-mce-bogus)="[^"]*"| prehidden/g

const blocksOf = ({ content }: Level) => [...parseInert(content).children].map(({ outerHTML }) => outerHTML)
const withoutDrawing = (blocks: string[]) => blocks.map((block) => block.replace(DRAWING, ''))

/** `load` leaves the undo levels alone, and puts the caret back. */
export function keepUndo(editor: Editor, load: () => void) {
  closeUndoStep(editor)
  const { lastLevel: current, level: before } = peekAtLevels(editor) ?? {}
  load()
  const after = peekAtLevels(editor)?.level
  if (!current || !before || !after) return editor.undoManager.reset()
  const applyTo = changeOf(blocksOf(before), blocksOf(after))
  const { data } = editor.undoManager
  const at = data.indexOf(current)
  // A step that can't be taken back leaves the caret here.
  const caret = editor.selection.getBookmark(BOOKMARK_BY_PATH, true)
  Object.assign(current, { content: after.content, bookmark: caret, beforeBookmark: caret })
  for (const levels of [data.slice(0, at).toReversed(), data.slice(at + 1)]) {
    let nearer = current
    // A step in a block that was changed elsewhere too can't be taken back any more, and neither can those beyond it.
    for (const [steps, level] of levels.entries()) {
      nearer = Object.assign(level, (steps < MOST_STEPS && applyTo(level)) || placeAndContent(nearer))
    }
  }
}

const placeAndContent = ({ content, bookmark, beforeBookmark }: Level) => ({ content, bookmark, beforeBookmark })

/** Makes the change in an undo level, unless a block is concerned that differs there. */
function changeOf(before: string[], fresh: string[]) {
  const pairs = commonBlocks(withoutDrawing(before), withoutDrawing(fresh))
  const drawings = new Map(pairs.map(([at, freshAt]) => [before[at]!, fresh[freshAt]!]))
  const drawAnew = (block: string) => drawings.get(block) ?? block
  const old = before.map(drawAnew)
  const change = changesOf(old, fresh)
  return (level: Level) => {
    const blocks = blocksOf(level).map(drawAnew)
    const step = changesOf(old, blocks)
    if (old.some((_, at) => !change.kept.has(at) && !step.kept.has(at))) return undefined
    const merged = mergeChanges(old, change, step)
    const places = new Map(commonBlocks(blocks, merged))
    const follow = (part: unknown) => (Array.isArray(part) ? movedPath(part, places) : part)
    const moved = (bookmark: object | null) =>
      bookmark && Object.fromEntries(Object.entries(bookmark).map(([name, part]) => [name, follow(part)]))
    const { bookmark, beforeBookmark } = level
    return { content: merged.join(''), bookmark: moved(bookmark), beforeBookmark: moved(beforeBookmark) }
  }
}

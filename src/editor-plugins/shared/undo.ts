/** Undo levels for changes that come in several steps. */
import type { Editor } from 'hugerte'
import { closest, FILLER, indexOfNode, isText, matches, TRANSIENT } from './dom'
import { isDeleteKey } from './keys'
import type { Point } from './points'
import { closeUndoStep, isUndoLevelHeld } from './undo-holds'

/**
 * Undo puts the caret where the undone change began. The engine also remembers that place when Ctrl is pressed in the midst
 * of typing, and doesn't when typing goes on after a step was added.
 */
export function keepPlaceOfTyping(editor: Editor) {
  const { undoManager } = editor
  const { beforeChange, ignore } = undoManager
  let place: Place | undefined
  let isWithinChange = false

  function savePlace() {
    beforeChange()
    if (!isWithinChange) place = placeInLevel(editor)
  }
  undoManager.beforeChange = () => {
    // The newest level lacks a half-done change and a format that waits for text. The place was saved before these.
    const isInUnusedFormat = closest(editor.selection.getRng().startContainer, '#_mce_caret')?.textContent === FILLER
    if (!undoManager.typing && !isUndoLevelHeld(editor) && !isInUnusedFormat) savePlace()
  }
  // Steps of a larger change leave the place where that began.
  undoManager.ignore = (change) => {
    const isNested = isWithinChange
    isWithinChange = true
    try {
      ignore(change)
    } finally {
      isWithinChange = isNested
    }
  }
  editor.on('AddUndo', ({ level, lastLevel }) => {
    if (lastLevel && place) lastLevel.beforeBookmark = place
    savePlace()
    if (place) level.bookmark = place
  })
  // The engine's redo would put the undone text in the place of what was typed since.
  editor.on('BeforeExecCommand', ({ command }) => {
    if (undoManager.typing && /^redo$/i.test(command)) closeUndoStep(editor)
  })
  // Otherwise a word that is typed and deleted leaves no step.
  editor.on('keydown', (event) => {
    if (undoManager.typing && isDeleteKey(event) && (event.ctrlKey || event.metaKey)) closeUndoStep(editor)
  })
}

/** The engine's form of a bookmark: each path leads from the offset up to the block. */
interface Place {
  start: number[]
  end?: number[]
  forward: boolean
}

/**
 * Undo levels hold no fillers. The engine counts them all the same, and in place of a caret in one it selects the symbol
 * beside it, which takes no letters. Selected blocks and the caret beside a block are left to the engine.
 */
function placeInLevel(editor: Editor): Place | undefined {
  const { selection } = editor
  const [range, body] = [selection.getRng(), editor.getBody()]
  const { startContainer, startOffset, endContainer, endOffset, collapsed, commonAncestorContainer } = range
  if (!body.contains(commonAncestorContainer) || closest(startContainer, TRANSIENT)) return undefined
  if (!selection.getNode().isContentEditable) return undefined
  return {
    start: pathInLevel(body, { node: startContainer, offset: startOffset }),
    ...(!collapsed && { end: pathInLevel(body, { node: endContainer, offset: endOffset }) }),
    forward: selection.isForward(),
  }
}

function pathInLevel(body: Node, { node, offset }: Point): number[] {
  const container = isText(node) ? node.parentNode! : node
  const passed = [...container.childNodes].slice(0, isText(node) ? indexOfNode(node) : offset)
  if (isText(node)) passed.push(new Text(node.data.slice(0, offset)))
  const nodes = lengthsInLevel(passed)
  const textLength = nodes.at(-1)
  const path = textLength ? [textLength, nodes.length - 1] : [nodes.length]
  for (let each = container; each !== body; each = each.parentNode!) {
    path.push(lengthsInLevel([...each.parentNode!.childNodes].slice(0, indexOfNode(each))).length)
  }
  return path
}

/** One number for each of the nodes as an undo level has them: a text's length, with adjoining texts as one, or else 0. */
function lengthsInLevel(nodes: Node[]): number[] {
  const lengths: number[] = []
  for (const node of nodes.filter((node) => !matches(node, TRANSIENT))) {
    const length = isText(node) ? node.data.replaceAll(FILLER, '').length : 0
    if (length && lengths.at(-1)) lengths[lengths.length - 1]! += length
    else if (length || !isText(node)) lengths.push(length)
  }
  return lengths
}

/** Lets the change take the place of the newest undo level. */
export function replaceLastUndoLevel(editor: Editor, change: () => void) {
  try {
    editor.undoManager.data.pop()
    editor.undoManager.transact(change)
  } catch (error) {
    console.error('[Qnote undo replace error]', error)
    change()
  }
}

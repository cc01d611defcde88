/** A tool on its way from the host's toolbar into the note. The whole drag is one undo step. */
import type { Bookmark, Editor } from 'hugerte'
import { rangeOverContents, setCaret, setCaretAfter, setCaretBefore } from '../../shared/caret'
import { closest, MARKER, SYMBOL } from '../../shared/dom'
import { fire, listen, sendTask, type NoArguments } from '../../shared/events'
import { pointAt } from '../../shared/points'
import { bookmarkSelection, clearTemporaryMarks, STYLE_TOOLS } from '../../shared/style-tools'
import { throttle } from '../../shared/throttle'
import { holdUndoLevel, refuseUndoLevelsWhile } from '../../shared/undo-holds'
import { elementUnder, removeDropLine, showDropLine } from './drop-line'
import { ToolPreview } from './preview'

declare module '../../shared/events' {
  interface NoteEvents {
    qnoteDragEnd: NoArguments
    /** Tells the toolbar which kind of a tool was used last. */
    UpdateCubicIcon: { name: 'Font' | 'Symbol'; val: string }
  }
}

/**
 * One object stands for the whole drag, and whether it is set tells the handlers below if a tool
 * is under way. Files dragged in from outside leave it unset.
 */
interface Tool {
  cmd: string
  type: string
  /** "sub" for an entry of a tool's menu. */
  from?: string
  preview?: ToolPreview
  /** What was selected before the drag. */
  selection: Bookmark
}

const FOLLOW_MS = 30
const AFTER_DROP_MS = 300
const AFTER_CANCEL_MS = 250

/**
 * Looked up by command. A command without an entry here sends no task.
 */
const ANALYTICS_TYPES: Partial<Record<string, string>> = {
  InsertSymbol: '1',
  InsertLayout: '2',
  InsertQnoteFont: '3',
  InsertDivider: '4',
  fontsize: '5',
  bold: '6',
  italic: '7',
  underline: '8',
  strikethrough: '9',
  AddQnoteColor: '10',
  'AddQnoteColor-sub': '6',
  qnotehilitecolor: '11',
}

/**
 * `dragStartInfo` sets `tool`, `dragover` follows the pointer, and either `drop` or `qnoteDragEnd`
 * closes the drag through `finish`, which unsets `tool` again.
 */
export function dragTools(editor: Editor) {
  let tool: Tool | undefined
  refuseUndoLevelsWhile(editor, ['toolDragFlag'])
  editor.addCommand('beforeExecQnoteCommand', () => clearTemporaryMarks(editor))

  editor.addCommand('dragStartInfo', (_ui, { cmd, type = '', from }: Partial<Tool> & { cmd: string }) => {
    holdUndoLevel(editor, 'toolDragFlag')
    editor.QnoteIsDragging = true
    // A symbol lands at the caret, which must stay in sight.
    if (cmd !== 'InsertSymbol') editor.getBody().classList.add('dragging')
    const hasPreview = cmd === 'InsertQnoteFont' || STYLE_TOOLS[cmd]
    const preview = hasPreview ? new ToolPreview(editor, cmd, type) : undefined
    // Bookmark type 2 stores positions as indexes and holds no nodes. It has to be taken before
    // the first `track`, which moves the caret, and it still resolves after the preview has
    // written its lines anew.
    tool = { cmd, type, from, preview, selection: editor.selection.getBookmark(2) }
  })

  // The preview has precedence, then come the two block tools with their line. Symbols, and drags
  // without a tool, end in the last branch.
  function track(event: DragEvent) {
    if (tool?.preview) tool.preview.follow(event)
    else if (tool?.cmd === 'InsertDivider' || tool?.cmd === 'InsertLayout')
      showDropLine(editor, elementUnder(editor, event))
    else followWithCaret(editor, event)
  }
  const follow = throttle(editor, FOLLOW_MS, track)
  editor.on('dragover', (event) => {
    // Stays outside the throttle, because the browser accepts a drop only where `dragover` was
    // prevented.
    event.preventDefault()
    follow(event)
  })
  // Otherwise a tool that is dropped before its next move counts as not dropped. The engine has no such event.
  editor.getDoc().addEventListener('dragenter', (event) => {
    if (!editor.mode.isReadOnly()) event.preventDefault()
  })

  // Shared by drop and cancel. The preview gives up its marker class here, so whatever has to be
  // taken back must be taken back earlier. A `track` that ran after `tool` is unset would move the
  // caret, hence the cancelled throttle.
  function finish(undoLevelMs: number) {
    follow.cancel()
    tool?.preview?.keep()
    tool = undefined
    editor.QnoteIsDragging = false
    removeDropLine(editor)
    editor.getBody().classList.remove('dragging')
    holdUndoLevel(editor, 'toolDragFlag', undoLevelMs)
    editor.nodeChanged()
  }

  editor.on(
    'drop',
    (event) => {
      follow.cancel()
      // A foreign drop goes on to the other handlers, since nothing is prevented or stopped yet.
      if (!tool) return clearTemporaryMarks(editor)
      // What the toolbar's button carries as drag data is nothing to insert.
      event.preventDefault()
      event.stopImmediatePropagation()
      try {
        // Called directly and not through the throttle, so that the place of the drop counts even
        // when it comes 10 ms after the last followed move.
        track(event)
        drop(editor, tool)
      } finally {
        // Runs also when the command throws, or the note would stay in its dragging state.
        finish(AFTER_DROP_MS)
      }
    },
    true,
  )
  listen(editor, 'qnoteDragEnd', () => {
    // After a drop `tool` is unset already, so an end event that follows it takes nothing back.
    if (!tool) return
    // The order matters: the bookmark's indexes fit the content as it was before the preview.
    tool.preview?.takeBack()
    editor.selection.moveToBookmark(tool.selection)
    finish(AFTER_CANCEL_MS)
  })
}

/** For symbols, and for files from outside. */
function followWithCaret(editor: Editor, { clientX, clientY }: MouseEvent) {
  const point = pointAt(editor, clientX, clientY)
  if (!point) return
  // A block or symbol is passed as a whole, so the caret never lands inside it. This is asked
  // before the marker.
  const passed = closest(point.node, 'div[data-qnote-tag]') ?? closest(point.node, SYMBOL)
  const marker = closest(point.node, MARKER)
  if (passed) setCaretAfter(editor, passed)
  else if (marker) setCaretBefore(editor, marker)
  else setCaret(editor, point.node, point.offset)
}

function drop(editor: Editor, { cmd, type, from, preview, selection }: Tool) {
  const isSub = from === 'sub'
  // "AddQnoteColor" from a menu gives "6", otherwise "10". "fontsize" from a menu has no entry of
  // its own and falls back to "5".
  const code = (isSub && ANALYTICS_TYPES[`${cmd}-sub`]) || ANALYTICS_TYPES[cmd]
  if (code)
    sendTask(editor, isSub ? 'SUBTOOL_DRAG_FINISH' : 'TOOL_DRAG_FINISH', { type: code, btn_name: `${cmd}-${type}` })

  const line = preview?.keep()
  if (!preview) {
    clearTemporaryMarks(editor)
    // `track` has just put the caret where the command is to insert.
    editor.execCommand(cmd, false, type)
  } else if (!line) editor.selection.moveToBookmark(selection)
  else if (STYLE_TOOLS[cmd]) {
    // The preview has already formatted the line. What remains is to select its contents and start
    // a bookmark on them. A decoration needs neither, as its preview is the result.
    editor.execCommand('ResetBookmarkSelection')
    editor.selection.setRng(rangeOverContents(editor, line))
    editor.execCommand('InitQnoteBookMark', false, { mark: bookmarkSelection(editor), cmd, value: type })
  }
  if (cmd === 'InsertQnoteFont') fire(editor, 'UpdateCubicIcon', { name: 'Font', val: type })
  if (cmd === 'InsertSymbol') fire(editor, 'UpdateCubicIcon', { name: 'Symbol', val: type })
}

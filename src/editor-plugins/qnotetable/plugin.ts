/** Tables: a protected block whose cells are small editable areas. */
import type { Editor } from 'hugerte'
import { addBlockRules } from '../shared/block-rules'
import { setCaretAtEnd } from '../shared/caret'
import { closest, findAll } from '../shared/dom'
import { CELL, CELL_INPUT, FRAME, WRAP } from './class-names'
import { TablePointer } from './pointer'
import { insertTable, parseTable, serializeTable, withoutTableState } from './table-block'
import { TableController } from './table-controller'
import { TableDragSwap } from './table-drag-swap'
import { TableKeyboard } from './table-keyboard'
import { addTableTools } from './table-tools'

export default function qnotetable(editor: Editor) {
  addBlockRules(editor, 'qnote-table', { parse: (stored) => parseTable(editor, stored), serialize: serializeTable })
  editor.addCommand('InsertQnoteTable', () => insertTable(editor))
  editor.ui.registry.addButton('qnote-table', { text: '表格', onAction: () => editor.execCommand('InsertQnoteTable') })
  // Before others compare the levels.
  editor.on('BeforeAddUndo', ({ level }) => void (level.content = withoutTableState(level.content)), true)

  // One controller is shared by the drag, the keyboard, the tools and the pointer, so they act on
  // the same table and selection.
  const controller = new TableController(editor)
  const dragSwap = new TableDragSwap(editor, controller)
  const keyboard = new TableKeyboard(editor, controller)
  addTableTools(editor, controller)
  dragSwap.bindEvents()
  // Passed as a function so that the state is read at the time of the click, not now.
  new TablePointer(editor, controller, () => dragSwap.isDragging).bindEvents()
  editor.on('keydown', (event) => keyboard.onKeyDown(event))
  editor.on('SelectionChange', () => followCaret(editor, controller))
  editor.on('input', () => afterTyping(editor, controller))
  // Command names are compared in lower case because callers may spell them differently.
  editor.on('BeforeExecCommand', ({ command }) => {
    if (command.toLowerCase() === 'mceinsertcontent') leaveEngineSelection(editor)
  })
  // The last argument puts this handler before those already bound, so the caret is back in a cell
  // before they handle the paste.
  editor.on('paste', () => leaveEngineSelection(editor), true)
  // The bars and the frame are placed in pixels, which no longer fit after a resize.
  editor.on('ResizeWindow', () => controller.rest())
}

const cellAtCaret = (editor: Editor) => closest(editor.selection.getNode().closest(CELL_INPUT), CELL)

/** Shift with an arrow key has the engine select whole cells. An insertion would replace a cell's editable area then. */
function leaveEngineSelection(editor: Editor) {
  // Collected before the engine's selection is cleared, because clearing removes the mark that is
  // searched for.
  const cells = findAll(editor.getBody(), `${CELL}[data-mce-selected]`)
  const input = cells[0]?.querySelector<HTMLElement>(CELL_INPUT)
  // Without cells selected by the engine, the caret stays where it is.
  if (!input) return
  editor.model.table.clearSelectedCells(editor.getBody())
  input.focus()
  setCaretAtEnd(editor, input)
}

function followCaret(editor: Editor, controller: TableController) {
  const cell = cellAtCaret(editor)
  const node = editor.selection.getNode()
  // The frame lies inside the wrapper, so it must be tested first. A caret that lands there is
  // sent to the first cell.
  if (node.closest(FRAME)) controller.cellFocus(0, 0)
  else if (!node.closest(WRAP)) controller.rest()
  else if (cell && !controller.tableInstance?.hasSelection()) controller.followCell(cell)
}

/** Typing ends a selection of cells, and may make a row higher. */
function afterTyping(editor: Editor, controller: TableController) {
  const cell = cellAtCaret(editor)
  if (!cell) return
  controller.clearSelect()
  // Following the cell again measures it anew, so the bars fit its new height.
  controller.followCell(cell)
}

/** The actions on selected cells, rows and columns: the command `TableTools`, its menu, and the clipboard of cells. */
import type { Editor } from 'hugerte'
import { refuseClipboardAction } from '../shared/clipboard-actions'
import { closest, findAll } from '../shared/dom'
import { fire, later, listen, sendTask, type NoArguments } from '../shared/events'
import { ACTIVE, CELL, CELL_SELECT, PLUS_AREA, TABLE_BLOCK } from './class-names'
import { TableSelectionType } from './controls'
import { lineTypeOf } from './pointer'
import type { TableController } from './table-controller'
import { MAX_COLUMNS, MAX_ROWS } from './table-model'

declare module '../shared/events' {
  interface NoteEvents {
    /** A cut has copied the selection, which is now to go. */
    qnoteshortcut: NoArguments
    /** A host that knows the clipboard better sets `isPC`, and `text` to what it holds. */
    getClipboard: { isPC?: boolean; text?: string }
  }
}

/** In the order of the menu. `code` is the action's number in analytics. */
const ACTIONS = {
  copy: { item: 'qnotetablecopy', text: '复制', code: 5 },
  cut: { item: 'qnotetablecut', text: '剪切', code: 3 },
  paste: { item: 'qnotetablepaste', text: '粘贴', code: 4 },
  delete: { item: 'qnotetabledelete', text: '删除', code: undefined },
  insertrow: { item: 'qnoteinsertrow', text: '添加行', code: 8 },
  insertcol: { item: 'qnoteinsertcol', text: '添加列', code: 7 },
  deleterow: { item: 'qnotedeleterow', text: '删除此行', code: 10 },
  deletecol: { item: 'qnotedeletecol', text: '删除此列', code: 9 },
}

type TableAction = keyof typeof ACTIONS

const ACTION_NAMES = Object.keys(ACTIONS) as TableAction[]
/** The table's menu among the context menus, in analytics. */
const MENU_TYPE = 3
/** A paste or a cut has found the selected cells by then. */
export const CLIPBOARD_SETTLED_MS = 100

export function addTableTools(editor: Editor, controller: TableController) {
  editor.addCommand('TableTools', (_ui, action: TableAction) => {
    const code = ACTIONS[action]?.code
    if (code) sendTask(editor, 'CONTEXTMENU_CLICK', { type: MENU_TYPE, btn_name: code })
    execTableCommand(editor, controller, action)
  })
  addMenu(editor, controller)
  addClipboard(editor, controller)
}

export function execTableCommand(editor: Editor, controller: TableController, action: TableAction) {
  // The clipboard answers later, and the selected cells must still be there then.
  if (action === 'paste') return void editor.execCommand('paste')
  if (action === 'copy' || action === 'cut') editor.execCommand('copy')
  if (action === 'cut') fire(editor, 'qnoteshortcut')
  if (action === 'delete') controller.clearSelectedContent()
  editor.undoManager.transact(() => changeLines(editor, controller, action))
}

/** Ends the selection, and adds or deletes rows or columns when the action is one of those. */
function changeLines(editor: Editor, controller: TableController, action: TableAction) {
  const { tableInstance: table } = controller
  const [start, end] = table?.getStartEndCoords() ?? []
  controller.clearSelect()
  if (!table || !start || !end) return
  const { rows, cols } = table.colsAndRows
  const [selectedRows, selectedCols] = [end.row - start.row + 1, end.col - start.col + 1]

  if ((action === 'deleterow' && selectedRows === rows) || (action === 'deletecol' && selectedCols === cols)) {
    const block = table.htmlElement.closest<HTMLElement>(TABLE_BLOCK)!
    controller.clear()
    editor.getBody().focus()
    editor.selection.select(block)
    editor.execCommand('Delete')
  } else if (action === 'insertrow' && rows < MAX_ROWS) {
    table.addRow(end.row + 1)
    controller.cellFocus(end.row + 1, 0)
  } else if (action === 'insertcol' && cols < MAX_COLUMNS) {
    table.addColumn(end.col + 1)
    controller.cellFocus(0, end.col + 1)
  } else if (action === 'deleterow') {
    for (let count = 0; count < selectedRows; count++) table.deleteRow(start.row)
    controller.cellFocus(end.row === rows - 1 ? start.row - 1 : start.row, 0)
  } else if (action === 'deletecol') {
    for (let count = 0; count < selectedCols; count++) table.deleteColumn(start.col)
    controller.cellFocus(0, end.col === cols - 1 ? start.col - 1 : start.col)
  }
}

function addMenu(editor: Editor, controller: TableController) {
  const { registry } = editor.ui
  for (const action of ACTION_NAMES) {
    registry.addMenuItem(ACTIONS[action].item, {
      text: ACTIONS[action].text,
      onAction() {
        if (action !== 'paste' || canPaste(editor)) editor.execCommand('TableTools', false, action)
        else refuseClipboardAction(editor, 'Paste')
      },
    })
  }
  registry.addContextMenu('tablemenu', {
    update(element) {
      const [plusArea, cell] = [element.closest(PLUS_AREA), element.closest(CELL)]
      if (!plusArea && !cell) return []
      if (plusArea && !plusArea.matches(ACTIVE)) controller.selectLine(lineTypeOf(plusArea))
      if (cell && !cell.matches(CELL_SELECT)) controller.clearSelect()
      sendTask(editor, 'CONTEXTMENU_EXPOSUR', { type: MENU_TYPE })
      return buildCtxMenu(editor, controller)
    },
  })
}

/** The editor's paste command reads the clipboard by itself where the browser's own is locked. */
function canPaste(editor: Editor): boolean {
  const page = editor.getDoc()
  return Boolean(navigator.clipboard?.read) || page.queryCommandSupported('paste') || page.queryCommandEnabled('paste')
}

function buildCtxMenu(editor: Editor, controller: TableController): string[] {
  const [start, end] = controller.tableInstance?.getStartEndCoords() ?? []
  if (!start || !end) return []
  const { rows, cols } = controller.tableInstance!.colsAndRows
  const { isPC, text } = fire(editor, 'getClipboard')
  const hasContent = Boolean(controller.getSelectedText().trim())
  const isRow = controller.activeBar === TableSelectionType.Row
  const isCol = controller.activeBar === TableSelectionType.Col
  const isOffered: Record<TableAction, boolean> = {
    copy: hasContent,
    cut: hasContent,
    paste: isPC ? Boolean(text) : controller.hasPaste,
    delete: hasContent && !controller.activeBar,
    insertrow: isRow && rows < MAX_ROWS,
    insertcol: isCol && cols < MAX_COLUMNS,
    deleterow: isRow && end.row - start.row + 1 < rows,
    deletecol: isCol && end.col - start.col + 1 < cols,
  }
  return ACTION_NAMES.filter((action) => isOffered[action]).map((action) => ACTIONS[action].item)
}

function addClipboard(editor: Editor, controller: TableController) {
  listen(editor, 'QnoteTableCopyProxy', (proxy) => {
    if (!controller.tableInstance?.hasSelection()) return
    const copy = controller.tableInstance.getSelectedContent()
    for (const table of findAll(copy, 'table')) table.dataset.tableCopy = 'true'
    proxy.preventDefault()
    proxy.event.preventDefault()
    proxy.event.clipboardData?.setData('text/plain', controller.getSelectedText())
    proxy.event.clipboardData?.setData('text/html', copy.innerHTML)
    controller.hasPaste = true
  })
  listen(editor, 'qnoteshortcut', () => controller.tableInstance?.hasSelection() && controller.clearSelectedContent())

  const afterPaste = () => {
    controller.clearSelect()
    const cell = closest(editor.selection.getNode(), CELL)
    if (cell) controller.followCell(cell)
  }
  // First, as a plug-in that takes the paste may keep it from the others.
  editor.on('paste', () => void later(editor, CLIPBOARD_SETTLED_MS, afterPaste), true)
}

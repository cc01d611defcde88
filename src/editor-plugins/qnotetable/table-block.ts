/** `qnote-table` both ways, and the insertion of a new table. */
import type { AstNode, Editor } from 'hugerte'
import { roomFor } from '../shared/block-counts'
import { blockAttributes, isCopy, nodesOfClass, tag } from '../shared/block-rules'
import { isLoadingNote, parseBlock } from '../shared/blocks'
import { setCaret } from '../shared/caret'
import { findAll } from '../shared/dom'
import { fire, sendTask, showMessage } from '../shared/events'
import { makeResourceFileName } from '../shared/file-names'
import { newResourceGuid } from '../shared/ids'
import { checkBlockWeightLimit } from '../shared/limits'
import { createNode, descendants, nodeText, parseInert, textNode, translate } from '../shared/markup'
import { option } from '../shared/options'
import { CELL_INPUT, CELL_SELECT, TABLE_BLOCK, tableClassNames as classes, WRAP } from './class-names'
import { buildControls } from './controls'
import type { TableSize } from './table-dom-helpers'
import { TableModel } from './table-model'

/**
 * The size of a table that the user inserts.
 */
const NEW_SIZE: TableSize = { rows: 3, cols: 2 }
/**
 * Stands in for what a stored table lacks: its rows, or the cells of its first row.
 */
const SIZE_WITHOUT_ROWS: TableSize = { rows: 2, cols: 3 }

/**
 * Returns markup and not elements, so the wrapper's id goes along: by it insertTable finds the
 * table again once it is in the note.
 */
function buildTableBlock(name: string, { rows, cols }: TableSize) {
  const table = new TableModel()
  for (let row = 0; row < rows; row++) table.addRow()
  for (let col = 0; col < cols; col++) table.addColumn()
  const wrap = table.htmlElement
  wrap.append(...buildControls())
  const attributes = { class: 'plugin-table', ...blockAttributes('qnote-table'), 'data-meta-id': name }
  return { html: tag('div', attributes, wrap.outerHTML), wrapId: wrap.id }
}

/** The host makes a resource of the note for each name in the map. */
function newTableName(editor: Editor): string {
  // The name is made from the same guid that the map then holds for it.
  const guid = newResourceGuid()
  const name = makeResourceFileName('TABLE', guid)
  ;(editor.metaSourceMap ??= {})[name] = guid
  return name
}

function warnOfLimit(editor: Editor) {
  const text = translate('{0}数量不能超过{1}个', translate('插入表格'), option(editor, 'qnote_table_limit_count'))
  showMessage(editor, 'warning', text)
}

const named = (root: AstNode, name: string) => descendants(root).filter((node) => node.name === name)

/**
 * Builds an empty table of the right size, then moves the stored cells' contents into its input
 * areas.
 */
export function parseTable(editor: Editor, stored: AstNode): AstNode {
  const content = named(stored, 'table-tr').map((row) => named(row, 'table-td'))
  // A note that is being loaded keeps its tables whatever their number. Otherwise a table too many
  // is turned into a paragraph, so its text isn't lost.
  if (!isLoadingNote(editor) && roomFor(editor, 'qnote-table') < 0) {
    warnOfLimit(editor)
    // Cells are read row by row, and empty ones are skipped: "a", "" and "b" give "a b".
    return createNode('p', {}, [textNode(content.flat().map(nodeText).filter(Boolean).join(' '))])
  }

  const rows = content.length || SIZE_WITHOUT_ROWS.rows
  // The widest row sets the width. Rows of 2 and 3 cells give 3 columns, and the shorter row ends
  // with an empty cell. A first row without cells counts as 3.
  const cols = Math.max(content[0]?.length || SIZE_WITHOUT_ROWS.cols, ...content.map((cells) => cells.length))
  // A copy gets a name of its own, so that it doesn't share a resource with the table it was
  // copied from.
  const name = stored.attr('copy') ? newTableName(editor) : (stored.attr('filename') ?? '')
  const block = parseBlock(editor, buildTableBlock(name, { rows, cols }).html)
  // The nodes themselves move, so that the rules of what they hold still find them.
  nodesOfClass(block, classes.input).forEach((input, index) => {
    // The inputs come row by row: with 3 columns, index 4 is row 1, column 1. Where the stored row
    // has no such cell, the input stays empty.
    for (const child of content[Math.floor(index / cols)]?.[index % cols]?.children() ?? []) input.append(child)
  })
  return block
}

/**
 * Reads the rows and input areas alone, so the bars and the frame don't get into the stored form.
 */
export function serializeTable(block: AstNode): AstNode {
  const rows = named(block, 'tr').map((row) => nodesOfClass(row, classes.input))
  const attributes = { filename: block.attr('data-meta-id') ?? '', copy: isCopy(block) ? '1' : null }
  return createNode(
    'qnote-table',
    attributes,
    rows.map((inputs) => createNode('table-tr', {}, inputs.map(storedCell))),
  )
}

/** The browser leaves a line break in a cell whose text was deleted. */
function storedCell(input: AstNode): AstNode {
  // A break is dropped when it is the cell's sole child; next to other content it is kept.
  const children = input.children()
  return createNode('table-td', {}, children.length === 1 && children[0]!.name === 'br' ? [] : children)
}

export function insertTable(editor: Editor) {
  if (checkBlockWeightLimit(editor, { name: 'qnote-table' })) return
  if (roomFor(editor, 'qnote-table') <= 0) return warnOfLimit(editor)
  // The stored form knows no table in a table.
  if (editor.selection.getNode().closest(WRAP)) return
  // The name is made after the checks, so a refused insertion leaves no entry in the map.
  const { html, wrapId } = buildTableBlock(newTableName(editor), NEW_SIZE)
  fire(editor, 'QnoteContextChange', { action: 'Delete' })
  editor.insertContent(html)
  sendTask(editor, 'INSERT_SUCCESS', { btn_name: '19' })
  // The table went in as markup, so its elements exist only now and are looked up by id.
  const input = editor.dom.get(wrapId)?.querySelector<HTMLElement>(CELL_INPUT)
  if (!input) return
  input.focus()
  setCaret(editor, input)
  input.closest(TABLE_BLOCK)!.scrollIntoView({ block: 'nearest' })
}

/** The content of an undo level with all tables at rest: moving bars and selecting cells are no edits. */
export function withoutTableState(html: string): string {
  // Spares content without a table the parsing and rebuilding.
  if (!html.includes(classes.wrapper)) return html
  const root = parseInert(html)
  for (const cell of findAll(root, CELL_SELECT)) cell.classList.remove(classes.selected)
  // Wrappers without a table directly inside are passed over, so the lookup below always finds
  // one.
  for (const wrap of findAll(root, `${WRAP}:has(> table)`)) {
    const table = wrap.querySelector('table')!
    wrap.className = classes.wrapper
    table.className = classes.table
    // Fresh controls are hidden and carry no inline styles, so two levels that differ just in
    // where the bars stood become equal.
    wrap.replaceChildren(table, ...buildControls())
  }
  return root.innerHTML
}

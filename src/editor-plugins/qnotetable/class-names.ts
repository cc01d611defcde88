/** The classes by which the parts of a table block are known, also to other plug-ins. */

export const tableClassNames = {
  table: 'tc-table',
  wrapper: 'tc-table__wrap',
  cell: 'tc-table__cell',
  selected: 'tc-table__cell--selected',
  input: 'tc-table__inp',
  hidden: 'tc-toolbar--hidden',
  animated: 'tc-toolbar--animate',
  active: 'tc-toolbar--active',
  plusArea: 'tc-toolbar__plus-wrap',
  plusButton: 'tc-toolbar__plus-btn',
  frame: 'tc-toolbar_highlightline-wrap',
  line: 'tc-toolbar_highlightline',
  dot: 'tc-toolbar__dot',
  columnBar: { bar: 'tc-toolbar--hor', plusArea: 'tc-toolbar__plus-wrap--hor', plusButton: 'tc-toolbar__plus--hor' },
  rowBar: { bar: 'tc-toolbar--ver', plusArea: 'tc-toolbar__plus-wrap--ver', plusButton: 'tc-toolbar__plus--ver' },
}

/**
 * Attributes for the parts around the text. The caret belongs in a cell's input area, not in the
 * bars or the frame.
 */
export const NOT_EDITABLE = { contenteditable: false }

/**
 * Written out because this class isn't in the map above: buildTableBlock puts it on the outer
 * block, around the wrapper.
 */
export const TABLE_BLOCK = '.plugin-table'
export const WRAP = `.${tableClassNames.wrapper}`
export const CELL = `.${tableClassNames.cell}`
/**
 * A passing state: withoutTableState takes this class off before an undo level is compared.
 */
export const CELL_SELECT = `.${tableClassNames.selected}`
export const CELL_INPUT = `.${tableClassNames.input}`
/**
 * The row bar needs no selector of its own, since lineTypeOf takes a part outside the column bar
 * for a row's.
 */
export const COLUMN_BAR = `.${tableClassNames.columnBar.bar}`
export const PLUS_AREA = `.${tableClassNames.plusArea}`
export const PLUS_BUTTON = `.${tableClassNames.plusButton}`
/**
 * Sits on a bar's plus area, not on the bar itself.
 */
export const ACTIVE = `.${tableClassNames.active}`
export const FRAME = `.${tableClassNames.frame}`
export const DOT = `.${tableClassNames.dot}`

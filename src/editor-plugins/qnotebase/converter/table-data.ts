/** The texts of a table's cells. A note's table has no merged ones. */
import { findAll, textNodesOf } from '../../shared/dom'
import { singleLineText } from './tags'

/** As in browsers. */
const MAX_COLSPAN = 1000

/** A merged cell's text stands in every cell that it covered, and a nested table's text in the cell that held it. */
export function getTableData(table: Element): string[][] {
  const rows = findAll(table, 'tr, table-tr').filter((row) => row.closest('table, qnote-table') === table)
  const data = rows.map((): string[] => [])
  const span = (cell: Element, name: string) => Math.max(parseInt(cell.getAttribute(name) ?? '') || 1, 1)
  rows.forEach((row, rowIndex) => {
    let column = 0
    for (const cell of row.children) {
      const text = singleLineText(cell)
      while (data[rowIndex]![column] !== undefined) column++
      const end = column + Math.min(span(cell, 'colspan'), MAX_COLSPAN)
      for (const covered of data.slice(rowIndex, rowIndex + span(cell, 'rowspan'))) {
        for (let at = column; at < end; at++) covered[at] = text
      }
    }
  })
  return data.map((cells) => Array.from(cells, (text) => text ?? ''))
}

export function getNodeText(element: Element): string {
  return textNodesOf(element)
    .map((text) => `${text.data} `)
    .join('')
}

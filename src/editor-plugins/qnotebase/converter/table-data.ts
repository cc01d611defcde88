/** The texts of a foreign table. A note's table has no merged cells. */
import { findAll, textNodesOf } from '../../shared/dom'

/** As in browsers. */
const MAX_COLSPAN = 1000

/** A merged cell's text stands in every cell that it covered. */
export function getTableData(table: Element): string[][] {
  const rows = findAll(table, 'tr')
  const data = rows.map((): string[] => [])
  const span = (cell: Element, name: string) => Math.max(parseInt(cell.getAttribute(name) ?? '') || 1, 1)
  rows.forEach((row, rowIndex) => {
    let column = 0
    for (const cell of row.children) {
      while (data[rowIndex]![column] !== undefined) column++
      const end = column + Math.min(span(cell, 'colspan'), MAX_COLSPAN)
      for (const covered of data.slice(rowIndex, rowIndex + span(cell, 'rowspan'))) {
        for (let at = column; at < end; at++) covered[at] = cell.textContent.trim()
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

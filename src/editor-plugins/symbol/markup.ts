/** The edited form of a symbol: its drawing and the place for its running letter or number. */
import type { Editor } from 'hugerte'
import { attributesHtml } from '../shared/markup'
import { symbolSortLabel } from '../shared/symbol-sort'

/**
 * Turns a type, size and colour into the HTML string of one symbol. The SVG drawings are built
 * once, when the module loads, and a lookup by type sets them around a counter element. The
 * document isn't touched here: callers parse or insert the string, and sorting later writes the
 * real running label into the counter.
 */
export interface SymbolRecord {
  type?: string
  size?: string
  color?: string
}

/**
 * With no stroke width the path is a filled shape; with one it is an outline without fill.
 */
const icon = (width: number, height: number, path: string, strokeWidth = 0) =>
  `<svg width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"><path d="${path}" stroke-width="${strokeWidth}" fill="${strokeWidth ? 'none' : 'currentColor'}"></path></svg>`
/**
 * Half the stroke falls outside the path, so the radius shrinks by that much. `ring(12, 3)` has
 * radius 4.5 and runs from x 1.5 to 10.5, which the stroke widens to exactly 0 to 12.
 */
const ring = (size: number, strokeWidth: number) => {
  const radius = (size - strokeWidth) / 2
  const half = `a${radius} ${radius} 0 0 0`
  return icon(size, size, `M${strokeWidth / 2} ${size / 2}${half} ${2 * radius} 0${half} ${-2 * radius} 0`, strokeWidth)
}
const boxed = (drawing: string) => `<span class="svg">${drawing}</span>`

const ANGLE = icon(12, 29, 'M10 6L2 14.5L10 23', 3)
const SLASH = icon(8, 21, 'M6.5 2L1.5 19', 2.5)

/** By kind: its group, and what stands before and behind the counter. */
const KINDS: Record<string, [group: string, before: string, behind: string]> = {
  angle: ['letter', ANGLE, `<span class="right">${ANGLE}</span>`],
  slash: ['letter', SLASH, SLASH],
  period: ['number', '', ring(12, 3)],
  frame: ['number', '', ''],
  comma: ['comma', '', boxed(icon(10, 18, 'M0 0h10v9c0 5-3 8-8 9v-3.5c2.5-1 3.5-2.5 3.5-4.5H0z'))],
  dot: ['dot', '', boxed(ring(14, 4))],
  arrow: ['arrow', '', boxed(icon(20, 20, 'M2 10h15M11 3.5l6.5 6.5-6.5 6.5', 3))],
}
const NUMBER_SIGN = boxed(icon(20, 20, 'M8 3L6 17M14 3l-2 14M3.5 7.5h14M2.5 12.5h14', 1.5))

export function symbolHtml(editor: Editor, { type, size, color }: SymbolRecord): string {
  // A plain lookup would also find inherited keys, such as "constructor".
  const kind = type && Object.hasOwn(KINDS, type) ? KINDS[type] : undefined
  // A kind from elsewhere could be spelt like any class of ours.
  const name = /^[a-z]\w*$/i.test(type ?? '') ? type : ''
  const id = editor.dom.uniqueId(`icon-symbol-${name}`)
  // Starts as the first of its sequence, "a" for `slash` or "01" for `frame`, and stays empty for
  // kinds without a sequence, such as `dot`.
  const counter = `<span id="${id}" class="symbol-content init" data-dom-sort-content="${kind ? symbolSortLabel(type!, 1) : ''}"></span>`
  const attributes = {
    class: `plugin-symbol icon-symbol-${kind ? kind[0] : 'notype notype'} ${name}`,
    'data-qnote-tag': 'qnote-symbol',
    'data-symbol-type': type,
    'data-popover-size': size,
    'data-popover-color': color,
    'data-no-selectBorder': 'true',
    'data-plugin-id': id,
    contenteditable: 'false',
  }
  // An unknown type gets the number sign and no counter, so sorting finds nothing to label in it.
  return `<span${attributesHtml(attributes)}>${kind ? kind[1] + counter + kind[2] : NUMBER_SIGN}<span class="symbol-space">&nbsp;</span></span>`
}

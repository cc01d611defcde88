/** What a style sheet can't do for layouts. Sizes are the laid-out ones, which neither zoom nor an animation changes. */
import { findAll } from '../shared/dom'

const GAP = 8
/** A column that is shorter by this much has room for a label below it. */
const LABEL_ROOM = 44
const LEAST_FRAME = { width: 268, height: 126.625 }

/** Puts each item of a waterfall into the column that is shorter so far; ties go to the first. */
export function flowWaterfall(container: HTMLElement) {
  const items = findAll(container, '.plugin-layout-waterfall-item')
  const heights = items.map((item) => item.offsetHeight)
  const columns: [number, number] = [0, 0]
  items.forEach(({ style }, index) => {
    const column = columns[1] < columns[0] ? 1 : 0
    const top = columns[column] && columns[column] + GAP
    style.insetInlineStart = column ? `calc(50% + ${GAP / 2}px)` : '0'
    style.top = `${top}px`
    columns[column] = top + heights[index]!
  })
  const lead = columns[0] - columns[1]
  container.style.height = `${Math.max(...columns)}px`
  container.dataset.show = Math.abs(lead) < LABEL_ROOM ? '' : lead < 0 ? 'showLeft' : 'showRight'
}

/** A rounded frame that is open at the top, with a tail at its bottom edge like a speech balloon. */
function borderFramePath(width: number, height: number): string {
  const [across, down] = [width - 120, height - 84]
  return (
    `M54 6c0 0 -24 0 -24 0c-24 0 -24 24 -24 24c0 0 0 ${down} 0 ${down}c0 24 24 24 24 24c0 0 ${across} 0 ${across} 0c0 0 24 24 24 24` +
    `M90 6c0 0 ${across} 0 ${across} 0c24 0 24 24 24 24c0 0 0 ${down} 0 ${down}c0 24 -24 24 -24 24c0 0 -24 0 -24 0`
  )
}

export function drawBorderFrame(block: HTMLElement) {
  const [title, desc] = ['title', 'desc'].map((name) =>
    block.querySelector<HTMLElement>(`.plugin-layout-border-${name}`),
  )
  const frame = title?.querySelector('svg')
  if (!title || !desc || !frame) return
  const width = Math.max(title.offsetWidth, LEAST_FRAME.width)
  const height = Math.max(title.offsetHeight, LEAST_FRAME.height)
  desc.style.width = `${width}px`
  frame.setAttribute('width', String(width))
  frame.setAttribute('height', String(height))
  frame.querySelector('path')?.setAttribute('d', borderFramePath(width, height))
}

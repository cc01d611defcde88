/** For the calendar's views: the heights of the week view's rows, the month view's popover, and the weather hint. */

/** How a view marks its elements for these helpers. */
export const VIEW_SELECTORS = {
  timeGrid: '[data-calendar="time-grid"]',
  /** Two for each quarter of an hour: its label, then its lane. */
  slotCell: '[data-calendar="slot"]',
  labelFrame: '[data-calendar="slot-label"]',
  popoverClose: '[data-calendar="close-event-list"]',
}

export const WEATHER_HINT_KEY = 'isWeatherBubble'
export const WEATHER_HINT_SHOWN = 'isNotShow'

const DAY_HOURS = 24
const QUARTERS = 4
const MIN_ROW_PX = 3
const HEADER_PX = 44
const WHOLE_DAY_HEADER_PX = 54

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]

/** @public */
export function getliquidHeight(hours: number | string): number {
  const height = document.querySelector<HTMLElement>(VIEW_SELECTORS.timeGrid)?.offsetHeight ?? 0
  return height - (Number(hours) === DAY_HOURS ? WHOLE_DAY_HEADER_PX : HEADER_PX)
}

/** Fits so many hours into the visible height, to the pixel. */
export function setResizeFun(hours: number | string = 12) {
  const height = getliquidHeight(hours)
  const rows = QUARTERS * Number(hours)
  const rowHeight = Math.max(Math.floor(height / rows), MIN_ROW_PX)
  const extra = height % rows
  const cells = all(VIEW_SELECTORS.slotCell).slice(0, 2 * QUARTERS * DAY_HOURS)
  setListReorder(cells, rowHeight, extra, 'even')
  setListReorder(cells, rowHeight, extra, 'odd')
  setHeights(all(VIEW_SELECTORS.labelFrame), rowHeight, Math.min(extra, DAY_HOURS))
}

/**
 * Sizes every second cell. The extra pixels go to the first quarter of every hour first, so that hours stay alike.
 * @public
 */
export function setListReorder(cells: HTMLElement[], rowHeight: number, extra: number, positions: 'odd' | 'even') {
  const series = cells.filter((_, at) => at % 2 === (positions === 'odd' ? 1 : 0))
  const byQuarter = [0, 1, 2, 3].flatMap((quarter) => series.filter((_, at) => at % QUARTERS === quarter))
  setHeights(byQuarter, rowHeight, extra)
}

function setHeights(elements: HTMLElement[], height: number, higherCount: number) {
  for (const [at, { style }] of elements.entries()) style.height = `${at < higherCount ? height + 1 : height}px`
}

/** @public */
export const closeEventListDialog = () => all(VIEW_SELECTORS.popoverClose)[0]?.click()

export const isWeatherShow = () => localStorage.getItem(WEATHER_HINT_KEY) !== WEATHER_HINT_SHOWN

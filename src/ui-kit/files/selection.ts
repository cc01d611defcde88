/** How clicks, keys and the rubber band select items of a file list, as the desktop does it. */
import type { PositionEntry, PositionInfo, PositionManger } from './position-manger'

export interface Area {
  left: number
  top: number
  width: number
  height: number
}

type Modifiers = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

/** The item's key: "2,5" for the index [2, 5]. */
export const keyOf = (index: readonly unknown[] | string | number) => String(index)

/** Touching edges don't count. */
export function isInSelectArea(item: PositionInfo | undefined, { left, top, width, height }: Area): boolean {
  if (!item) return false
  const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = item
  return (
    offsetLeft + offsetWidth > left &&
    offsetTop + offsetHeight > top &&
    offsetLeft < left + width &&
    offsetTop < top + height
  )
}

/** 1 when the first path comes later, -1 when it comes earlier. Parts beyond the first path's length don't count. */
export function compareIndex(a: readonly string[], b: readonly string[]): 1 | -1 | 0 {
  for (const [at, part] of a.entries()) {
    const [one, other] = [toNumber(part), toNumber(b[at])]
    if (one !== other) return one > other ? 1 : -1
  }
  return 0
}

function toNumber(part: string | undefined): number {
  const number = Number.parseInt(part ?? '', 10)
  return Number.isNaN(number) ? -1 : number
}

export function selectWhere(manager: PositionManger, isWanted: (entry: PositionEntry, key: string) => boolean) {
  for (const [key, entry] of manager.getPositionList()) entry.positionInfo.isSelected = isWanted(entry, key)
}

export function deselectAll(manager: PositionManger) {
  selectWhere(manager, () => false)
}

export function selectOnly(manager: PositionManger, key: string) {
  selectWhere(manager, (_, other) => other === key)
}

export function selectByClick(manager: PositionManger, key: string, { shiftKey, ctrlKey, metaKey }: Modifiers) {
  const clicked = manager.getPositionList().get(key)
  if (!clicked) return
  if (shiftKey) return selectUpTo(manager, key)
  if (ctrlKey || metaKey) {
    clicked.positionInfo.isSelected = !clicked.positionInfo.isSelected
    return
  }
  // Another item that shows the same file stays selected.
  selectWhere(manager, (entry) => {
    const isSameFile = entry.fileItem.filePath === clicked.fileItem.filePath
    return entry === clicked || (isSameFile && entry.positionInfo.isSelected)
  })
}

/** Stretches the selected range to the key: a later key ends it, an earlier one begins it. */
function selectUpTo(manager: PositionManger, key: string) {
  const selected = [...manager.getDragItem().keys()].map(pathOf).sort(compareIndex)
  const clicked = pathOf(key)
  let [start, end] = [selected[0] ?? ['0'], selected.at(-1) ?? ['0']]
  if (compareIndex(clicked, start) < 0) start = clicked
  else end = clicked
  selectWhere(manager, (_, other) => compareIndex(pathOf(other), start) >= 0 && compareIndex(pathOf(other), end) <= 0)
}

const pathOf = (key: string) => key.split(',')

/** The item that an arrow key leads to: the next in the list, or the nearest in the row above or below. */
export function neighbourOf(manager: PositionManger, key: string | undefined, arrow: string, isRtl: boolean) {
  const list = manager.getPositionList()
  const keys = [...list.keys()].sort((one, other) => compareIndex(pathOf(one), pathOf(other)))
  const from = key === undefined ? undefined : list.get(key)?.positionInfo
  if (!from) return keys[0]
  const along = { ArrowLeft: isRtl ? 1 : -1, ArrowRight: isRtl ? -1 : 1 }[arrow]
  if (along) return keys[keys.indexOf(key!) + along]
  const direction = arrow === 'ArrowDown' ? 1 : -1
  const distance = ({ offsetTop, offsetLeft }: PositionInfo) =>
    Math.hypot(offsetTop - from.offsetTop, offsetLeft - from.offsetLeft)
  return [...list]
    .filter(([, { positionInfo }]) => (positionInfo.offsetTop - from.offsetTop) * direction > 0)
    .sort(([, a], [, b]) => distance(a.positionInfo) - distance(b.positionInfo))[0]?.[0]
}

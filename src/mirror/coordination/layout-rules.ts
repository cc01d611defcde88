/** When a layout may be sent to the relay program. */
import { findNamedDevice } from './cooperation-state'
import { isComputer, type Layout, type LayoutEntry } from './layout'

export enum KMCSValidResCode {
  SUCC_CODE = 0,
  X_ERR_CODE = 1,
  TP_ERR_CODE = 2,
  DT_ERR_CODE = 3,
  PC_DATA_ERR_CODE = 4,
  KM_ENABLE_ERR_CODE = 5,
  NOT_DATA = 6,
}

const LAST_SLOT = 2

const isSlot = (value: unknown) => typeof value === 'number' && value >= 0 && value <= LAST_SLOT
const areDistinct = (values: unknown[]) => new Set(values).size === values.length

/** The entries are the layout's own objects, not copies. */
export const getOnlineDevices = (layout: Layout | null): Layout => layout?.filter((entry) => entry.isAwcEnable) ?? []

export const pcDataValid = (layout: Layout) => getOnlineDevices(layout).some(isComputer)

/** No repeats and no gaps; the lowest slot need not be 0. */
function xValueValid(online: Layout): boolean {
  const slots = online.map(({ x }) => x).sort((a, b) => a - b)
  const isGapless = slots.slice(1).every((x, index) => x - slots[index]! <= 1)
  return slots.every(isSlot) && areDistinct(slots) && isGapless
}

function deviceTypeValid(online: Layout): boolean {
  const types = online.map(({ deviceType }) => deviceType)
  return types.every(Boolean) && areDistinct(types)
}

const isCoordinating = ({ deviceId }: LayoutEntry) => findNamedDevice(deviceId)?.device.cooperationSwitchState === true

const enableStateValid = (online: Layout) => online.every((entry) => isComputer(entry) || isCoordinating(entry))

function typePositionValid(layout: Layout): boolean {
  const places = layout.map(({ typePosition }) => typePosition)
  return places.every(isSlot) && areDistinct(places)
}

/** The first rule that fails. The last rule is either that of the type positions or that of the enable states. */
export function checkLayout(layout: Layout | null, checksTypePositions: boolean): KMCSValidResCode {
  if (!layout?.length) return KMCSValidResCode.NOT_DATA
  const online = getOnlineDevices(layout)
  if (!pcDataValid(online)) return KMCSValidResCode.PC_DATA_ERR_CODE
  if (!xValueValid(online)) return KMCSValidResCode.X_ERR_CODE
  if (!deviceTypeValid(online)) return KMCSValidResCode.DT_ERR_CODE
  if (checksTypePositions) return typePositionValid(layout) ? KMCSValidResCode.SUCC_CODE : KMCSValidResCode.TP_ERR_CODE
  return enableStateValid(online) ? KMCSValidResCode.SUCC_CODE : KMCSValidResCode.KM_ENABLE_ERR_CODE
}

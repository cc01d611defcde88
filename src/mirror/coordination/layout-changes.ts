/** How the stored layout changes when a device begins or ends to coordinate, and when the relay reports a layout. */
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { logFrom } from '@/connection/log'
import type { DeviceType } from '@/protocol/common/vocabulary'
import { deviceInPlace, findNamedDevice, setCooperationState } from './cooperation-state'
import { isComputer, typeOf, type Layout, type LayoutEntry } from './layout'
import { KMCSValidResCode } from './layout-rules'
import { entryOf, KMCS } from './layout-store'
import { relayMsgHandler } from './relay-handler'

const log = logFrom('coordinationLayout')

/** Gives the device its place. Returns the device if it is new to the layout, so that the user can choose another. */
export function coordinationPositionInit(deviceType: DeviceType): MobileDevice | undefined {
  const layout = KMCS.getData() ?? []
  const validity = KMCS.kmcsIsValid(true, layout)
  if (validity === KMCSValidResCode.TP_ERR_CODE) KMCS.resetTypePosition(layout)
  else if (validity !== KMCSValidResCode.SUCC_CODE) return void storeAndSend(KMCS.resetData())

  const mobileDevice = deviceInPlace(deviceType)
  if (!mobileDevice) return void log(`no ${deviceType} is connected`)
  relayMsgHandler.receivePosition(mobileDevice, receivePositionToPc)

  const added = entryOf(mobileDevice.device, layout.length)
  const known = layout.find((entry) => typeOf(entry) === deviceType)
  if (!known) {
    const x = KMCS.getOnlineDevices(layout).length
    storeAndSend([...layout, { ...added, screenHeight: 0, screenWidth: 0, x, locationSetTime: 0 }])
    return mobileDevice
  }
  if (known.isAwcEnable) return void log(`the ${deviceType} has its place already`)
  Object.assign(known, { deviceId: added.deviceId, deviceName: added.deviceName, isAwcEnable: true })
  KMCS.updateLocationSetTime(layout)
  const online = KMCS.sortByTypePostion(KMCS.getOnlineDevices(layout))
  KMCS.updateXbyArrIndex(online)
  KMCS.setData(layout)
  relayMsgHandler.positionChange(online)
}

function storeAndSend(layout: Layout) {
  KMCS.setData(layout)
  relayMsgHandler.positionChange(KMCS.getOnlineDevices(layout))
}

/** Takes the device's entry offline, and closes the gap. */
export function closeCoordinationState(deviceType: DeviceType) {
  const layout = KMCS.getData()
  if (!layout?.length) return KMCS.setData(KMCS.resetData())
  const leaving = layout.find((entry) => typeOf(entry) === deviceType)
  if (leaving && !leaving.isAwcEnable) return
  if (leaving) Object.assign(leaving, { isAwcEnable: false, locationSetTime: Date.now() })
  const online = KMCS.sortByX(KMCS.getOnlineDevices(layout))
  KMCS.updateXbyArrIndex(online)
  KMCS.setData([...online, ...KMCS.getOfflineDevices(layout)])
}

export function sendToRelay() {
  relayMsgHandler.positionChange(KMCS.getOnlineDevices(KMCS.getData()))
}

/** The relay's report becomes the layout, and the devices' switches follow it. @public */
export function receivePositionToPc(report: Layout) {
  if (!KMCS.pcDataValid(report)) return log('a report without the computer is dropped')
  const stored = KMCS.getData() ?? []
  const merged = KMCS.sortByX([...report])
  // With the same devices the user has only re-ordered them; otherwise the remembered places stay.
  const isSameSize = report.length === KMCS.getOnlineDevices(stored).length
  const changed = new Set(report)

  for (const before of stored) {
    const reported = report.filter(({ deviceType }) => deviceType === before.deviceType)
    for (const entry of reported) {
      entry.typePosition = isSameSize ? entry.x : before.typePosition
      if (entry.isAwcEnable === before.isAwcEnable) changed.delete(entry)
    }
    if (reported.length) continue
    if (!isComputer(before) && before.isAwcEnable) {
      before.isAwcEnable = false
      followEntry(before)
    }
    before.x = merged.length
    before.typePosition ??= before.x
    if (!isSameSize) merged.push(before)
  }
  changed.forEach(followEntry)
  KMCS.setData(merged)
  eventBus.emit(EVENT_BUS_ENUM.COORDINATION_POSITION_CHANGE)
}

function followEntry({ deviceId, isAwcEnable }: LayoutEntry) {
  const mobileDevice = findNamedDevice(deviceId)
  if (mobileDevice) setCooperationState(mobileDevice, Boolean(isAwcEnable))
}

/** The user has arranged the tiles. Returns the order that counts, or undefined if the layout had to be made anew. */
export function arrangeDevices(tileOrder: string[]): string[] | undefined {
  const stored = KMCS.getData() ?? []
  const isValid = KMCS.kmcsIsValid(false, stored) === KMCSValidResCode.SUCC_CODE
  // Offline entries are dropped, and with them their remembered places.
  const layout = isValid ? KMCS.getOnlineDevices(stored) : KMCS.resetData()
  const order = tileOrder.filter((type) => layout.some((entry) => typeOf(entry) === type))
  KMCS.updataLocalConfig(layout, order)
  relayMsgHandler.positionChange(layout)
  return isValid ? order : undefined
}

/** `KMCS`: keeps the coordination layout in the page's local storage. The web build keeps none. */
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { logFrom } from '@/connection/log'
import { OsUtil } from '@/connection/services/computer'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { DeviceType } from '@/protocol/common/vocabulary'
import { deviceInPlace } from './cooperation-state'
import { DeviceTypes, isComputer, parseLayout, typeOf, type Layout, type LayoutEntry } from './layout'
import { checkLayout, getOnlineDevices, pcDataValid, type KMCSValidResCode } from './layout-rules'

const STORAGE_KEY = 'KeyboardMouseCoordination'
const COMPUTER_ID_LENGTH = 6

export const KMCS = {
  getOnlineDevices,
  getOfflineDevices: (layout: Layout | null): Layout => layout?.filter((entry) => !entry.isAwcEnable) ?? [],
  pcDataValid,

  getData(): Layout | null {
    if (isWeb) return null
    const text = localStorage.getItem(STORAGE_KEY)
    const layout = parseLayout(text)
    if (text !== null && !layout) logFrom('KMCS', 'getData')(`not a layout: ${text}`)
    return layout
  },

  setData(layout: Layout) {
    if (isWeb) return
    localStorage.setItem(STORAGE_KEY, JSON.stringify(layout))
    eventBus.emit(EVENT_BUS_ENUM.COORDINATION_POSATION_SAVE)
  },

  createdPCdata(): LayoutEntry {
    const deviceId = String(Storage.getItem('newDeviceId') ?? '').slice(0, COMPUTER_ID_LENGTH)
    return newEntry({ deviceId, deviceName: OsUtil.getHostName() || 'pc', deviceType: DeviceTypes.PC }, 0)
  },

  /** The computer, then the coordinating phone, then the coordinating tablet. It isn't stored. */
  resetData(): Layout {
    const devices = [DeviceType.PHONE, DeviceType.PAD].flatMap((deviceType) => {
      const device = deviceInPlace(deviceType)?.device
      return device?.cooperationSwitchState ? [device] : []
    })
    return [KMCS.createdPCdata(), ...devices.map((device, index) => entryOf(device, index + 1))]
  },

  /** At the page's start no device coordinates yet. A damaged layout, or another computer's, is thrown away. */
  initKMCSData() {
    const layout = KMCS.getData() ?? []
    const computer = KMCS.createdPCdata()
    const computers = layout.filter(isComputer)
    const isOwn = computers.length > 0 && computers.every(({ deviceId }) => deviceId === computer.deviceId)
    for (const entry of layout) {
      if (isComputer(entry)) entry.deviceName = computer.deviceName
      else entry.isAwcEnable = false
    }
    KMCS.setData(isOwn ? layout : [computer])
  },

  kmcsIsValid(checksTypePositions: boolean, layout?: Layout | null): KMCSValidResCode {
    return checkLayout(layout ?? KMCS.getData(), checksTypePositions)
  },

  haveType(type: DeviceType, layout?: Layout): boolean {
    return (layout ?? KMCS.getData() ?? []).some((entry) => typeOf(entry) === type)
  },

  kmcsIsNullOrEmpty: (): boolean => !KMCS.getData()?.length,
  createKmcsKey: (): void => KMCS.setData([]),

  /** The types of the online devices, from left to right. */
  getDevicePosition(): DeviceType[] {
    return KMCS.sortByX(getOnlineDevices(KMCS.getData())).flatMap((entry) => typeOf(entry) ?? [])
  },

  /** Puts the entries in the places that their types have in `order`, and stores them. */
  updataLocalConfig(layout: Layout, order: string[]) {
    for (const entry of layout) {
      const place = order.indexOf(typeOf(entry) ?? '')
      if (place >= 0) Object.assign(entry, { x: place, typePosition: place, locationSetTime: Date.now() })
    }
    KMCS.setData(layout)
  },

  // These change the layout in place.

  updateLocationSetTime(layout: Layout) {
    for (const entry of layout) entry.locationSetTime = Date.now()
  },

  resetTypePosition(layout: Layout) {
    for (const entry of layout) entry.typePosition = entry.x
  },

  updateXbyArrIndex(layout: Layout) {
    layout.forEach((entry, index) => (entry.x = index))
  },

  updateTypePostionByArrIndex(layout: Layout) {
    layout.forEach((entry, index) => (entry.typePosition = index))
  },

  /** For entries that came without their places. */
  init_TypePosition(layout: Layout) {
    layout.forEach((entry, index) => {
      if (entry.typePosition === undefined) entry.x ??= index
    })
    KMCS.updateTypePostionByArrIndex(layout)
  },

  sortByX: (layout: Layout) => layout.sort((a, b) => a.x - b.x),
  sortByTypePostion: (layout: Layout) => layout.sort((a, b) => a.typePosition - b.typePosition),
}

/** An online entry for a phone or tablet. */
export function entryOf(device: DeviceRecord, place: number): LayoutEntry {
  const { appMobileDeviceId: deviceId = '', mobileDeviceName: deviceName = '' } = device
  const deviceType = device.deviceType === DeviceType.PAD ? DeviceTypes.PAD : DeviceTypes.PHONE
  return newEntry({ deviceId, deviceName, deviceType }, place)
}

function newEntry(identity: Pick<LayoutEntry, 'deviceId' | 'deviceName' | 'deviceType'>, place: number): LayoutEntry {
  return {
    ...identity,
    screenHeight: screen.width,
    screenWidth: screen.height,
    x: place,
    isAwcEnable: true,
    isCursorFocus: false,
    isHorizontalScreen: false,
    isScreenOn: true,
    isUserSetLocation: true,
    locationSetTime: Date.now(),
    y: 0,
    typePosition: place,
  }
}

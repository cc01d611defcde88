/**
 * The layout of a coordination: in which order, from left to right, the devices' screens stand. The relay program and
 * the phones read and write the same entries.
 */
import { getJsonParse, isJsonObject } from '@/base/common/json'
import { DeviceType } from '@/protocol/common/vocabulary'

export enum DeviceTypes {
  UNKNOWN = 1,
  TV = 2,
  CAMERA = 4,
  VOICEBOX = 8,
  WATCH = 16,
  PHONE = 32,
  PC = 64,
  CAR_MACHINE = 128,
  PAD = 256,
}

/** @public */
export const PC_DEVICE_TYPE_TO_MOBILE_DEVICE_TYPE: Partial<Record<DeviceTypes, DeviceType>> = {
  [DeviceTypes.PHONE]: DeviceType.PHONE,
  [DeviceTypes.PAD]: DeviceType.PAD,
  [DeviceTypes.PC]: DeviceType.PC,
}

export interface LayoutEntry {
  /** The id of the phone's app, or the first characters of this computer's. */
  deviceId: string
  deviceName: string
  deviceType: DeviceTypes
  /** Holds the width, and `screenWidth` the height: the relay program expects them so. */
  screenHeight: number
  screenWidth: number
  /** The slot among the online entries, 0 to 2. */
  x: number
  /** The device takes part now: the entry is online. */
  isAwcEnable: boolean
  isCursorFocus: boolean
  isHorizontalScreen: boolean
  isScreenOn: boolean
  isUserSetLocation: boolean
  /** In ms since the epoch. */
  locationSetTime: number
  y: number
  /** The place that the device takes again when it comes back, 0 to 2. */
  typePosition: number
}

export type Layout = LayoutEntry[]

export const typeOf = (entry: LayoutEntry) => PC_DEVICE_TYPE_TO_MOBILE_DEVICE_TYPE[entry.deviceType]
export const isComputer = (entry: LayoutEntry) => entry.deviceType === DeviceTypes.PC

/** Null unless the text holds a list of objects. `kmcsIsValid` judges their fields. */
export function parseLayout(text: string | null): Layout | null {
  const list = getJsonParse(text)
  return Array.isArray(list) && list.every(isJsonObject) ? (list as unknown as Layout) : null
}

/**
 * Reads the program-wide switches, so that the settings pages show what the mirroring program is told. The store file
 * can be edited by hand: a value of another type counts as absent.
 */
import './stored-settings'
import { Storage } from '@/base/common/storage'

const WHEN_ABSENT = {
  mirrorPrivacyProtect: true,
  isAutoNetworkCheck: true,
  showInternetInfo: true,
  networkCompatibility: false,
  autoChangeReport: false,
  saveVideoSwitch: true,
}

export type SwitchKey = keyof typeof WHEN_ABSENT

export function storedSwitch(key: SwitchKey): boolean {
  const value = Storage.getItem(key)
  return typeof value === 'boolean' ? value : WHEN_ABSENT[key]
}

/** Whether this computer and its phones share one clipboard. Only Windows does. */
export const isClipboardShared = () => Number(Storage.getItem('pc_clipboard_switch') ?? 1) !== 0

/** The value if it is one of the choices. */
export const oneOf = <T>(choices: readonly T[], value: unknown) => choices.find((choice) => choice === value)

/** High speed or compatibility. */
export type EncodingMode = '0' | '1'

export const storedEncodingMode = (): EncodingMode => (String(Storage.getItem('encodingMode')) === '1' ? '1' : '0')

/** Whether the mirroring program decodes with the graphics card. It does until somebody decides otherwise. */
export function settleAcceleration(): boolean {
  if (oneOf([0, 1], Storage.getItem('openHardwareAcceleration')) === undefined) {
    Storage.setItem('openHardwareAcceleration', 1)
  }
  return Storage.getItem('openHardwareAcceleration') === 1
}

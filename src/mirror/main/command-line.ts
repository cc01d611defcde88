/** The mirroring program's command line: 34 arguments, 28 on macOS. The program reads them by their position. */
import { Storage } from '@/base/common/storage'
import { isv3flagFn } from '@/base/main/first-mirroring'
import { PathUtil } from '@/base/main/paths'
import { isClipboardShared, storedEncodingMode, storedSwitch } from '@/data/common/stored-switches'
import { displays } from '@/platform/main/displays'
import { isMac } from '@/platform/main/facts'
import type { Bounds } from '@/platform/main/windows'
import type { MirrorLaunchParams } from '../common/launch'

const DEFAULT_BOUNDS: Bounds = { x: 20, y: 20, height: 800, width: 1360 }

/** The browser doesn't reveal the system's handle of its windows. */
const NO_WINDOW_HANDLE = 0

const bit = (isOn: boolean) => (isOn ? 1 : 0)

export function mirrorArguments(appHashId: string, params: MirrorLaunchParams, bounds?: Bounds): string[] {
  return [
    params.ip,
    params.port,
    PathUtil.getMirrorScreenLogPath(),
    'com.quor.halvorn',
    params.deviceName,
    ...geometry(bounds),
    Storage.getItem('screen') || 'pixels:2',
    audioOutput(params.deviceId),
    Storage.getItem('top_mirror_window') ?? 'top_mirror_window:0',
    'show_touch_spot:0',
    appHashId,
    params.mirrorScreenPort,
    params.appMobileDeviceId,
    `pc_clipboard_switch:${bit(!isMac() && isClipboardShared())}`,
    params.product,
    `widthPixels:${params.widthPixels}`,
    `heightPixels:${params.heightPixels}`,
    `naviState:${params.naviState}`,
    `isUpdateV3:${isv3flagFn()}`,
    `isFirstInstall:${Storage.getItem('isv3flagFn')?.value ?? true}`,
    `winHandle:${NO_WINDOW_HANDLE}`,
    ...(isMac() ? [] : windowsArguments()),
    `room:${Storage.getItem('serverRoomLabel') ?? 'asia'}`,
    `country:${Storage.getItem('countryCode') ?? 'cn'}`,
    `lang:${Storage.getItem('currentLanguage') ?? 'en_US'}`,
    `clickTime:${params.clickTime}`,
  ].map(String)
}

function audioOutput(deviceId: string): string {
  const entries = Storage.getItem('no_audioStorage')
  const value = Array.isArray(entries) && entries.find((entry) => entry?.deviceId === deviceId)?.value
  return typeof value === 'string' ? value : 'no_audio:0'
}

/** In the screen's own pixels. A bound of 0 counts as missing. */
function geometry(bounds?: Bounds): number[] {
  const scale = isMac() ? 1 : displays.primary.scaleFactor || 1
  return (['x', 'y', 'height', 'width'] as const).map((side) => (bounds?.[side] || DEFAULT_BOUNDS[side]) * scale)
}

function windowsArguments(): unknown[] {
  return [
    `GpuAcc:${bit(Storage.getItem('openHardwareAcceleration') === 1)}`,
    `encodingMode:${storedEncodingMode()}`,
    `switchReportStatus:${bit(Number(Storage.getItem('reportGameSwitch')) === 1)}`,
    Storage.getItem('connectFlag') ?? '',
    `showInternetInfo:${bit(storedSwitch('showInternetInfo'))}`,
    `networkCompatibility:${bit(storedSwitch('networkCompatibility'))}`,
  ]
}

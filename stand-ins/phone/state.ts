/** What a stand-in phone knows about itself and how it behaves. Tests and the control line change both while it runs. */
import { picture } from './picture.ts'

export interface PhoneFacts {
  deviceType: 'phone' | 'pad'
  mobileDeviceId: string
  mobileDeviceName: string
  mobileBrand: string
  /** What `/base-info` tells beside the fields above. */
  baseInfo: Record<string, unknown>
  storage: { availableStorage: string; totalStorage: string; availableByte: number; totalByte: number }
  /** Version codes of the companion app and of the connection base. */
  appVersion: number
  baseVersion: number
  audioApps: { pkg: string; appName: string; icon: string; mute: boolean }[]
  tasks: { package: string; icon: string; foreground: boolean }[]
  /** As the computer has told them last. */
  audioSplitter?: boolean
  privacyProtect?: boolean
  files: Map<string, Buffer>
  /** What getprop prints. */
  properties: Record<string, string>
}

export interface PhoneBehaviour {
  /** The code of the `/version` answer: "0006" busy, "0007" locked, "0009" not authorised, "0010" declined. */
  versionAnswer: string
  /** HTTP status of a route, where it isn't 200. */
  status: Record<string, number>
  /** Milliseconds before each answer. */
  delay: number
  /** Takes everything and answers nothing, as a phone that has left the network. */
  silent: boolean
  /** Answers the computer's heartbeats. */
  heartbeats: boolean
  /** Closes the socket when the computer says "close". */
  obeysClose: boolean
  /** Answer to the request for mirroring: 1 granted, 0 and 2 not, 3 to 5 busy with something else. */
  mirrorAuthority: number
  /** Takes part in keyboard-and-mouse coordination. */
  coordination: boolean
  screenLocked: boolean
  /** False until the user has allowed this computer to debug. */
  debuggingAllowed: boolean
  companionInstalled: boolean
  /** How `am` answers when the activity or the portal service is started; empty when it succeeds. */
  activityError: string
  serviceError: string
  /** The portal service starts in the foreground only. */
  needsForeground: boolean
  /** The switch, "-V" or "-v", with which an install must be authorised; empty when any goes. */
  installSwitch: string
}

export const normalBehaviour: PhoneBehaviour = {
  versionAnswer: '0000',
  status: {},
  delay: 0,
  silent: false,
  heartbeats: true,
  obeysClose: true,
  mirrorAuthority: 1,
  coordination: true,
  screenLocked: false,
  debuggingAllowed: true,
  companionInstalled: true,
  activityError: '',
  serviceError: '',
  needsForeground: false,
  installSwitch: '-V',
}

export const PHOTO = '/storage/emulated/0/DCIM/Camera/IMG_20240501_101500.png'

const GB = 1024 ** 3
const icon = (...colour: [number, number, number]) => picture(48, 48, colour).toString('base64')

/** The version code of a companion app that the computer accepts. */
export const CURRENT_APP = 20029

export function createFacts(given: Partial<PhoneFacts> = {}): PhoneFacts {
  const deviceType = given.deviceType ?? 'phone'
  const isPad = deviceType === 'pad'
  const mobileDeviceName = given.mobileDeviceName ?? (isPad ? 'Stand-in Pad' : 'Stand-in T1')
  const mobileDeviceId = given.mobileDeviceId ?? `stand-in-${deviceType}-1`
  return {
    deviceType,
    mobileDeviceId,
    mobileDeviceName,
    mobileBrand: 'quor',
    baseInfo: {
      isLogin: false,
      openid: '',
      quorAccount: '',
      innerRoot: '/storage/emulated/0',
      widthPixels: isPad ? 1600 : 1080,
      heightPixels: isPad ? 2560 : 2400,
      isFoldScreen: false,
      naviState: '1',
      phoneBleId: isPad ? 'c3D4' : 'a1B2',
      bleId: isPad ? '02:00:00:00:00:02' : '02:00:00:00:00:01',
      netWorkFrequency: 5180,
      p2Pfrequency: 5745,
      androidVersion: '14',
      hasAlbumBackupInfo: false,
      pcIp: '127.0.0.1',
      product: isPad ? 'TP1' : 'T1',
      notePackageName: 'com.quor.notes',
      noteVersionCode: 5000,
      hasStoryPermission: true,
      phoneSsid: 'Stand-in network',
      vaid: `vaid-${mobileDeviceId}`,
    },
    storage: { availableStorage: '96', totalStorage: '256', availableByte: 96 * GB, totalByte: 256 * GB },
    appVersion: CURRENT_APP,
    baseVersion: 2322,
    audioApps: [
      { pkg: 'com.example.music', appName: 'Music', icon: icon(90, 60, 200), mute: false },
      { pkg: 'com.example.game', appName: 'Game', icon: icon(220, 120, 40), mute: true },
    ],
    tasks: [
      { package: 'com.example.game', icon: icon(220, 120, 40), foreground: true },
      { package: 'com.quor.tessfin', icon: icon(40, 120, 220), foreground: false },
      { package: 'com.example.music', icon: icon(90, 60, 200), foreground: false },
      { package: 'com.example.mail', icon: icon(40, 160, 90), foreground: false },
    ],
    files: new Map([[PHOTO, picture(640, 480, [70, 130, 180])]]),
    properties: {
      'ro.serialno': isPad ? 'STANDINPAD01' : 'STANDIN0001',
      'ro.product.brand': 'quor',
      'ro.product.model': isPad ? 'QP2401A' : 'Q2401A',
      'ro.quor.market.name': mobileDeviceName,
      'ro.quor.device.type': isPad ? 'tablet' : 'phone',
      'ro.build.version.sdk': '34',
      ...given.properties,
    },
    ...omit(given, 'properties'),
  }
}

function omit<T extends object, K extends keyof T>(record: T, key: K): Omit<T, K> {
  const { [key]: _left, ...rest } = record
  return rest
}

/**
 * The phone's answer to the start message, which ends with both sides knowing of each other's apps: the helper programs
 * hear which ports lead to the phone's apps, and the phone hears which of them are ready.
 */
import { errorText } from '@/base/common/error-text'
import { isJsonObject } from '@/base/common/json'
import { eventBus } from '@/base/event-bus'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { APP_NAME, APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import type { HelperChannel } from '../device/helper-channels'

/** An app on the phone. What else the phone tells of it goes on to the helper programs. */
interface PhoneApp {
  appName: APP_NAME
  port: number
  isSupported?: boolean
  [more: string]: unknown
}

interface StartFacts {
  /** Whether the phone takes part. */
  shadowLikeEnable?: boolean | 'true' | 'false'
  mobileDeviceInfo?: { mobileDeviceId?: string; [more: string]: unknown }
  appInfo?: PhoneApp[]
}

export interface StartAnswer {
  type: APP_PROCESS_EVENT_NAME.START_UP | string
  data?: StartFacts
}

/** Over USB an app is reached at the device's base port plus this offset. */
const FORWARDED_AT = new Map<string, number>([
  [APP_NAME.XDFS, 2],
  [APP_NAME.ANYWHERE_CONTROL, 3],
  [APP_NAME.SUPER_CLIPBOARD, 3],
])

const log = logFrom('connect-websocket-message-handler', 'SHADOW_LIKE')

/** Never throws: a malformed answer from the phone is logged and ignored. */
export async function takeStartAnswer(mobileDevice: MobileDevice, answer: StartAnswer) {
  try {
    const { type, data = {} } = answer
    const isEnabled = String(data.shadowLikeEnable)
    log(`shadowLikeEnable: ${isEnabled}`)
    const isStart = type === APP_PROCESS_EVENT_NAME.START_UP
    if (isStart && isEnabled === 'true') await introduce(mobileDevice, data)
    else if (isStart || isEnabled === 'false') withdrawCoordination(mobileDevice)
  } catch (error) {
    log(errorText(error))
  }
}

function withdrawCoordination(mobileDevice: MobileDevice) {
  mobileDevice.device.cooperationSwitchState = undefined
  mobileDevice.isNeedAutoKMCS = false
  show(mobileDevice.device)
}

const show = (device: DeviceRecord) => ConnectionStore.updateDevice(device)

async function introduce(mobileDevice: MobileDevice, { mobileDeviceInfo, appInfo }: StartFacts) {
  const { device, quorScreenServer } = mobileDevice
  const mobileDeviceId = mobileDeviceInfo?.mobileDeviceId || device.appMobileDeviceId || ''
  device.appMobileDeviceId = mobileDeviceId
  device.cooperationSwitchState ??= false
  mobileDevice.onStateChanged()
  if (mobileDeviceId && device.mobileDeviceId === quorScreenServer.deviceId) {
    quorScreenServer.sendMsg(APP_PROCESS_EVENT_NAME.ON_UPDATA_MOBILE_DEVICE_ID, { mobileDeviceId })
  }
  const apps = Array.isArray(appInfo) ? appInfo.filter(isJsonObject) : []
  const isRefused = apps.some(({ appName, isSupported }) => appName === APP_NAME.ANYWHERE_CONTROL && !isSupported)
  if (isRefused) device.cooperationSwitchState = undefined
  show(device)

  const notice = connectedNotice(mobileDevice, mobileDeviceInfo, reachableApps(apps, device))
  log(`${APP_PROCESS_EVENT_NAME.ON_MOBILE_DEVICE_CONNECTED}: ${JSON.stringify(notice)}`)
  const state = await tellHelpers(mobileDevice, notice)
  // The helpers may take seconds, in which the phone may have gone.
  if (!mobileDevice.ws) return
  const ready = { type: APP_PROCESS_EVENT_NAME.READY, data: { state } }
  mobileDevice.sendMessage(MESSAGE_EVENT_TYPE.SHADOW_LIKE + JSON.stringify(ready))
  if (mobileDevice.keyboardMouseCoordinationServer) awaitPhoneApp(mobileDevice.keyboardMouseCoordinationServer)
  eventBus.emit('helpers:device-ready', mobileDevice)
}

function reachableApps(apps: PhoneApp[], { connectFlag, port }: DeviceRecord): PhoneApp[] {
  if (connectFlag !== CONNECT_MODE.USB) return apps
  const base = port ?? ConnectionConstants.connectionServerPort
  return apps.map((app) => {
    const offset = FORWARDED_AT.get(app.appName)
    return offset ? { ...app, port: base + offset } : app
  })
}

function connectedNotice(mobileDevice: MobileDevice, info: StartFacts['mobileDeviceInfo'], appInfo: PhoneApp[]) {
  const { device, quorScreenServer } = mobileDevice
  const isPad = device.deviceType === DeviceType.PAD
  const otherType = isPad ? DeviceType.PHONE : DeviceType.PAD
  const other = MobileDeviceManager.getMobileDevice({ deviceType: otherType })?.device
  return {
    mobileDeviceInfo: { ...info, ip: other ? other.pcIp : '127.0.0.1', mobileDeviceIp: device.ip },
    pc_current_biz_info: { quorScreen: { isRunning: !isPad && quorScreenServer.runningStatus === 'STARTED' } },
    connectedOtherMobileDevice: other?.appMobileDeviceId
      ? [
          {
            type: other.deviceType ?? otherType,
            mobileDeviceId: other.appMobileDeviceId,
            mobileDeviceName: other.mobileDeviceName ?? '',
            ip: device.pcIp,
          },
        ]
      : [],
    appInfo,
  }
}

/** Tells the helpers one by one. A missing helper doesn't hold the phone up. */
async function tellHelpers(mobileDevice: MobileDevice, notice: object) {
  const isReady = async (name: string, helper: HelperChannel | undefined) => {
    try {
      await helper?.invoke(APP_PROCESS_EVENT_NAME.ON_MOBILE_DEVICE_CONNECTED, notice)
      return true
    } catch (error) {
      log(`${name} readyRes err: ${errorText(error)}`)
      return false
    }
  }
  return {
    relay: await isReady('relay', mobileDevice.keyboardMouseCoordinationServer),
    xdfsServer: await isReady('xdfsServer', mobileDevice.xdfsApplicationServer),
    xdfsClient: await isReady('xdfsClient', mobileDevice.xdfsApplicationClient),
  }
}

/** All devices share one relay, and only the device that asked last waits for its answer. */
const waiting = new WeakMap<HelperChannel, () => void>()

function awaitPhoneApp(relay: HelperChannel) {
  waiting.get(relay)?.()
  const stop = relay.on(APP_PROCESS_EVENT_NAME.ON_PHONE_BIZ_APP_CONNECTED, (payload) => {
    stop()
    eventBus.emit('helpers:phone-app-connected', payload)
  })
  waiting.set(relay, stop)
}

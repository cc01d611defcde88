/**
 * The start message: tells a newly connected phone which apps this computer offers it (files, mouse and keyboard, clip
 * board), and gives the helper programs behind them what they need to begin.
 */
import { ConnectionStrategy } from '../modes/connection-strategy'
import { errorText } from '@/base/common/error-text'
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { maskHostName } from '@/base/common/phone-brand'
import { Storage } from '@/base/common/storage'
import { isClipboardShared } from '@/data/common/stored-switches'
import { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { APP_NAME, APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { DeviceType } from '@/protocol/common/vocabulary'
import { getLoginAccount } from '../services/account'
import { OsUtil } from '../services/computer'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from './device-registry'
import { logFrom } from '../log'
import type { MobileDevice } from './mobile-device'
import { getApplicationKey } from '@/base/random'
import type { HelperChannel } from './helper-channels'

export interface AnnouncedApp {
  appName: APP_NAME
  port: number
  version: number
  switchEnable?: boolean
}

const RELAY_VERSION = 100
const XDFS_VERSION = 3

const log = logFrom('MobileDevice', 'initApplications')
const getNickName = () => ConnectionStore.getUserInfo()?.nickName || ''

/** The start-up parameters of the helper programs. A Mac has none of those that use more than the folder. */
export function createApplicationInitData(isMac: boolean, xdfsPath: string) {
  if (isMac) return { pcDeviceId: '', key: '', iv: '', deviceName: '', nickName: '', xdfsPath }
  return {
    pcDeviceId: (Storage.getItem('newDeviceId') ?? '').slice(0, 6),
    ...getApplicationKey(),
    deviceName: OsUtil.getHostName(),
    nickName: getNickName(),
    xdfsPath,
  }
}

/** Starts the device's helper programs one by one, and announces those that run to the phone. */
export async function initApplications(mobileDevice: MobileDevice) {
  const appInfo: AnnouncedApp[] = []
  log(`parameters: ${JSON.stringify(mobileDevice.applicationInitData)}`)
  try {
    const isServerReady = await begin(mobileDevice, mobileDevice.xdfsApplicationServer)
    const isClientReady = await begin(mobileDevice, mobileDevice.xdfsApplicationClient)
    if (isServerReady && isClientReady) {
      appInfo.push({ appName: APP_NAME.XDFS, port: ConnectionConstants.XDFS_PC_PORT, version: XDFS_VERSION })
    }
    await beginCoordination(mobileDevice, appInfo)
    mobileDevice.appInfo = appInfo
    log(`apps: ${appInfo.length}`)
    sendStartMessage(mobileDevice)
  } catch (error) {
    log(errorText(error))
  }
}

/** A missing channel has nothing to start, which is no failure. */
async function begin(mobileDevice: MobileDevice, channel: HelperChannel | undefined): Promise<boolean> {
  try {
    await channel?.open()
    channel?.sendMsg(APP_PROCESS_EVENT_NAME.ON_STARTUP_PARAMENTS, mobileDevice.applicationInitData)
    return true
  } catch (error) {
    log(`open failed: ${errorText(error)}`)
    return false
  }
}

async function beginCoordination(mobileDevice: MobileDevice, appInfo: AnnouncedApp[]) {
  const { keyboardMouseCoordinationServer: relay, device } = mobileDevice
  try {
    await relay?.open()
    relay?.sendMsg(APP_PROCESS_EVENT_NAME.ON_STARTUP_PARAMENTS, mobileDevice.applicationInitData)
  } catch (error) {
    log(`relay open failed: ${errorText(error)}`)
    const params = { fail_type: '5', fail_reason: errorText(error) }
    return sendTask({ eventId: CONNECT_DATA_ANALYTICS_SINGLE_EVENT.SEVER_START_FAILED, params })
  }
  // The programs may take seconds to start, in which the device may have gone.
  if (!mobileDevice.ws) return
  // All devices share the relay, and the latest answers for them.
  relay?.removeRPC(APP_PROCESS_EVENT_NAME.GET_PC_STATE)
  relay?.registerRPC(APP_PROCESS_EVENT_NAME.GET_PC_STATE, (payload) => getPcState(mobileDevice, payload))
  if (device.deviceType === DeviceType.PAD) device.cooperationSwitchState = false
  ConnectionStore.updateDevice(device)
  const port = ConnectionConstants.RELAY_PC_PORT
  appInfo.push(
    { appName: APP_NAME.ANYWHERE_CONTROL, port, version: RELAY_VERSION },
    {
      appName: APP_NAME.SUPER_CLIPBOARD,
      switchEnable: !mobileDevice.isMac && isClipboardShared(),
      port,
      version: RELAY_VERSION,
    },
  )
}

export function sendStartMessage(mobileDevice: MobileDevice) {
  const { device, appInfo, applicationInitData } = mobileDevice
  if (!appInfo.length) return
  const clipboard = appInfo.find(({ appName }) => appName === APP_NAME.SUPER_CLIPBOARD)
  if (clipboard) clipboard.switchEnable = !mobileDevice.isMac && isClipboardShared()
  const pcInfo = {
    ip: device.pcIp || ConnectionStrategy.getInstance().moduleStatus.pcIp[0] || '',
    pcDeviceId: applicationInitData.pcDeviceId,
    pcDeviceName: maskHostName(OsUtil.getHostName()),
    key: applicationInitData.key,
    iv: applicationInitData.iv,
    accountOpenId: getLoginAccount(),
    accountName: getNickName(),
    connectType: device.connectFlag,
  }
  const message = { type: APP_PROCESS_EVENT_NAME.START_UP, data: { version: 1, pcInfo, appInfo } }
  mobileDevice.sendMessage(MESSAGE_EVENT_TYPE.SHADOW_LIKE + JSON.stringify(message))
}

/** What the relay asks about this computer, for the device that it names. */
function getPcState(mobileDevice: MobileDevice, payload: string) {
  const mobileDeviceId = readMobileDeviceId(payload)
  const asked = mobileDeviceId ? MobileDeviceManager.getMobileDevice({ mobileDeviceId }) : mobileDevice
  const deviceType = asked?.device.deviceType ?? mobileDevice.device.deviceType
  const isRunning = deviceType !== DeviceType.PAD && asked?.quorScreenServer.runningStatus !== 'STOPPED'
  return {
    clipboardSwitchEnable: !mobileDevice.isMac && isClipboardShared(),
    pc_current_biz_info: { quorScreen: { isRunning } },
    pcInfo: { ...mobileDevice.applicationInitData, nickName: getNickName() },
  }
}

function readMobileDeviceId(payload: string): string | undefined {
  try {
    return (JSON.parse(payload) as { mobileDeviceId?: string } | null)?.mobileDeviceId
  } catch (error) {
    log(`getPcState: ${errorText(error)}`)
  }
}

interface RelayState {
  mobileDeviceId?: string
  keyMouseCooperation?: { inService?: boolean }
}

/** Notices when the relay has ended the coordination with this device, so that its card shows it. */
export function followCoordination(mobileDevice: MobileDevice) {
  const { device } = mobileDevice
  mobileDevice.cancelOnStateChanged?.()
  mobileDevice.cancelOnStateChanged = mobileDevice.keyboardMouseCoordinationServer?.on(
    `${APP_PROCESS_EVENT_NAME.ON_STATE_CHANGED}:${device.appMobileDeviceId}`,
    (text) => {
      const state = JSON.parse(text) as RelayState
      if (!state.mobileDeviceId || state.keyMouseCooperation?.inService || !device.cooperationSwitchState) return
      device.cooperationSwitchState = false
      ConnectionStore.updateDevice(device)
    },
  )
}

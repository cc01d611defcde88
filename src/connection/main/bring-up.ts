/**
 * Makes a phone at the cable ready for the window's connect procedure: starts its companion app, leads its ports to
 * this computer, and asks whether the app is new enough. The window hears of each step, for the record of the attempt.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { maskHostName } from '@/base/common/phone-brand'
import { CONNECT_STEPS, type ConnectStep } from '@/protocol/common/connect-steps'
import { ConnectionErrorCode, newErrorX } from '@/protocol/common/connection-error'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import type { UsbBringUp } from '@/protocol/common/main-channels'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { isDeviceNotFound } from './adb/fail-error'
import { ConnectionMainUtil } from './connection-main-util'
import type { DeviceManager } from './device-manager'
import { log } from './device-manager-log'
import { checkPhoneVersion, VersionUnknown } from './version-check'

/** In ms. */
export const BRING_UP_TIMES = {
  /** The phone's servers need a moment after they were started. */
  beforeVersion: 1000,
}

const COMPANION = 'com.quor.tessfin'
const COMPANION_INTENT = {
  action: 'quor.intent.action.TESSFIN_INTENT',
  /** Starts a new task. */
  flags: 0x10000000,
  extras: { intent_from: 1104 },
}

const { connectionServerPort, mirrorServcerPort, XDFS_MOBILE_DEVICE_PORT, RELAY_MOBILE_DEVICE_PORT } =
  ConnectionConstants
/** The phone's ports, in the order of the local ports that are forwarded to them. */
const FORWARDED = [connectionServerPort, mirrorServcerPort, XDFS_MOBILE_DEVICE_PORT, RELAY_MOBILE_DEVICE_PORT]
const REVERSED = [ConnectionConstants.XDFS_PC_PORT, ConnectionConstants.RELAY_PC_PORT]

/** Resolves when the phone is ready to be connected. Rejects with a reason that the window knows. */
export function startConnect(manager: DeviceManager, request: UsbBringUp): Promise<void> {
  return manager.addConnectJob(() => startConnectImpl(manager, request))
}

async function startConnectImpl(manager: DeviceManager, request: UsbBringUp) {
  const { device } = request
  try {
    await startCompanion(manager, device)
    await startPortalService(manager, request)
    await leadPorts(manager, device.id)
    await wait(BRING_UP_TIMES.beforeVersion)
    await checkVersion(manager, request)
  } catch (error) {
    log(`bring-up of ${device.id} failed: `, error)
    tellWindow(manager, device, error as Error)
    throw error
  }
}

function reportStep(manager: DeviceManager, step: ConnectStep, result: 'OK' | 'FAILED') {
  manager.report(ConnectionRendererEvent.CONNECT_BURIED_POINT, step, result)
}

/** Carries the step out and reports how it ended. */
async function reported(manager: DeviceManager, step: ConnectStep, work: () => Promise<void>) {
  try {
    await work()
  } catch (error) {
    reportStep(manager, step, 'FAILED')
    throw error
  }
  reportStep(manager, step, 'OK')
}

async function startCompanion(manager: DeviceManager, device: AdbDeviceEntry) {
  const isInstalled = await manager.adb.isInstalled(device.id, COMPANION)
  reportStep(manager, CONNECT_STEPS.ADB_IS_INSTALLED, isInstalled ? 'OK' : 'FAILED')
  if (!isInstalled) throw new Error('NO_BROLANE')

  log(`phone brand: ${device.brand}`)
  await reported(manager, CONNECT_STEPS.ADB_START_PHONE_BROLANE, () =>
    manager.adb.startActivity(device.id, COMPANION_INTENT),
  ).catch((error) => {
    manager.report(ConnectionRendererEvent.USB_STARTACTIVITY_FAILED, device)
    throw error
  })
}

async function startPortalService(manager: DeviceManager, { device, token, account, connectionId }: UsbBringUp) {
  const start = (foreground: 0 | 1) =>
    manager.adb.startService(device.id, {
      component: `${COMPANION}/.service.AdbPortalService`,
      extras: {
        from: 'pc',
        foreground,
        pc_name: maskHostName(ConnectionMainUtil.getInstance().getHostName()),
        token,
        user_name: account,
        connectionId,
      },
    })
  await reported(manager, CONNECT_STEPS.ADB_START_PHONE_SERVICE, () => start(0).catch(() => start(1))).catch(
    (error) => {
      throw newErrorX(ConnectionErrorCode.startServerFailed, error)
    },
  )
}

async function leadPorts(manager: DeviceManager, serial: string) {
  const { adb } = manager
  const base = manager.getPort(serial)
  await reported(manager, CONNECT_STEPS.ADB_START_PHONE_MAPPING, async () => {
    for (const [index, port] of FORWARDED.entries()) {
      await adb.forward(serial, `tcp:${base + index}`, `tcp:${port}`)
      manager.setCurrentPort(base)
    }
  }).catch((error) => {
    throw newErrorX(ConnectionErrorCode.startForwardFailed, error)
  })
  await logList('forwards', adb.listForwards(serial))
  // The reversed ports serve only files and coordination, so the connection goes on without them.
  for (const port of REVERSED) {
    await adb.reverse(serial, `tcp:${port}`, `tcp:${port}`).catch((error) => log(`reverse of ${port} failed: `, error))
  }
  await logList('reverses', adb.listReverses(serial))
}

async function logList(name: string, list: Promise<string[]>) {
  try {
    log(`${name}: ${(await list).join(', ')}`)
  } catch (error) {
    log(`${name} can't be listed: `, error)
  }
}

async function checkVersion(manager: DeviceManager, request: UsbBringUp) {
  const { needsUpdate, updateFiles, versionCode } = await checkPhoneVersion(manager.getCurrentPort(), request).catch(
    (error) => {
      if (error instanceof VersionUnknown) reportStep(manager, CONNECT_STEPS.GET_VERSION, 'FAILED')
      throw error
    },
  )
  if (needsUpdate) {
    if (updateFiles) manager.updateFiles = updateFiles
    throw new Error('NEED_UPDATE')
  }
  manager.report(ConnectionRendererEvent.PHONE_VER_CODE, versionCode ?? null)
  reportStep(manager, CONNECT_STEPS.GET_VERSION, 'OK')
}

/** Some failures have a page of their own in the window. */
function tellWindow(manager: DeviceManager, device: AdbDeviceEntry, error: Error) {
  const { message } = error
  if (message === 'NEED_UPDATE') {
    const { NEED_UPDATE_BROLANE_ACTION } = ConnectionRendererEvent
    manager.report(NEED_UPDATE_BROLANE_ACTION, device, manager.getPort(device.id), manager.updateFiles)
    reportStep(manager, CONNECT_STEPS.NEED_UPGRADE, 'OK')
  } else if (message.startsWith('Not found;')) {
    manager.report(ConnectionRendererEvent.NEED_UNLOCK_ACTION, device)
  } else if (message === 'NEED_UNLOCK') {
    manager.report(ConnectionRendererEvent.NEED_UNLOCK_ACTION, device)
    reportStep(manager, CONNECT_STEPS.PHONE_LOCK, 'OK')
  } else if (message === 'PHONE_NEED_TO_AUTHORIZE') {
    manager.report(ConnectionRendererEvent.PHONE_NEED_TO_AUTHORIZE_ACTION, device)
  } else if (isDeviceNotFound(error)) {
    manager.report(ConnectionRendererEvent.NEED_UNLOCK_ACTION, device)
    void manager.restart()
  }
}

/** Installs packages on a phone over adb, and sends files to its connection server. */
import { openAsBlob } from 'node:fs'
import { join } from 'node:path'
import { is_quor } from '@/base/common/phone-brand'
import { appPaths } from '@/platform/main/app-paths'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { CONNECT_FAIL_ERROR_CODE } from '@/protocol/common/failure-codes'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import type { AdbClient } from './adb/adb-client'
import { readBrand } from './device-facts'
import type { DeviceManager } from './device-manager'
import { log } from './device-manager-log'
import { getInstallArgs } from './install-args'

export async function startInstallPro({ adb }: DeviceManager, serial: string, apk: string) {
  await install(adb, serial, apk, await authorisationFor(adb, serial))
}

/** Installs the package that comes with the program. @public */
export async function startInstall(manager: DeviceManager, serial: string) {
  const { adb } = manager
  const authorisation = await authorisationFor(adb, serial)
  try {
    await install(adb, serial, join(appPaths.exeDir, 'static', 'ql.apk'), authorisation)
  } catch (error) {
    const { INSTALL_APK_FAIL } = CONNECT_FAIL_ERROR_CODE
    if (!authorisation) manager.report(ConnectionRendererEvent.CONNECT_BURIED_POINT, INSTALL_APK_FAIL)
    throw error
  }
}

export const installApk = (manager: DeviceManager, { id }: AdbDeviceEntry) => startInstall(manager, id)

/** The maker's phones take a package only with an argument that authorises it. */
async function authorisationFor(adb: AdbClient, serial: string): Promise<string | undefined> {
  return is_quor(readBrand(await adb.getProperties(serial))) ? getInstallArgs(adb, serial) : undefined
}

/** The letter that names the authorisation differs between phones. */
async function install(adb: AdbClient, serial: string, apk: string, authorisation: string | undefined) {
  if (!authorisation) return adb.install(serial, { apk })
  try {
    await adb.install(serial, { apk, args: [`-V${authorisation}`] })
  } catch (error) {
    log('install failed and try again: ', error)
    await adb.install(serial, { apk, args: [`-v${authorisation}`] })
  }
}

/** Posts the file's bytes and returns the response body. */
export async function uploadSimpleFile(path: string, url: string): Promise<string> {
  const response = await fetch(url, { method: 'POST', body: await openAsBlob(path) })
  if (response.status !== 200) throw new Error('[devicemanager]  uploadSimpleFile response failed ')
  return response.text()
}

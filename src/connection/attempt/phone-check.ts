/** Asks a phone that is to be connected whether its apps are new enough, and what device it is. */
import { errorText } from '@/base/common/error-text'
import { eventBus } from '@/base/event-bus'
import { CONNECT_STEPS } from '@/protocol/common/connect-steps'
import { newErrorX, ConnectionErrorCode } from '@/protocol/common/connection-error'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { OsUtil } from '../services/computer'
import { transformBleId } from '../device/device-texts'
import { httpClient } from '../services/http-client'
import { recordStep } from './attempt-reports'
import { httpRequest } from './http-request'
import { logFrom } from '../log'
import { DONE, introduceComputer, ROUTER, type BaseInfo, type PhoneAnswer } from '../device/phone-server'

/**
 * Puts two questions to a phone's server before a connection is made, both through a
 * `PhoneAddress`. `checkVersion` sends a single request and passes on the phone's own answer when
 * it declines. `checkBaseInfo` goes through `httpRequest`, with its repeated tries, and wraps each
 * failure in one error code. What the phone tells is written into the caller's record by
 * `takeBaseInfo`, which the websocket checks use as well.
 */
const VERSION_TIMEOUT_MS = 4000
const BASE_INFO_TIMEOUT_MS = 2000

/** The version check fails with this string when the phone's apps must be upgraded first. */
export const NEED_UPDATE = 'NEED UPDATE'

/** Whether the phone can't be connected because its screen is locked. */
export function isScreenLocked(answer: unknown): answer is PhoneAnswer {
  // Takes anything that was thrown: null becomes an empty object, and a string such as
  // `NEED_UPDATE` has neither field, so both give false.
  const { code, msg } = (answer ?? {}) as Partial<PhoneAnswer>
  return code === ConnectionErrorCode.screenLocked || msg === 'screenLocked'
}

interface PhoneVersions {
  /** The versions of the companion app and of the phone's connection base. */
  brolaneVersionCode?: number | string
  pellgraveVersionCode?: number | string
}

/** How the current attempt reaches the phone. */
export interface PhoneAddress {
  baseUrl: string
  /**
   * Sent as a header by `checkBaseInfo`; `checkVersion` doesn't use it.
   */
  token: string
  /**
   * Ends a running request, and also keeps `recordStep` from recording its result.
   */
  signal?: AbortSignal
}

/** Fails with the phone's answer when the phone declines, and with `NEED_UPDATE` after offering an upgrade. */
export async function checkVersion(address: PhoneAddress, connectionId: string, isAutoConnect: boolean | undefined) {
  const log = logFrom('websocket-manager', 'checkVersion')
  try {
    const response = await (
      await httpClient()
    ).post<PhoneAnswer<PhoneVersions>>(
      address.baseUrl + ROUTER.version,
      {
        version: '2.0.0',
        brolaneVersionCode: ConnectionConstants.UPGRADE.BROLANE_MIN_VERSION,
        timestamp: Date.now(),
        connectionId,
        isAutoConnect: Boolean(isAutoConnect),
      },
      { timeout: VERSION_TIMEOUT_MS, signal: address.signal },
    )
    if (response.status !== 200) throw `/version request failed : response.status is ${response.status}`
    const answer = response.data
    log(`check version response: ${JSON.stringify(answer)}`)
    // Throws the answer itself, not an Error, so that `isScreenLocked` and the callers can still
    // read its `code` and `msg`.
    if (answer?.code !== DONE) throw answer
    if (!answer.data) throw new Error('no versions in the answer')
    const packages = packagesToUpgrade(answer.data)
    if (!packages.length) return
    log('mobile device brolane version is avaliable')
    // Comes before the throw because `NEED_UPDATE` is a bare string: listeners learn the packages
    // and the phone's address only from this event.
    eventBus.emit('phone-apps-outdated', packages, address.baseUrl)
    throw NEED_UPDATE
  } catch (error) {
    log(`catch error: ${errorText(error)}`)
    throw error
  }
}

/** The packages that must be upgraded before the phone can be used. A missing version needs no upgrade. */
function packagesToUpgrade({ brolaneVersionCode, pellgraveVersionCode }: PhoneVersions): string[] {
  const { enbale_upgrade, UPGRADE } = ConnectionConstants
  // A missing version becomes NaN. Each comparison with NaN is false, so neither package is then
  // asked for.
  const app = Number.parseInt(String(brolaneVersionCode), 10)
  const base = Number.parseInt(String(pellgraveVersionCode), 10)
  const log = logFrom('phone version')
  log(`brolane: ${brolaneVersionCode},pellgrave: ${pellgraveVersionCode}`)
  log(`limits: ${JSON.stringify(UPGRADE)}`)
  // The exceptions are looked up by the app's version alone, but they spare the connection base
  // from the upgrade too.
  if (!enbale_upgrade || UPGRADE.EXCEPTION_VERSION.includes(app)) return []
  // A base below the lower limit is left alone, as it can't be upgraded this way. The lower limit
  // itself counts as upgradable, the upper one as new enough.
  const isBaseOld = base >= UPGRADE.CAN_UPGRADE_PELLGRAVE_MIN_VERSION && base < UPGRADE.PELLGRAVE_MIN_VERSION
  const isAppOld = app < UPGRADE.BROLANE_MIN_VERSION
  // The base comes before the app. The tests rely on this order: app 20028 with base 2000 gives
  // both files, the base's first.
  return [
    ...(isBaseOld ? [UPGRADE.PELLGRAVE_UPGRADE_FILEPATH] : []),
    ...(isAppOld ? [UPGRADE.BROLANE_UPGRADE_FILEPATH] : []),
  ]
}

/** Fills the record with what the phone tells about itself. */
export async function checkBaseInfo(address: PhoneAddress, record: DeviceRecord): Promise<DeviceRecord> {
  const log = logFrom('websocket-manager', 'checkBaseInfo')
  try {
    // The timeout holds for each transport in each try, so a silent phone can take 3 × 3 × 2000
    // ms, so 18 seconds, before this fails.
    const answer = await httpRequest<PhoneAnswer<BaseInfo>>(address.baseUrl + ROUTER.baseinfo, {
      headers: { token: address.token },
      timeout: BASE_INFO_TIMEOUT_MS,
      data: {
        ...introduceComputer(OsUtil.getPcName() || OsUtil.getHostName()),
        isAutoConnect: Boolean(record.autoConnect),
      },
      signal: address.signal,
    })
    log(`check base response: ${JSON.stringify(answer)}`)
    if (answer?.code !== DONE) throw new Error(JSON.stringify(answer))
    if (!answer.data) throw new Error('no base info in the answer')
    // Changes the caller's record in place; the record returned below is that same object.
    takeBaseInfo(record, answer.data)
    log(`phone: ${JSON.stringify(record)} `)
    // Comes after the record is filled, so an error while filling it is recorded as FAILED and not
    // as OK first.
    recordStep(address, CONNECT_STEPS.GET_BASEINFO, 'OK')
    return record
  } catch (error) {
    log(`checkBaseInfo error: ${errorText(error)}`)
    recordStep(address, CONNECT_STEPS.GET_BASEINFO, 'FAILED')
    throw newErrorX(ConnectionErrorCode.baseinfoFailed, error)
  }
}

/** Some phones send an id as a number. Ids are stored and compared as strings. */
const asId = (id: unknown) => (typeof id === 'string' || typeof id === 'number' ? String(id) : undefined)

export function takeBaseInfo(record: DeviceRecord, info: BaseInfo) {
  // An empty or missing name from the phone leaves the name that the record already has.
  const mobileDeviceName = info.mobileDeviceName || record.mobileDeviceName
  for (const entry of [record.wlan, record.ble]) {
    if (!entry) continue
    entry.deviceName = mobileDeviceName
    // Fills in only a missing type, whereas the name above replaces the entry's old one.
    entry.deviceType ??= record.deviceType
  }
  // `Object.assign` copies undefined as well, so a fact which the phone leaves out clears the
  // record's older value. `naviState` comes down to two values: null, missing, 0 and '0' give '0',
  // anything else gives '1'. Over USB the phone's view of the computer's address is ignored in
  // favour of the loopback address.
  Object.assign(record, {
    totalStorage: info.totalStorage,
    availableStorage: info.availableStorage,
    availableByte: info.availableByte,
    totalByte: info.totalByte,
    isLogin: info.isLogin,
    openid: asId(info.openid),
    quorAccount: info.quorAccount,
    model: info.mobileDeviceName,
    brand: info.mobileBrand,
    innerRoot: info.innerRoot,
    widthPixels: info.widthPixels,
    heightPixels: info.heightPixels,
    isFoldScreen: info.isFoldScreen,
    naviState: String(info.naviState ?? '0') === '0' ? '0' : '1',
    bleId: transformBleId(String(info.phoneBleId ?? '')),
    bleIdOrignal: asId(info.bleId) ?? '',
    mobileDeviceId: asId(info.mobileDeviceId),
    device_id: asId(info.mobileDeviceId),
    netWorkFrequency: info.netWorkFrequency,
    p2Pfrequency: info.p2Pfrequency,
    androidVersion: info.androidVersion,
    hasAlbumBackupInfo: Boolean(info.hasAlbumBackupInfo),
    mobileDeviceName,
    pcIp: record.connectFlag === CONNECT_MODE.USB ? '127.0.0.1' : info.pcIp || '',
    product: info.product || '',
    notePackageName: info.notePackageName || '',
    noteVersionCode: info.noteVersionCode || '',
    fileManageAuth: info.hasStoryPermission || false,
    phone_ssid: info.phoneSsid || '',
    vaid: asId(info.vaid),
  } satisfies DeviceRecord)
}

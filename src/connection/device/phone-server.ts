/** The HTTP routes of a connected phone's connection server. */
import { errorText } from '@/base/common/error-text'
import { Storage } from '@/base/common/storage'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { accountFacts } from '../services/account'
import { OsUtil } from '../services/computer'
import { httpClient } from '../services/http-client'
import { logFrom } from '../log'
import { generatorToken } from '@/base/random'

export const ROUTER = {
  version: '/version',
  baseinfo: '/base-info',
  ws: '/ws/heart-beat',
  installapk: '/install-apk',
  test: '/test',
  app_audio_request: '/app_audio_request',
} as const

const TEST_TIMEOUT_MS = 3000
const BASE_INFO_TIMEOUT_MS = 10_000

/** The envelope of every JSON answer. */
export interface PhoneAnswer<Data = undefined> {
  code: string
  msg?: string
  data?: Data
}
export const DONE = '0000'

/** A device's storage, screen, account and versions, as `/base-info` tells them. */
export interface BaseInfo extends Omit<DeviceRecord, 'naviState' | 'mobileDeviceName'> {
  mobileDeviceName?: string
  mobileBrand?: string
  naviState?: string | number
  phoneBleId?: string | number
  phoneSsid?: string
  hasStoryPermission?: boolean
}

export const addressOf = ({ ip, port }: DeviceRecord) =>
  `http://${ip}:${port ?? ConnectionConstants.connectionServerPort}`

/** What the phone is told of this computer when it is asked about itself. */
export const introduceComputer = (pc_name: string) => ({
  pc_name,
  pcDeviceId: Storage.getItem('newDeviceId'),
  ...accountFacts(),
})

/** Whether a phone that has gone silent can still be reached. */
export async function testPhone(device: DeviceRecord): Promise<'TEST_SUCC'> {
  const { status } = await (await httpClient()).get(addressOf(device) + ROUTER.test, { timeout: TEST_TIMEOUT_MS })
  if (status !== 200) throw `test request failed : response.status is ${status}`
  return 'TEST_SUCC'
}

export async function askBaseInfo(device: DeviceRecord): Promise<BaseInfo> {
  try {
    const { status, data } = await (
      await httpClient()
    ).post<PhoneAnswer<BaseInfo>>(addressOf(device) + ROUTER.baseinfo, introduceComputer(OsUtil.getHostName()), {
      headers: { token: generatorToken() },
      timeout: BASE_INFO_TIMEOUT_MS,
    })
    if (status !== 200) throw new Error(`[updateBaseInfo] request failed : response.status is ${status}`)
    if (data.code !== DONE || !data.data) throw new Error(JSON.stringify(data))
    return data.data
  } catch (error) {
    logFrom('MobileDevice', 'updateBaseInfo')(errorText(error))
    throw error
  }
}

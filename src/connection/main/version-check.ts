/** Asks a phone that has been brought up whether its companion app is new enough, and ready to be connected. */
import { setTimeout as wait } from 'node:timers/promises'
import type { UsbBringUp } from '@/protocol/common/main-channels'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { log } from './device-manager-log'

/** In ms. */
export const VERSION_TIMES = {
  request: 4900,
  wholeStep: 5000,
}

/** The failure for each code with which the phone refuses. */
const REFUSALS: Record<string, string> = {
  '0006': 'brolane is woring',
  '0007': 'NEED_UNLOCK',
  '0009': 'PHONE_NEED_TO_AUTHORIZE',
  '0010': 'USER_CACEL_AUTH',
}

export interface VersionResult {
  needsUpdate: boolean
  /** Given when the phone has told its version. */
  updateFiles?: string[]
  versionCode?: number | null
}

/** No usable answer came in time. */
export class VersionUnknown extends Error {
  constructor(options?: ErrorOptions) {
    super('VERSION_CATCH_ERROR', options)
  }
}

type Attempt = Pick<UsbBringUp, 'token' | 'connectionId'>

export async function checkPhoneVersion(port: number, attempt: Attempt): Promise<VersionResult> {
  const end = new AbortController()
  const tooLate = wait(VERSION_TIMES.wholeStep, undefined, { signal: end.signal }).then(() => {
    log('version 请求异常: timeout')
    throw new VersionUnknown()
  })
  return Promise.race([askPhone(port, attempt), tooLate]).finally(() => end.abort())
}

async function askPhone(port: number, attempt: Attempt): Promise<VersionResult> {
  const { status, answer } = await post(port, attempt)
  if (status !== 200) return { needsUpdate: true }
  const { code, data } = answer
  if (code !== '0000') {
    const refusal = REFUSALS[code ?? '']
    if (refusal) throw new Error(refusal)
    // An answer of an unknown kind is ignored, and the step times out.
    return new Promise(() => {})
  }
  const { enbale_upgrade, UPGRADE } = ConnectionConstants
  const versionCode = Number(data?.brolaneVersionCode) || null
  const needsUpdate = enbale_upgrade && versionCode !== null && versionCode < UPGRADE.BROLANE_MIN_VERSION
  return { needsUpdate, updateFiles: [UPGRADE.BROLANE_UPGRADE_FILEPATH], versionCode }
}

interface PhoneAnswer {
  code?: string
  data?: { brolaneVersionCode?: number | string }
}

async function post(port: number, { token, connectionId }: Attempt): Promise<{ status: number; answer: PhoneAnswer }> {
  try {
    const response = await fetch(`http://127.0.0.1:${port}/version`, {
      method: 'POST',
      // A keep-alive connection would outlive the forward that it goes through.
      headers: { token, 'content-type': 'application/json', connection: 'close' },
      body: JSON.stringify({
        version: '2.0.0',
        brolaneVersionCode: ConnectionConstants.UPGRADE.BROLANE_MIN_VERSION,
        connectionId,
      }),
      signal: AbortSignal.timeout(VERSION_TIMES.request),
    })
    if (!response.ok) throw new Error(`status ${response.status}`)
    return { status: response.status, answer: response.status === 200 ? ((await response.json()) as PhoneAnswer) : {} }
  } catch (error) {
    log('version 请求异常: ', error)
    throw new VersionUnknown({ cause: error })
  }
}

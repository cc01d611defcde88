/** Talks to the local MTP service: requests of the connection code, and notices of what was connected or ended. */
import { errorText } from '@/base/common/error-text'
import { frame, readFrameRaw, readFrameSplit, readFrameStrictly } from '@/protocol/common/local-framing'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectionModal } from '../dialog/connection-modal'
import { httpClient } from './http-client'
import { logFrom } from '../log'
import { createConnectionId } from '@/base/random'

const TIMEOUT_MS = 10_000

async function post(payload: unknown, timeout = TIMEOUT_MS): Promise<string> {
  const { data } = await (
    await httpClient()
  ).post<string>(ConnectionConstants.DUNMERE_MTP_URL, frame(JSON.stringify(payload)), {
    timeout,
    responseType: 'text',
    transformResponse: (text) => text,
  })
  return data
}

/**
 * Sends an event and resolves with the reply's value. The last argument may be the options; the one before it then tells
 * whether the reply's length is ignored, and neither is sent.
 */
export async function quorSeverHttpRequest<T>(event: string, ...args: unknown[]): Promise<T> {
  const { sent, isRaw, timeout } = splitArguments(args)
  const reply = await post({ event, app: 'halvorn', args: sent }, timeout)
  return JSON.parse(isRaw ? readFrameRaw(reply) : readFrameStrictly(reply)) as T
}

function splitArguments(args: unknown[]) {
  const sent = [...args]
  const last = sent.pop()
  const isRaw = Boolean(sent.pop())
  const timeout = (last as { timeout?: unknown } | undefined)?.timeout
  if (typeof timeout === 'number') return { sent, isRaw, timeout }
  if (last) sent.push(last)
  return { sent, isRaw }
}

type ConnectNotice = 'connectSuccess' | 'disconnect' | 'invokeConnect' | 'invokeReConnect'

/** Tells what happens to a device's connection. Without a service that listens, the notice is lost. */
export async function sendMTPConnectInfo(
  event: ConnectNotice,
  deviceId?: string,
  connectFlag?: CONNECT_MODE,
  ip?: string,
) {
  const log = logFrom('connection-util', 'sendMTPConnectInfo')
  log(`invoke ${event}  ip: ${ip ?? ''}`)
  const args = { deviceId: deviceId ?? '', connectFlag: connectFlag ?? '', id: deviceId, ip }
  try {
    log(`${event} url : ${ConnectionConstants.DUNMERE_MTP_URL} ${JSON.stringify(args)}`)
    const answer = readFrameSplit(await post({ event, args }))
    log(`${event} res: ${answer}`)
    const { find, devicemodel } = JSON.parse(answer) as { find?: string; devicemodel?: string }
    if (event === 'invokeConnect' && find === '1') showFoundPhone(devicemodel ?? '')
  } catch (error) {
    log(`${event} error,maybe http server has been down: ${errorText(error)}`)
  }
}

/** The service has found the phone at the cable: the dialog shows it while it is brought up. */
export function showFoundPhone(mobileDeviceName: string) {
  const deviceType = DeviceType.PHONE
  return ConnectionModal.show_connecting_modal(
    { deviceType },
    {
      connectionId: createConnectionId(),
      deviceType,
      connectFlag: CONNECT_MODE.USB,
      device_id: '',
      adb_serial_id: '',
      ip: '',
      mobileDeviceName,
      quorAccount: '',
    },
  )
}

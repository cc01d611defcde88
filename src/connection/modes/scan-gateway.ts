/**
 * The maker's scan gateway, over which a computer and a phone meet: the computer takes a ticket, shows it in a QR code,
 * and waits until a phone has scanned it.
 */
import { $message } from '@/ui-kit/feedback/message'
import { Storage } from '@/base/common/storage'
import { settings } from '@/base/common/settings'
import { t } from '@/base/texts'
import { ApiConfig } from '@/data/api-config'
import { encryptForGateway } from '../services/gateway-cipher'
import { logFrom } from '../log'
import { ConnectionStrategy } from './connection-strategy'

/** In ms. */
const TICKET_TIMEOUT = 10_000
/** The gateway answers when the ticket expires; this allows for its answer's way back. */
const POLL_GRACE = 3000

const LAPSED = 10_003
const TOO_MANY_REFRESHES = 10_005

export interface ScanTicket {
  sid: string
  /** How long it can be scanned, in ms. */
  timeout: number
}

export interface ScanningPhone {
  deviceName?: string
  userName?: string
  ip?: string[]
  deviceType?: string
  connectionId?: string
}

interface GatewayReply<Data> {
  code: number
  msg?: string
  data: Data
}

/** The gateway did not do what was asked. */
export class GatewayError extends Error {
  /** The HTTP status; 200 when the failure is in the reply's own code. */
  readonly status: number

  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

export const gatewayUrl = () => ApiConfig.getInstance().currentRuntimeConfig.gatewayServer

/** This computer's id, which only the gateway can read. */
const getPid = () =>
  encryptForGateway(Storage.getItem('deviceId') || ConnectionStrategy.getInstance().moduleStatus.pcDeviceId)

async function ask<Data>(path: string, request: RequestInit): Promise<GatewayReply<Data>> {
  const response = await fetch(gatewayUrl() + path, request)
  const text = await response.text()
  if (response.status !== 200) throw failure(response.status, text)
  const reply = JSON.parse(text) as GatewayReply<Data>
  if (reply.code === 0 || reply.code === LAPSED) return reply
  if (reply.code === TOO_MANY_REFRESHES) {
    $message.closeAll()
    $message.error(t('home.hf-refresh-qrcode'))
  }
  throw failure(response.status, text, reply.msg)
}

function failure(status: number, text: string, message = `status ${status}`): GatewayError {
  logFrom('scan-gateway')(`status: ${status}, body: ${text}`)
  return new GatewayError(status, message)
}

export async function getScanSid(): Promise<ScanTicket> {
  const { code, msg, data } = await ask<ScanTicket>('/scan/sid', {
    headers: { pid: getPid() },
    signal: AbortSignal.timeout(TICKET_TIMEOUT),
  })
  if (code !== 0) throw new GatewayError(200, msg ?? `code ${code}`)
  return data
}

/** The phone that scanned the ticket; undefined when the ticket expired. */
export async function waitingScanGetPhone(
  { sid, timeout }: ScanTicket,
  cancelled: AbortSignal,
): Promise<ScanningPhone | undefined> {
  const { code, data } = await ask<string>('/scan/getPhone', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', userId: settings.qrScanUserId, pid: getPid() },
    body: JSON.stringify({ sid }),
    signal: AbortSignal.any([cancelled, AbortSignal.timeout(timeout + POLL_GRACE)]),
  })
  return code === LAPSED ? undefined : (JSON.parse(data) as ScanningPhone)
}

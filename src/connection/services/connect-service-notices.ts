/** One-way notices to the local connect service. Answers and failures are only logged. */
import { errorText } from '@/base/common/error-text'
import { frame, readFrame } from '@/protocol/common/local-framing'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { httpClient } from './http-client'
import { logFrom } from '../log'

const TIMEOUT_MS = 80_000
const log = logFrom('connect-service-notices')

/** Ends the network that this computer shares with phones found over Bluetooth, named by their Bluetooth ids. */
export function stopNetworkShare(bleIds: string[]) {
  return notify('stopNetworkShare', bleIds)
}

/** Has the service watch whether a connected phone's address still answers. */
export function startOrStopPingIp(ip: string, command: 'startPingCmd' | 'stopPingCmd') {
  return notify(command, [ip])
}

/** How a phone's own request ended: 0 connected, -2 failed, -3 refused because another connection is there. */
export function reportNfcConnectResult(code: 0 | -2 | -3, connSeq: string | number) {
  return notify('reportNFCConnectResult', [code, connSeq])
}

async function notify(event: string, args: unknown[]) {
  try {
    const body = frame(JSON.stringify({ event, args }))
    const { data } = await (
      await httpClient()
    ).post<string>(ConnectionConstants.DUNMERE_SERVER_URL, body, {
      timeout: TIMEOUT_MS,
      responseType: 'text',
    })
    log(`${event} res: ${readFrame(String(data))}`)
  } catch (error) {
    log(`${event} error: ${errorText(error)}`)
  }
}

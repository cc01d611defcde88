/** One-way notices to the local connect service. Answers and failures are only logged. */
import { tellConnectService } from '../modes/connect-service'

const notify = (event: string, args: unknown[]) => tellConnectService(event, args, { app: '' })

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

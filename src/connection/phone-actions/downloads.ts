/** Fetches files that a phone has made, or offers, from its connection server. */
import type { DeviceRecord } from '@/protocol/common/device-record'
import { httpClient } from '../services/http-client'
import { logFrom } from '../log'
import { addressOf } from '../device/phone-server'
import type { WS_ACTION } from './vocabulary'

const TIMEOUT_MS = 60_000

/** Null when the phone sends no content. */
export async function getDownloadFile(path: string, command: WS_ACTION, device: DeviceRecord): Promise<File | null> {
  const { data, headers } = await downloadFile(path, command, addressOf(device))
  if (!data?.byteLength) {
    logFrom('websocket-to-phone', 'getDownloadFile')('data: null')
    return null
  }
  const { filename: extName = '' } = getKeyValue(headers['content-disposition'])
  return Object.assign(new File([data], extName), { extName })
}

async function downloadFile(path: string, cmd: WS_ACTION, address: string) {
  const client = await httpClient()
  return client.get<ArrayBuffer | null>(`${address}/download/down_files`, {
    params: { path, cmd },
    timeout: TIMEOUT_MS,
    responseType: 'arraybuffer',
  })
}

/** The named values of a header such as `attachment; filename="a.png"`. */
export function getKeyValue(header: unknown): Record<string, string> {
  const pairs = String(header ?? '')
    .split('; ')
    .map((piece) => piece.split('='))
    .filter((pair) => pair.length === 2)
  return Object.fromEntries(pairs.map(([key, value]) => [key, value!.replaceAll('"', '')]))
}

/** Fetches files that a phone has made, or offers, from its connection server. */
import type { DeviceRecord } from '@/protocol/common/device-record'
import { httpClient } from '../services/http-client'
import { logFrom } from '../log'
import { addressOf } from '../device/phone-server'
import type { WS_ACTION } from './vocabulary'

const TIMEOUT_MS = 60_000
/** A note takes files of up to 200 MB, and says so itself when one is larger. */
const MAX_BYTES = 1024 * 1024 * 1024

/** Null when the phone sends no content. */
export async function getDownloadFile(
  path: string,
  command: WS_ACTION,
  device: DeviceRecord,
  maxBytes = MAX_BYTES,
): Promise<File | null> {
  const { data, headers } = await downloadFile({ path, cmd: command }, addressOf(device), maxBytes)
  if (!data?.byteLength) {
    logFrom('websocket-to-phone', 'getDownloadFile')('data: null')
    return null
  }
  const { filename: extName = '' } = getKeyValue(headers['content-disposition'])
  return Object.assign(new File([data], extName), { extName })
}

async function downloadFile(params: { path: string; cmd: WS_ACTION }, address: string, maxBytes: number) {
  const client = await httpClient()
  const transfer = new AbortController()
  return client.get<ArrayBuffer | null>(`${address}/download/down_files`, {
    params,
    timeout: TIMEOUT_MS,
    responseType: 'arraybuffer',
    signal: transfer.signal,
    onDownloadProgress: ({ loaded, total = 0 }) => {
      if (Math.max(loaded, total) > maxBytes) transfer.abort()
    },
  })
}

/** The named values of a header such as `attachment; filename="a.png"`. @public */
export function getKeyValue(header: unknown): Record<string, string> {
  const pairs = String(header ?? '')
    .split('; ')
    .map((piece) => piece.split('='))
    .filter((pair) => pair.length === 2)
  return Object.fromEntries(pairs.map(([key, value]) => [key, value!.replaceAll('"', '')]))
}

/** `OsUtil`: what a page's connection code needs to know about this computer. The main process finds it out. */
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { programFacts } from '@/base/program'
import { lookUp, send } from '@/platform/channels'
import type { ComputerFacts } from '@/protocol/common/main-channels'
import { logFrom } from '../log'

let pcName = ''

function logged<T>(operation: string, value: T): T {
  logFrom('OsUtil', operation)(JSON.stringify(value) ?? 'none')
  return value
}

export const OsUtil = {
  setPcName(name: string) {
    pcName = name
  },

  /** The host name as it was last fetched. */
  getPcName: () => logged('getPcName', pcName),

  getIsSupportBleOrWlanConnect(): boolean {
    if (isWeb) return false
    return logged('getIsSupportBleOrWlanConnect', Boolean(lookUp('computer/isSupportBleOrWlanConnect')))
  },

  getPlatformInfo(): ComputerFacts | null {
    if (isWeb) return null
    return logged('getPlatformInfo', lookUp('computer/facts') ?? null)
  },

  isMac: () => programFacts().platform === 'darwin',

  /** Has the name read again; `getHostName` gives it some moments later. */
  queryHostName() {
    if (!isWeb) send('computer/queryHostName')
  },

  /** Falls back to the last fetched name, so that no connection fails for want of a name. */
  getHostName(): string {
    if (isWeb) return ''
    try {
      pcName = logged('getHostName', lookUp('computer/hostName') ?? '')
    } catch (error) {
      logFrom('OsUtil', 'getHostName')(errorText(error))
    }
    return pcName
  },

  getPcIp(): string[] {
    if (isWeb) return []
    const interfaces = lookUp('computer/localhostIp') ?? []
    return logged(
      'getPcIp',
      interfaces.map(({ address }) => address).filter((address) => address),
    )
  },

  getIPv4Addresses: (): string[] => (isWeb ? [] : (lookUp('computer/ipv4Addresses') ?? [])),
}

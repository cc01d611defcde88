/** Checks addresses from notes, clipboard and articles before they are fetched. */
import { isWeb } from '@/base/common/build'
import { PORTS } from '@/base/common/ports'

/** The services of this computer trust what our pages ask of them. No web site uses these ports, whatever its name. */
const SERVICE_PORTS = [
  PORTS.localServer,
  PORTS.connectService,
  PORTS.mtpService,
  PORTS.syncService,
  PORTS.adbServer,
].map(String)

/** False for this program's own origin too, where pages read local files. */
export function isWebAddress(address: string): boolean {
  const url = URL.parse(address)
  if (!url || !/^https?:$/.test(url.protocol)) return false
  return (isWeb || url.origin !== location.origin) && !SERVICE_PORTS.includes(url.port)
}

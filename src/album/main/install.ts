/** Joins the album to the main process. Its database and file code is loaded with a page's first call. */
import { addLazyBridges } from '@/base/main/bridge'
import type { SendCommand } from './bridge'

export default function install(sendCommand: SendCommand) {
  addLazyBridges('album', async () => (await import('./bridge')).albumBridge(sendCommand))
}

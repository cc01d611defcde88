/** The notes in the main process: their bridge module, loaded with its first call. */
import { addLazyBridges } from '@/base/main/bridge'

export default function install() {
  addLazyBridges('note', async () => (await import('./note-bridge')).noteBridge)
}

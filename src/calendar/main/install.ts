/** The calendar in the main process: its bridge module, loaded with the first call. */
import { addLazyBridges } from '@/base/main/bridge'

export default function install() {
  addLazyBridges('calendar', async () => (await import('./calendar-bridge')).calendarBridge)
}

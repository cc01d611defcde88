/**
 * The features of the main process. A new one is a folder with a `main/install.ts`, and a line in this list. They are
 * installed while the browser starts, so each only registers its handlers and loads its real code on first use.
 */
import installAlbum from '@/album/main/install'
import installAnalytics from '@/analytics/main/install'
import installCalendar from '@/calendar/main/install'
import installConnection from '@/connection/main/install'
import installHelperPrograms from '@/helper-programs/main/install'
import installMirror from '@/mirror/main/install'
import installNotes from '@/notes/main/install'
import installSettings from '@/screens/settings/main/install'
import installUpgrade from '@/upgrade/main/install'
import { RelationServiceManager } from './services/mac-services'
import { sendCommand } from './services/sync/sync-bridge'
import { openWindowsInPlaceOfUpdate } from './start/first-windows'

const features = [
  installHelperPrograms,
  installConnection,
  installMirror,
  installSettings,
  installCalendar,
  installNotes,
  () => installAlbum(sendCommand),
  installAnalytics,
  () =>
    installUpgrade({
      openWindows: openWindowsInPlaceOfUpdate,
      services: RelationServiceManager.getInstance(),
    }),
]

export function installFeatures() {
  for (const install of features) install()
}

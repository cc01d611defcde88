/**
 * The features of the main process. A new one is a folder with a `main/install.ts`, and a line in this list. They are
 * installed while the browser starts, so each only registers its handlers and loads its real code on first use.
 */
import installAlbum from '@/album/main/install'
import installCalendar from '@/calendar/main/install'
import installConnection from '@/connection/main/install'
import installHelperPrograms from '@/helper-programs/main/install'
import installMirror from '@/mirror/main/install'
import installNotes from '@/notes/main/install'
import installSettings from '@/screens/settings/main/install'
import { sendCommand } from './services/sync/sync-bridge'

const features = [
  installHelperPrograms,
  installConnection,
  installMirror,
  installSettings,
  installCalendar,
  installNotes,
  () => installAlbum(sendCommand),
]

export function installFeatures() {
  for (const install of features) install()
}

/** Joins the album to the main process. Its database and file code is loaded with a page's first call. */
import { addLazyBridges } from '@/base/main/bridge'
import type { SendCommand } from './bridge'
import { areEditsPending } from './dao/pending-edits'

export default function install(sendCommand: SendCommand) {
  const load = async () => (await import('./bridge')).startAlbum(sendCommand)
  // The sync service reads the rows of an edit that was cut off as well, so those can't wait for a page.
  const loaded = areEditsPending() ? load() : undefined
  addLazyBridges('album', () => loaded ?? load())
}

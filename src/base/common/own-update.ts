/** What the program's own updater has left in the store. */
import { Storage } from './storage'

/** Whether this installation has come through an update. An empty folder name counts: the update was installed. */
export function cameByUpdate(isMac: boolean): boolean {
  if (isMac) return Storage.has('updateRelaunchflags')
  return Storage.getItem('updateDir')?.updateDir !== undefined
}

/** Joins mirroring to the main process. */
import { ApplicationMananger } from '@/helper-programs/main/helper-hub'
import { answerLookup, on } from '@/platform/main/channels'
import { AppProcessName } from '@/protocol/common/helper-programs'
import { QuorScreenProcessMain } from './quor-screen-process'

export default function install() {
  ApplicationMananger.getInstance().launchers.set(AppProcessName.QUORSCREEN, QuorScreenProcessMain.getInstance())
  answerLookup('mirror/isSentToDock', () => Boolean(globalThis.__clickQuitFromDockRef?.getValue()))
  on('mirror/clearDockMarker', () => globalThis.__clickQuitFromDockRef?.clear())
}

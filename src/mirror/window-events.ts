/** Which events of the main window the mirroring program is told, so that its own window can follow. */
import '@/helper-programs/common/window-events'
import { lookUp, on, send } from '@/platform/channels'
import './common/launch'

/** All that is forwarded while the main window fills a Mac's screen. */
const FULL_SCREEN_ALLOW_LIST = ['mirrorButtonClicked', 'system:minimize']

/** Forwards until the returned function is called. */
export function forwardWindowEvents(isMac: boolean, tell: (name: string) => void): () => void {
  let isFullScreen = false
  const forward = (name: string) => {
    if (!isMac || !isFullScreen || FULL_SCREEN_ALLOW_LIST.includes(name)) tell(name)
  }
  // macOS also reports "hide" and "show" when another window merely covers this one.
  const isByUser = () => !isMac || lookUp('mirror/isSentToDock')

  return on('window/event', (event) => {
    if (event === 'maximize') forward('system:maximize')
    else if (event === 'restore' && isMac) forward('system:restore')
    else if (event === 'hide' && isByUser()) forward('system:minimize')
    else if (event === 'show' && isByUser()) {
      forward('system:restore')
      send('mirror/clearDockMarker')
    } else if (event === 'enter-full-screen') isFullScreen = true
    else if (event === 'leave-full-screen') isFullScreen = false
  })
}

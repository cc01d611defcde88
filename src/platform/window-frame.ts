/** The system's frame around this page's window. Where there is one, the page shows no window buttons of its own. */
import { lookUp, on, send } from './channels'
import './common/window-frame'

export const hasSystemFrame = () => Boolean(lookUp('window/hasSystemFrame'))

/** The system's close button calls the listener, and no longer closes the window. */
export function takeCloseButton(listener: () => void) {
  on('window/closeButton', listener)
  send('window/takeCloseButton')
}

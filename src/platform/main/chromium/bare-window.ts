/** A window that shows none of the program's pages: a question, or another party's sign-in. */
import { displays } from '../displays'
import type { Size } from '../windows'
import type { DevtoolsSession } from './devtools-pipe'
import { centred } from './window-fit'

/** Puts the new window into the middle of the screen. The browser ignores the size that it was opened with. */
export async function showCentred(session: DevtoolsSession, size: Size) {
  const { windowId } = await session.send('Browser.getWindowForTarget')
  const { x, y } = centred(size, displays.primary.workArea)
  await session.send('Browser.setWindowBounds', { windowId, bounds: { left: x, top: y, ...size } })
}

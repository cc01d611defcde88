/** Tells the main window's page what happens to its window; the helper programs hear it from there. */
import { WINDOW_EVENTS } from '@/helper-programs/common/window-events'
import type { PageHandle } from '@/platform/main/channels'
import type { AppWindow } from '@/platform/main/windows'

export function relayWindowEvents(window: Pick<AppWindow, 'on'> & { readonly page: PageHandle }) {
  for (const event of WINDOW_EVENTS) window.on(event, () => window.page.send('window/event', event))
}

/** Tells the main window's page what happens to its window; the helper programs hear it from there. */
import { WINDOW_EVENTS } from '@/helpers/common/window-events'
import type { AppWindow } from '@/platform/main/windows'

export function relayWindowEvents(window: AppWindow) {
  for (const event of WINDOW_EVENTS) window.on(event, () => window.page.send('window/event', event))
}

/** Real windows without a browser behind them, for tests: they keep their state and emit their events. */
import { ChromiumWindow, type WindowContext } from '../../main/chromium/window'
import { setWindowMaker, type AppWindow } from '../../main/windows'

/** From now on `openWindow` makes such windows. Returns a function that gives what a window's page has been sent. */
export function openWindowsWithoutBrowser(): (window: AppWindow) => unknown[][] {
  const sent = new Map<AppWindow, unknown[][]>()
  setWindowMaker({
    open(options) {
      const window = new ChromiumWindow(sent.size + 1, options, {} as WindowContext)
      sent.set(window, [])
      window.page.load = async () => {}
      window.page.send = (...message) => void sent.get(window)!.push(message)
      return window
    },
    all: () => [...sent.keys()].filter((window) => !window.isDestroyed()),
  })
  return (window) => sent.get(window)!
}

/**
 * On a small screen the window's page is zoomed out, and holds more than the window measures. The engine would keep its
 * right-click menu within the window's measures, away from a pointer beyond them.
 */
import type { Editor } from 'hugerte'

export function fitMenusToZoom(editor: Editor) {
  editor.on(
    'contextmenu',
    () => {
      const zoom = document.documentElement.currentCSSZoom ?? 1
      const measures = Object.getOwnPropertyDescriptor(window, 'visualViewport')
      if (zoom === 1 || !measures) return
      // The engine asks for them while it handles this event.
      const value = { pageLeft: 0, pageTop: 0, width: innerWidth / zoom, height: innerHeight / zoom }
      Object.defineProperty(window, 'visualViewport', { value, configurable: true })
      queueMicrotask(() => Object.defineProperty(window, 'visualViewport', measures))
    },
    true,
  )
}

/**
 * The script that keeps the browser's own menu, keys, mouse buttons, zoom and drops away from the user. It runs in every
 * document of a window, frames included, and acts after the page's own handlers: they see each event untouched.
 */
import { POST_BINDING } from './start-script'

/** A frame in another process has its own debugging session, and needs this as a start script there. */
export const guardScript = () => `(${installGuard})(${JSON.stringify(POST_BINDING)})`

// This function is sent to the page as text: it may use nothing from outside itself.
function installGuard(post: string) {
  const page = globalThis as any

  const targetOf = (event: any) => event.composedPath()[0]
  const isTextField = (element: any) =>
    element.isContentEditable ||
    element.matches?.('textarea, input:not([type=checkbox], [type=radio], [type=range], [type=button], [type=file])')

  /** By key code, which is the Latin letter in every keyboard layout. */
  const letterOf = ({ keyCode }: any) => (keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode) : '')

  function isEditingKey(event: any): boolean {
    if (event.altKey) return false
    const formats = targetOf(event).isContentEditable ? 'BIU' : ''
    return [...(event.shiftKey ? 'VZ' : `ACVXYZ${formats}`)].includes(letterOf(event))
  }

  function isBrowserKey(event: any): boolean {
    const { key = '', ctrlKey, metaKey, altKey, shiftKey } = event
    // Alt+F4 closes the window, and Shift+F10 is the keyboard's right click.
    if (/^F\d/.test(key)) return !(altKey && key === 'F4') && !(shiftKey && key === 'F10')
    if (key.startsWith('Browser') || (shiftKey && (key === 'Escape' || (key === 'Delete' && (ctrlKey || metaKey)))))
      return true
    // macOS types letters and moves by words with Alt.
    const isMac = page.navigator.platform.startsWith('Mac')
    if (altKey && !ctrlKey && !metaKey)
      return !isMac && (['ArrowLeft', 'ArrowRight', 'Home'].includes(key) || letterOf(event) !== '')
    // Ctrl with Alt is AltGr on Windows; on macOS Ctrl moves the caret.
    if (key.length !== 1 || !(metaKey || (ctrlKey && !altKey && !isMac))) return false
    const isSystemKey = metaKey && [...'HMQW'].includes(letterOf(event))
    return !isSystemKey && !isEditingKey(event)
  }

  function tellShortcut(event: any) {
    if (!event.ctrlKey || event.shiftKey || !letterOf(event)) return
    try {
      page.top[post](JSON.stringify({ report: 'shortcut', shortcut: `Ctrl+${letterOf(event)}` }))
    } catch {
      // A foreign frame doesn't reach the program's menu.
    }
  }

  const BACK_BUTTON = 3
  const isForBrowser: Record<string, (event: any) => boolean> = {
    keydown: isBrowserKey,
    contextmenu: (event) => !isTextField(targetOf(event)),
    mouseup: ({ button }) => button >= BACK_BUTTON,
    // The middle button opens a link in a browser window.
    auxclick: (event) => Boolean(targetOf(event).closest?.('a[href]')),
    // The browser would zoom all windows, and remember it.
    wheel: ({ ctrlKey }) => ctrlKey,
    // A file or link that nobody takes is opened in a browser window.
    dragover: (event) => !isTextField(targetOf(event)) || event.dataTransfer.types.includes('Files'),
  }

  function refuse(event: any) {
    if (event.defaultPrevented) return
    event.preventDefault()
    if (event.type === 'dragover') event.dataTransfer.dropEffect = 'none'
    if (event.type === 'keydown') tellShortcut(event)
  }

  /** Hears an event first, and refuses it wherever its way ends: at the window, or where a handler stops it. */
  function watch(event: any) {
    page.removeEventListener(event.type, refuse)
    if (!isForBrowser[event.type]!(event)) return
    page.addEventListener(event.type, refuse, { once: true, passive: false })
    for (const name of ['stopPropagation', 'stopImmediatePropagation']) {
      const stop = event[name].bind(event)
      event[name] = () => {
        stop()
        // When the handler has returned.
        page.queueMicrotask(() => refuse(event))
      }
    }
  }

  // The browser takes a listener for the wheel as one that only looks on, unless told otherwise.
  const ACTIVE = { capture: true, passive: false }
  const listen = () => Object.keys(isForBrowser).forEach((type) => page.addEventListener(type, watch, ACTIVE))
  listen()
  // `document.open()`, with which editors fill their frames, removes all listeners.
  new page.MutationObserver(listen).observe(page.document, { childList: true })
}

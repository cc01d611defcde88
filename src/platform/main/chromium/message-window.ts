/** Asks the user something in a small window of its own, which looks the same on every system. */
import messagePage from '../../../../static/html/message.html?raw'
import logo from '../../../../static/logo.svg?raw'
import type { MessageOptions } from '../dialogs'
import { allWindows } from '../windows'
import { showCentred } from './bare-window'
import { firstTarget, type Target } from './first-target'
import { startTemporaryBrowser } from './temporary-browser'

export const MESSAGE_SIZE = { width: 440, height: 180 }

const icon = `data:image/svg+xml,${encodeURIComponent(logo)}`

/** Returns the index of the clicked button. Rejects when the window is closed. */
export async function askInWindow({ session, close }: Target, { signal, ...options }: MessageOptions): Promise<number> {
  const stayInFront = () => void session.send('Page.bringToFront').catch(() => {})
  const others = allWindows()
  for (const window of others) window.on('focus', stayInFront)
  signal?.addEventListener('abort', close)
  try {
    await showCentred(session, MESSAGE_SIZE)
    // The question may have been taken away before there was a window to close.
    signal?.throwIfAborted()
    const expression = `(${ask})(${JSON.stringify({ ...options, page: messagePage, icon })})`
    const { result } = await session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
    return result.value
  } finally {
    for (const window of others) window.off('focus', stayInFront)
    close()
  }
}

/** For when every page has died or hangs, so that none can open a window. */
export async function askInNewBrowser(options: MessageOptions): Promise<number> {
  const { browser, close } = startTemporaryBrowser({ ...MESSAGE_SIZE, firstPage: 'data:text/html,' })
  try {
    const window = await firstTarget(browser)
    // Wait for the browser's first page, whose late load would replace the question.
    await window.session.send('Page.navigate', { url: 'about:blank' })
    return await askInWindow(window, options)
  } finally {
    await close()
  }
}

// Sent to the window as source code, so it can't use anything outside itself.
function ask({
  page,
  icon,
  title,
  message,
  buttons,
}: MessageOptions & { page: string; icon: string }): Promise<number> {
  const { document } = globalThis as any
  document.documentElement.innerHTML = page
  document.title = title
  document.querySelector('link').href = icon
  document.querySelector('p').textContent = message
  return new Promise((resolve) => {
    for (const [at, label] of buttons.entries()) {
      const button = document.createElement('button')
      button.textContent = label
      button.onclick = () => resolve(at)
      document.querySelector('footer').append(button)
      button.focus()
    }
  })
}

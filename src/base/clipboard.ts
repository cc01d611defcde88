/** Writes text to the system's clipboard, also on plain http, where a page has no `navigator.clipboard`. */

/** `forms` has the content for each MIME type. Rejects when the browser refuses. */
export async function writeClipboard(forms: Record<string, string>): Promise<void> {
  if (navigator.clipboard) return navigator.clipboard.write([new ClipboardItem(forms)])
  // A copy event of the user's that is still being handled would overwrite ours.
  await new Promise((resolve) => setTimeout(resolve))
  function fill(event: ClipboardEvent) {
    event.preventDefault()
    event.stopImmediatePropagation()
    for (const [type, content] of Object.entries(forms)) event.clipboardData?.setData(type, content)
  }
  window.addEventListener('copy', fill, true)
  const isCopied = document.execCommand('copy')
  window.removeEventListener('copy', fill, true)
  if (!isCopied) throw new Error('The browser refused to copy')
}

/** The paste command, for menus and the host. The browser lets a page read the clipboard, but not start a paste. */
import type { Editor } from 'hugerte'
import { errorText } from '@/base/common/error-text'
import { log } from '../shared/events'

export function addPasteCommand(editor: Editor) {
  editor.addCommand('paste', () => {
    readClipboard().then(
      (clipboardData) => {
        const paste = new ClipboardEvent('paste', { bubbles: true, cancelable: true })
        // Firefox takes none from the constructor, and the engine copies only what is enumerable.
        Object.defineProperty(paste, 'clipboardData', { value: clipboardData, enumerable: true })
        if (!editor.removed) editor.selection.getNode().dispatchEvent(paste)
      },
      (error) => log(editor, `[paste failed] ${errorText(error)}`),
    )
  })
}

async function readClipboard(): Promise<DataTransfer> {
  const data = new DataTransfer()
  for (const item of await navigator.clipboard.read()) {
    for (const type of item.types) {
      const content = await item.getType(type)
      if (type === 'image/png') data.items.add(new File([content], 'image.png', { type }))
      else if (type.startsWith('text/')) data.setData(type, await content.text())
    }
  }
  return data
}

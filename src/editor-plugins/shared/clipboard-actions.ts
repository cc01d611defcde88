/** Cut, copy and paste as the menus offer them. */
import type { Editor } from 'hugerte'
import { fire, later, showMessage } from './events'
import { leaveNextSymbol } from './list-symbols'
import { translate } from './markup'
import { sortSymbolsAtSelection } from './symbol-sort'
import { holdUndoLevel } from './undo-holds'

export type ClipboardAction = 'Cut' | 'Copy' | 'Paste'

/** Each with the key that does the same. */
const REFUSALS: Record<ClipboardAction, [text: string, key: string]> = {
  Cut: ['右键暂时不支持剪切，请使用⌘/ctrl + {0}', 'X'],
  Copy: ['右键暂时不支持复制，请使用 ⌘/ctrl + {0}', 'C'],
  Paste: ['右键暂时不支持粘贴，请使用⌘/ctrl + {0}', 'V'],
}

/** A clipboard that can't be read may still hold something. Without the permission a read would ask the user for it. */
export async function mayHaveClipboardItems(type = ''): Promise<boolean> {
  try {
    const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })
    if (state !== 'granted') return true
    return (await navigator.clipboard.read()).some(({ types }) => types.some((each) => each.startsWith(type)))
  } catch {
    return true
  }
}

export function copySelection(editor: Editor, successText = '复制成功') {
  editor.copySuccessText = successText
  editor.execCommand('Copy')
}

export function cutSelection(editor: Editor) {
  leaveNextSymbol(editor)
  copySelection(editor, '剪切成功')
  // At a caret the command would delete the character before it.
  if (!editor.selection.isCollapsed()) editor.execCommand('Delete')
}

export function refuseClipboardAction(editor: Editor, action: ClipboardAction) {
  showMessage(editor, 'warning', translate(...REFUSALS[action]))
}

/** Returns whether it was carried out; the user is told when it wasn't. */
export function runClipboardAction(editor: Editor, action: ClipboardAction): boolean {
  // A menu has taken the focus, and the browser copies only where the focus is.
  editor.focus()
  // The paste command reads the clipboard itself, which a page outside a secure context can't.
  const isPossible = action === 'Paste' ? Boolean(navigator.clipboard) : editor.getDoc().queryCommandEnabled('copy')
  if (!isPossible) refuseClipboardAction(editor, action)
  else if (action === 'Copy') copySelection(editor)
  else if (action === 'Paste') editor.execCommand('Paste')
  else {
    holdUndoLevel(editor, 'baseIgnoreUndoFlag', 0)
    fire(editor, 'QnoteContextChange', { action: 'Delete' })
    cutSelection(editor)
  }
  later(editor, 0, () => sortSymbolsAtSelection(editor))
  return isPossible
}

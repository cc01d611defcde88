/**
 * A floating toolbar that switches all pictures between big and small, or deletes one. The editor that loads this
 * gives frames their first `data-mode-type`, and draws the two modes.
 */
import type { Editor } from 'hugerte'
import { findAll, matches, removeContextToolbar } from '../shared/dom'

const FRAME = '[class*="plugin-mode"]'

const MODES = [
  { mode: 'big', button: 'bigpic', toolbar: 'bigpicmode', offeredIn: 'small', text: '大图模式' },
  { mode: 'small', button: 'smallpic', toolbar: 'smallpicmode', offeredIn: 'big', text: '小图模式' },
]

export default function modemanager(editor: Editor) {
  function addButton(name: string, text: string, action: () => void) {
    editor.ui.registry.addButton(name, {
      text,
      onAction() {
        action()
        // Once the engine knows that the toolbar is closed, it shows it again for the next selection.
        editor.dispatch('contexttoolbar-hide')
        removeContextToolbar()
      },
    })
  }

  addButton('delete', '删除', () => editor.execCommand('Delete'))
  for (const { mode, button, toolbar, offeredIn, text } of MODES) {
    addButton(button, text, () => editor.dom.setAttrib(findAll(editor.getBody(), FRAME), 'data-mode-type', mode))
    editor.ui.registry.addContextToolbar(toolbar, {
      predicate: (node) => matches(node, `${FRAME}[data-mode-type="${offeredIn}"]`),
      items: `${button} delete`,
      position: 'node',
      scope: 'node',
    })
  }
}

/** Numbers the symbols when the editor starts, and again when a key may have deleted one. */
import type { Editor } from 'hugerte'
import { isDeleteKey } from '../shared/keys'
import { sortAllSymbols, sortSymbolsAtSelection } from '../shared/symbol-sort'

export default function needsort(editor: Editor) {
  editor.on('init', () => sortAllSymbols(editor))
  editor.on('keyup', (event) => {
    if (isDeleteKey(event)) sortSymbolsAtSelection(editor)
  })
  // A cut, and what is typed over several lines.
  editor.on('ExecCommand', ({ command }) => void (/^delete$/i.test(command) && sortAllSymbols(editor)), true)
}

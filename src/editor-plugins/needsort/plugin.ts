/** Numbers the symbols when the editor starts, and again when a key may have deleted one. */
import type { Editor } from 'hugerte'
import { sortAllSymbols, sortSymbolsAtSelection } from '../shared/symbol-sort'

export default function needsort(editor: Editor) {
  editor.on('init', () => sortAllSymbols(editor))
  editor.on('keyup', ({ key }) => {
    if (key === 'Backspace' || key === 'Delete') sortSymbolsAtSelection(editor)
  })
}

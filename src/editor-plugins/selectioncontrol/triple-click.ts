/** Three clicks select the clicked line. Of a list item the engine would select the nested lists too. */
import type { Editor } from 'hugerte'
import { closest, LIST } from '../shared/dom'
import { before, selectBetween } from '../shared/points'

export function keepTripleClickInLine(editor: Editor) {
  // After the engine's own handler, which it adds later than the plug-ins.
  editor.on('init', () =>
    editor.on('mousedown', ({ detail }) => {
      if (detail < 3) return
      const { startContainer, startOffset, endContainer } = editor.selection.getRng()
      const nested = closest(startContainer, 'li')?.querySelector(LIST)
      if (nested?.contains(endContainer))
        selectBetween(editor, { node: startContainer, offset: startOffset }, before(nested))
    }),
  )
}

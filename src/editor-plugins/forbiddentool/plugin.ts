/** The format by which a toolbar learns that the caret is in a block that switches tools off. */
import type { Editor } from 'hugerte'

export default function forbiddentool(editor: Editor) {
  editor.on('PreInit', () => editor.formatter.register('forbiddenTool', { selector: '[data-forbidden-tool]' }))
}

/** Strips active content from everything that is parsed into the editor. */
import type { AstNode, Editor } from 'hugerte'
import { ACTIVE_ELEMENTS, isHandler } from '../shared/active-content'
import { descendants } from '../shared/markup'
import { NOTE_ELEMENTS } from '../shared/note-elements'

export default function qnotesecurity(editor: Editor) {
  editor.on('PreInit', () => {
    for (const parser of [editor.parser, editor.secondParser]) {
      parser.addNodeFilter(ACTIVE_ELEMENTS.join(), (nodes) => nodes.forEach(disarm))
      // The rule of a block may copy its content before that content's own turn has come.
      parser.addNodeFilter(NOTE_ELEMENTS.join(), (nodes) =>
        nodes.flatMap((node) => descendants(node, [node])).forEach(disarm),
      )
    }
  })
}

/** The schema admits no handler on any element; this holds for note elements even if that should change. */
function disarm(node: AstNode) {
  if (ACTIVE_ELEMENTS.includes(node.name)) node.remove()
  for (const { name } of [...(node.attributes ?? [])]) if (isHandler(name)) node.attr(name, null)
}

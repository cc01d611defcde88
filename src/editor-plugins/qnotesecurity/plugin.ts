/** Strips active content, and addresses that a note may not name, from everything that is parsed into the editor. */
import type { AstNode, Editor } from 'hugerte'
import { ACTIVE_ELEMENTS, isHandler } from '../shared/active-content'
import { ADDRESS_ATTRIBUTES, dropUnfollowedAddresses } from '../shared/followed-addresses'
import { descendants } from '../shared/markup'
import { NOTE_ELEMENTS } from '../shared/note-elements'

export default function qnotesecurity(editor: Editor) {
  const disarmAll = (nodes: AstNode[]) => nodes.forEach((node) => disarm(editor, node))
  editor.on('PreInit', () => {
    for (const parser of [editor.parser, editor.secondParser]) {
      parser.addNodeFilter([...ACTIVE_ELEMENTS, 'svg'].join(), disarmAll)
      // The rule of a block may copy its content before that content's own turn has come.
      parser.addNodeFilter(NOTE_ELEMENTS.join(), (nodes) =>
        disarmAll(nodes.flatMap((node) => descendants(node, [node]))),
      )
      parser.addAttributeFilter(ADDRESS_ATTRIBUTES.join(), disarmAll)
    }
  })
}

/** The schema admits no handler on any element; this holds for note elements even if that should change. */
function disarm(editor: Editor, node: AstNode) {
  if (ACTIVE_ELEMENTS.includes(node.name)) return node.remove()
  for (const { name } of [...(node.attributes ?? [])]) if (isHandler(name)) node.attr(name, null)
  dropUnfollowedAddresses(editor, node)
}

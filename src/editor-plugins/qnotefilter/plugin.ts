/** A stored note knows strike-through and underline only as styled spans. */
import type { Editor } from 'hugerte'

const DECORATIONS = { 's,del': 'line-through', u: 'underline' }

export default function qnotefilter(editor: Editor) {
  editor.on('PreInit', () => {
    for (const [names, decoration] of Object.entries(DECORATIONS)) {
      editor.serializer.addNodeFilter(names, (nodes) => {
        for (const node of nodes) {
          // The decoration comes last and replaces one the node already had, while its other
          // styles stay: a red u becomes a red, underlined span.
          const styles = { ...editor.dom.parseStyle(node.attr('style') ?? ''), 'text-decoration': decoration }
          node.name = 'span'
          // The editor's own copy of the old style must go, or it could overwrite the new one.
          node.attr({ style: editor.dom.serializeStyle(styles), 'data-mce-style': null })
        }
      })
    }
  })
}

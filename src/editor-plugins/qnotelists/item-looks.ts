/**
 * A list item that is formatted as a whole has the format itself, too, for its bullet or number. Text that loses the
 * format would inherit it again, from its own item and from those around that.
 */
import type { Editor } from 'hugerte'
import { selectedItemsOf } from './list-nodes'

const INHERITED = ['fontWeight', 'fontStyle', 'fontSize', 'fontFamily', 'color']

export function clearItemLook(editor: Editor, node: Node, styles = INHERITED) {
  for (const item of editor.dom.getParents<HTMLElement>(node, 'li[style]')) {
    for (const style of styles) editor.dom.setStyle(item, style, '')
    if (!item.style.length) editor.dom.setAttrib(item, 'style', null)
  }
}

/** The engine does so for the selected items alone. */
export function clearLookOfOuterItems(editor: Editor) {
  editor.on('FormatRemove', ({ format, node }) => {
    if (node) return
    const removed = (editor.formatter.get(format) ?? []).flatMap(({ styles }) => Object.keys(styles ?? {}))
    const styles = format === 'removeformat' ? INHERITED : INHERITED.filter((style) => removed.includes(style))
    if (styles.length) for (const item of selectedItemsOf(editor)) clearItemLook(editor, item, styles)
  })
}

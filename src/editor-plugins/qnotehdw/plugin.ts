/** The pages of a handwriting note. Such a note is only shown, so no rule writes a page back. */
import type { Editor } from 'hugerte'
import { PLACEHOLDER, UNMANAGED_PICTURE } from '../qnoteimage/image-block'
import { viewPictureOf } from '../qnoteimage/viewer'
import { addBlockRules, attributesOf, blockAttributes, tag } from '../shared/block-rules'
import { findAll } from '../shared/dom'
import { delegateEvent } from '../shared/events'

const PAGE = '.plugin-qnotehdw'

/**
 * The block is built once when content is parsed. Afterwards the listeners only ask for the
 * viewer, clear a class and suppress the browser's defaults.
 */
export default function qnotehdw(editor: Editor) {
  addBlockRules(editor, 'qnote-hdw', {
    parse(stored) {
      const { name = '', src } = attributesOf(stored)
      const page = {
        class: 'plugin-qnotehdw',
        ...blockAttributes('qnote-hdw'),
        'data-qnote-preventdelete': 'true',
        'data-plugin-id': editor.dom.uniqueId('qnote-'),
        'data-plugin-name': name,
      }
      // An absent or an empty src both give the placeholder, because the test is for truthiness
      // and not only for undefined.
      return tag(
        'div',
        page,
        tag('img', { class: 'plugin-qnotehdw__source', ...UNMANAGED_PICTURE, src: src || PLACEHOLDER }),
      )
    },
  })
  delegateEvent(editor, PAGE, 'dblclick', (page) => viewPictureOf(editor, page))
  delegateEvent(editor, PAGE, 'click', (_page, event) => {
    // A click on one page takes the class from the pages in the whole body, not just from the one
    // clicked.
    for (const page of findAll(editor.getBody(), PAGE)) page.classList.remove('active')
    event.preventDefault()
  })
  // The listener sits on the document, so it suppresses the browser's menu everywhere in the
  // editor, not only over a page. It waits for init because the editor's document must exist
  // first.
  editor.on('init', () => editor.getDoc().addEventListener('contextmenu', (event) => event.preventDefault()))
}

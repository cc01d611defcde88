/** Text that is linked to a recording can only be edited on the phone: its paragraph is locked, and a tip says why. */
import type { Editor } from 'hugerte'
import { onEachNote } from '../shared/events'
import { translate } from '../shared/markup'

const LOCKED = 'p.hasrt'

export default function qnotert(editor: Editor) {
  // The parser exists by PreInit, and the first content is parsed later, so the filter also sees
  // the note that the editor opens with.
  editor.on('PreInit', () =>
    editor.parser.addNodeFilter('p', (paragraphs) => {
      // getAll searches the whole subtree, so a mark nested inside other formatting still locks
      // its paragraph.
      for (const paragraph of paragraphs.filter((each) => each.getAll('qnote-rt').length)) {
        // Setting class replaces whatever classes the paragraph had before.
        paragraph.attr({ class: 'hasrt', contenteditable: 'false', 'data-delete-twice': 'true' })
      }
    }),
  )
  editor.on('init', () => explainOnHover(editor))
}

function explainOnHover(editor: Editor) {
  // The bogus value "all" makes the serializer drop the tip together with its text, so it never
  // reaches the saved note.
  const tip = editor.dom.create('div', { class: 'rttips', 'data-mce-bogus': 'all', contenteditable: 'false' })
  const hide = () => tip.remove()

  editor.on('mousemove', ({ clientX, clientY }) => {
    if (!editor.getBody().querySelector(LOCKED)) return hide()
    const hovered = editor.getDoc().elementFromPoint(clientX, clientY)
    if (!hovered) return
    // The tip counts as a hit too: when the pointer comes to lie over it, it keeps its text and
    // moves on instead of vanishing.
    const found = hovered.closest(`${LOCKED}, .rttips, .plugin-layout-notype`)
    if (!found) return hide()
    if (found !== tip) {
      const text = found.matches(LOCKED) ? '录音关联内容暂不支持在电脑端编辑' : '当前应用版本暂不支持编辑此内容'
      tip.textContent = translate(text)
    }
    if (!tip.isConnected) editor.getBody().append(tip)
    Object.assign(tip.style, { top: `${clientY}px`, left: `${clientX}px` })
  })
  editor.on('mouseleave', hide)
  editor.getDoc().addEventListener('scroll', hide)
  onEachNote(editor, hide)
}

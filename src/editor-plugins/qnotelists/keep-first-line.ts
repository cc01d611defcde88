/** When all text of several lines is deleted, the first line stays, as it does when something is typed over them. */
import type { Editor } from 'hugerte'
import { setCaret } from '../shared/caret'
import { closest, FILLER } from '../shared/dom'
import { after, endOf, rangeBetween, selectBetween } from '../shared/points'
import { isEmpty, placeholderBreak } from './list-nodes'

const LINE = 'p, li'
const isDeletion = (command: string) => /^(forward)?delete$/i.test(command)

/** The engine would keep the last line, which may be an item of a list. */
export function keepFirstLine(editor: Editor) {
  let sign: HTMLElement | undefined
  editor.on('BeforeExecCommand', ({ command }) => {
    const { startContainer, startOffset, endContainer, endOffset } = editor.selection.getRng()
    const [first, last] = [closest(startContainer, LINE), closest(endContainer, LINE)]
    if (!isDeletion(command) || !first || !last || first.contains(last)) return
    // A decoration stays by itself, for what is typed next. An empty last line stays when the selection only leads up to it.
    if (first.querySelector('[data-qnote-tag]') || (endContainer === last && !endOffset)) return
    const before = rangeBetween({ node: first, offset: 0 }, { node: startContainer, offset: startOffset })
    const behind = rangeBetween({ node: endContainer, offset: endOffset }, endOf(last))
    if ((before.toString() + behind.toString()).replaceAll(FILLER, '')) return
    // The engine counts a line with this attribute in it as not empty.
    sign = editor.dom.create('span', { 'data-mce-bookmark': '1', 'data-mce-type': 'bookmark' })
    first.prepend(sign)
    selectBetween(editor, after(sign), { node: endContainer, offset: endOffset })
  })
  editor.on(
    'ExecCommand',
    ({ command }) => {
      const line = isDeletion(command) && closest(sign, LINE)
      sign?.remove()
      sign = undefined
      if (!line || !isEmpty(editor, line)) return
      line.replaceChildren(placeholderBreak(editor))
      setCaret(editor, line)
    },
    true,
  )
}

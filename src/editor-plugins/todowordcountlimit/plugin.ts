/** Limits the length of one-line items, in editors that ask for it. A character beyond Latin-1 weighs double. */
import type { Editor } from 'hugerte'
import { setCaret } from '../shared/caret'
import { closest, isText } from '../shared/dom'
import { cutToWidth, textWidth as itemWeight } from '../shared/file-names'
import { escapeHtml } from '../shared/markup'
import { option } from '../shared/options'
import { splitsPair } from '../shared/words'

const EXCLAMATION_MARKS = ['!', '！']
/** An exclamation mark may follow a full item, and stays in this place when the item is cut. */
const MARK_INDEX = 21
const MARK_ALLOWANCE = 2

export default function todowordcountlimit(editor: Editor) {
  editor.on('init', () => limitItems(editor))
}

function limitItems(editor: Editor) {
  let limit = option(editor, 'str_max_length')
  /** A composed character was cut although the item has one unit left: it counts as full all the same. */
  let holdsFull = false

  const item = () => editor.selection.getNode()
  const itemText = () => item().firstChild?.textContent ?? ''

  function markFull(isFull: boolean) {
    const paragraph = closest(item(), 'p')
    if (isFull) paragraph?.setAttribute('overStrLength', 'true')
    else paragraph?.removeAttribute('overStrLength')
  }

  /** Returns whether something was cut. */
  function cutToLimit(): boolean {
    const node = item().firstChild
    const text = itemText()
    limit = option(editor, 'str_max_length') + (EXCLAMATION_MARKS.includes(text.at(-1)!) ? MARK_ALLOWANCE : 0)
    if (itemWeight(text) <= limit || !isText(node)) return false

    const end = editor.selection.getRng().endOffset
    let start = end
    while (start > 0 && (itemWeight(text.slice(start, end)) < itemWeight(text) - limit || splitsPair(text, start)))
      start--
    node.deleteData(start, end - start)
    const mark = text[MARK_INDEX]!
    if (EXCLAMATION_MARKS.includes(mark)) {
      node.replaceData(Math.min(MARK_INDEX, node.length), 1, mark)
      start++
    }
    setCaret(editor, node, Math.min(start, node.length))
    item().setAttribute('data-text-value', node.data)
    return true
  }

  function checkItemLength() {
    markFull(cutToLimit() || itemWeight(itemText()) === limit || holdsFull)
    holdsFull = false
  }

  editor.on('input', () => {
    if (!editor.composing) checkItemLength()
  })
  editor.on('compositionend', () => {
    const wasCut = cutToLimit()
    if (wasCut && itemWeight(itemText()) === limit - 1) holdsFull = true
    markFull(wasCut || itemWeight(itemText()) === limit)
  })
  editor.on('keydown', ({ key }) => {
    if (key !== 'Delete' || editor.composing) return
    checkItemLength()
    if (!itemText() && editor.selection.getSel()?.anchorOffset === 0) editor.selection.setCursorLocation()
  })
  // Before the engine's own paste, which has been listening since before the editor was ready.
  editor.on('paste', paste, true)

  function paste(event: ClipboardEvent) {
    event.preventDefault()
    const pasted = event.clipboardData?.getData('text/plain').trim() ?? ''
    const head = cutToWidth(pasted, limit - itemWeight(item().textContent))
    if (head) editor.insertContent(escapeHtml(head))
    markFull(head !== pasted || itemWeight(item().textContent) >= limit)
    item().setAttribute('data-text-value', item().textContent)
  }
}

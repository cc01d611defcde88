/** Tells analytics when the user leaves a title that they have changed. */
import type { Editor } from 'hugerte'
import { titleHeading } from '../shared/dom'
import { later, listen, sendTask } from '../shared/events'

const BURST_MS = 300

export function reportTitleEdits(editor: Editor) {
  /** The title as it was when the caret came in; undefined while the caret is elsewhere. */
  let textBefore: string | undefined
  let burstEnd: number | undefined
  let hasFollowers = false

  function closeEdit() {
    if (textBefore !== undefined && textBefore !== titleHeading(editor)?.textContent) sendTask(editor, 'TITLE_FINISH')
    textBefore = undefined
  }

  function followCaret() {
    const heading = titleHeading(editor)
    if (heading?.contains(editor.selection.getNode())) textBefore ??= heading.textContent
    else closeEdit()
  }

  editor.on('NodeChange', () => {
    hasFollowers = burstEnd !== undefined
    if (!hasFollowers) followCaret()
    clearTimeout(burstEnd)
    burstEnd = later(editor, BURST_MS, () => {
      burstEnd = undefined
      if (hasFollowers) followCaret()
    })
  })
  editor.on('blur', closeEdit)
  listen(editor, 'QnoteChange', () => (textBefore = undefined))
}

/**
 * A deletion takes what is selected and nothing else, and leaves text that shows each blank, also the next one that is
 * typed there.
 */
import type { Editor } from 'hugerte'
import { FILLER, isText, paragraphHasContent, previousElementSibling, textNodesOf } from '../shared/dom'
import { isDeleteKey } from '../shared/keys'

const isDelete = ({ command }: { command: string }) => /^delete$/i.test(command)

export function deleteExactly(editor: Editor) {
  editor.on('BeforeExecCommand', (event) => void (isDelete(event) && selectByCode(editor)))
  // The engine runs the browser's command for some of these keys.
  editor.on('keydown', (event) => void (isDeleteKey(event) && selectByCode(editor)), true)

  editor.on('ExecCommand', (event) => void (isDelete(event) && tellOfDeletion(editor)), true)
  editor.on('input', (event) => void (event.isComposing || dropEmptyText(editor)), true)
  editor.on('NewBlock', ({ newBlock }) => {
    // An empty one was inserted above or below a line, and has parted none.
    if (paragraphHasContent(newBlock)) fixLastBlank(previousElementSibling(newBlock, 'p, li'))
  })
}

/** Has the engine settle the blanks where two lines have met. Its own delete command and our deletions don't. */
export const tellOfDeletion = (editor: Editor) =>
  editor.dispatch('input', { inputType: 'deleteContentBackward', isComposing: editor.composing } as InputEvent)

/**
 * After a double click the browser's delete command takes a blank beside the word along, unlike its Delete key, and the
 * word typed next would run into its neighbour. A selection that was made by code is deleted as it stands.
 */
function selectByCode(editor: Editor) {
  const selection = editor.selection.getSel()
  if (!selection || selection.isCollapsed) return
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
  selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset)
}

/** At the end of a line an ordinary blank doesn't show, and the next key there would take it along. */
function fixLastBlank(line: HTMLElement | null) {
  const last = line && textNodesOf(line).findLast(({ data }) => data.replaceAll(FILLER, ''))
  if (last?.data.endsWith(' ')) last.replaceData(last.length - 1, 1, '\u00A0')
}

/** The engine takes it for the rest of the line, and a blank before it for one that shows. */
function dropEmptyText(editor: Editor) {
  const text = editor.selection.getRng().startContainer
  // All of a format was deleted. The next letter goes into the text before it.
  if (isText(text) && !text.length) editor.selection.normalize()
  const next = editor.selection.getRng().startContainer.nextSibling
  if (isText(next) && !next.length) next.remove()
}
